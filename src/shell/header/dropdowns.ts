/**
 * Makes the elements `.dropdown` inside the container open and close: by their toggle, by the keys of a menu, and by a
 * press anywhere else. Answers the operation that closes them.
 */
export function dropdowns(container: HTMLElement, signal: AbortSignal, onChange: (list?: HTMLElement) => void) {
  const opened = () => container.querySelector<HTMLElement>(".dropdown.open");
  const toggleOf = (dropdown: Element) => dropdown.querySelector<HTMLElement>(".dropdown-toggle");

  const set = (dropdown: HTMLElement, open: boolean) => {
    dropdown.classList.toggle("open", open);
    toggleOf(dropdown)?.setAttribute("aria-expanded", String(open));
    onChange(open ? (dropdown.querySelector<HTMLElement>(".dropdown-menu") ?? undefined) : undefined);
  };
  const close = () => {
    const dropdown = opened();
    if (dropdown) set(dropdown, false);
  };
  const entriesOf = (dropdown: Element) => [...dropdown.querySelectorAll<HTMLElement>("[role=menuitem]")];

  container.addEventListener(
    "click",
    ({ target }) => {
      const toggle = target instanceof Element ? target.closest(".dropdown-toggle") : null;
      const dropdown = toggle?.closest<HTMLElement>(".dropdown");
      if (!dropdown || dropdown.matches(".qv-pointer-disabled")) return;
      const willOpen = !dropdown.matches(".open");
      close();
      if (willOpen) set(dropdown, true);
    },
    { signal },
  );

  container.addEventListener(
    "keydown",
    (event) => {
      const dropdown = (event.target as Element).closest<HTMLElement>(".dropdown");
      if (!dropdown || dropdown.matches(".qv-pointer-disabled")) return;
      const entries = entriesOf(dropdown);
      const at = entries.indexOf(document.activeElement as HTMLElement);
      const steps: Record<string, number> = { ArrowDown: at + 1, ArrowUp: at < 0 ? -1 : at - 1, Home: 0, End: -1 };
      const step = steps[event.key];
      if (event.key === "Escape" && dropdown.matches(".open")) {
        close();
        toggleOf(dropdown)?.focus();
      } else if (step !== undefined) {
        event.preventDefault();
        if (!dropdown.matches(".open")) {
          close();
          set(dropdown, true);
        }
        entries.at(step % entries.length)?.focus();
      }
    },
    { signal },
  );

  const closeFromOutside = ({ target }: Event) => {
    if (!(target instanceof Node && opened()?.contains(target))) close();
  };
  container.addEventListener(
    "focusout",
    ({ relatedTarget }) => {
      if (relatedTarget instanceof Node && !opened()?.contains(relatedTarget)) close();
    },
    { signal },
  );
  document.addEventListener("mousedown", closeFromOutside, { signal });
  return close;
}
