/**
 * Adds mouse and keyboard control to all `.dropdown` elements in the container. A press or the keyboard focus outside
 * closes the open dropdown. Calls `onChange` with the list that has opened, or with undefined after closing. Returns a
 * function that closes the open dropdown.
 */
export function setUpDropdowns(container: HTMLElement, signal: AbortSignal, onChange: (list?: HTMLElement) => void) {
  // The `open` class in the document is the only record of which dropdown is open. The navbar can
  // therefore set the class itself after patching its markup, and this code still finds the right
  // one.
  const findOpenDropdown = () => container.querySelector<HTMLElement>(".dropdown.open");
  const findToggle = (dropdown: Element) => dropdown.querySelector<HTMLElement>(".dropdown-toggle");

  const setOpen = (dropdown: HTMLElement, open: boolean) => {
    dropdown.classList.toggle("open", open);
    findToggle(dropdown)?.setAttribute("aria-expanded", String(open));
    onChange(open ? (dropdown.querySelector<HTMLElement>(".dropdown-menu") ?? undefined) : undefined);
  };
  const close = () => {
    const dropdown = findOpenDropdown();
    if (dropdown) setOpen(dropdown, false);
  };
  const getItems = (dropdown: Element) => [...dropdown.querySelectorAll<HTMLElement>("[role=menuitem]")];

  container.addEventListener(
    "click",
    ({ target }) => {
      const toggle = target instanceof Element ? target.closest(".dropdown-toggle") : null;
      const dropdown = toggle?.closest<HTMLElement>(".dropdown");
      if (!dropdown || dropdown.matches(".qv-pointer-disabled")) return;
      // Has to be read before `close` removes the class. Otherwise a click on the toggle of an
      // open dropdown would open it again.
      const willOpen = !dropdown.matches(".open");
      close();
      if (willOpen) setOpen(dropdown, true);
    },
    { signal },
  );

  container.addEventListener(
    "keydown",
    (event) => {
      const dropdown = (event.target as Element).closest<HTMLElement>(".dropdown");
      if (!dropdown || dropdown.matches(".qv-pointer-disabled")) return;
      const menuItems = getItems(dropdown);
      const focusedIndex = menuItems.indexOf(document.activeElement as HTMLElement);
      // With three items, ArrowDown on the last gives 3, and 3 % 3 wraps to the first. ArrowUp on
      // the first, or on the toggle, gives -1, which `at` reads as the last.
      const nextIndexes: Record<string, number> = {
        ArrowDown: focusedIndex + 1,
        ArrowUp: focusedIndex < 0 ? -1 : focusedIndex - 1,
        Home: 0,
        End: -1,
      };
      // Undefined for other keys, which keep their normal effect in the browser.
      const nextIndex = nextIndexes[event.key];
      if (event.key === "Escape" && dropdown.matches(".open")) {
        close();
        findToggle(dropdown)?.focus();
      } else if (nextIndex !== undefined) {
        event.preventDefault();
        // Opens the list before moving the focus, because an element that is not rendered cannot
        // take it.
        if (!dropdown.matches(".open")) {
          close();
          setOpen(dropdown, true);
        }
        menuItems.at(nextIndex % menuItems.length)?.focus();
      }
    },
    { signal },
  );

  const closeOnOutsidePress = ({ target }: Event) => {
    if (!(target instanceof Node && findOpenDropdown()?.contains(target))) close();
  };
  container.addEventListener(
    "focusout",
    ({ relatedTarget }) => {
      // Without a related target, for example when the window loses the focus, the dropdown stays
      // open.
      if (relatedTarget instanceof Node && !findOpenDropdown()?.contains(relatedTarget)) close();
    },
    { signal },
  );
  // Listens on the document to notice presses outside the container too. The signal removes the
  // listener, which would otherwise outlive the container.
  document.addEventListener("mousedown", closeOnOutsidePress, { signal });
  return close;
}
