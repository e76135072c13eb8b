import { runAfterDoubleTap } from "../../../core/page/double-tap-blocker.ts";
import { t } from "../../../translations/translator.ts";
import "../icons.ts";
import { createDropdownList, type DropdownItem } from "./dropdown-list.ts";
import "./dropdown.css";

export type { DropdownItem } from "./dropdown-list.ts";

export interface DropdownOptions {
  /** Id of the button that opens the list. The label has this id with "-label" at the end. */
  id: string;
  items: DropdownItem[];
  onSelect(entry: DropdownItem): void;
  /** Returns the message for the case that no item matches. Undefined shows the standard message. */
  getEmptyText?(): string | undefined;
  /** False if the caller filters the list when the user types. */
  filtersWhileTyping?: boolean;
  /** False on phones and tablets, where the keyboard would cover the list. */
  focusesSearchBox?: boolean;
}

export interface OpenListState {
  typedText: string;
  isTyping: boolean;
  activeItemText: string | undefined;
  /** The texts of all items that are shown. */
  shownText: string | null;
  scrollTop: number;
  panelHeight: number;
  /** The scroll positions of the page and of all other elements around the list. */
  outerScrollPositions: [element: Element, scrollTop: number][];
}

export interface Dropdown {
  readonly el: HTMLElement;
  readonly searchBox: HTMLInputElement;
  isOpen(): boolean;
  open(): void;
  close(): void;
  focus(): void;
  /** Returns undefined if the list is closed. */
  getOpenListState(): OpenListState | undefined;
  /** Opens the list in the state of the open list that it has replaced. */
  restoreOpenList(state: OpenListState): void;
  /** Replaces the items and keeps the typed text. */
  setItems(items: DropdownItem[]): void;
  /** Sets the text of the closed list. */
  setCaption(text: string): void;
}

const createElementWithClass = <Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className: string,
  attributes: Record<string, string> = {},
): HTMLElementTagNameMap[Name] => {
  const newElement = document.createElement(name);
  newElement.className = className;
  for (const [key, value] of Object.entries(attributes)) newElement.setAttribute(key, value);
  return newElement;
};

/**
 * Creates a button that opens a list with a text filter. A clicked item is shown as selected only after the caller has
 * set `isSelected` in the new items.
 */
export function createFilterDropdown(options: DropdownOptions): Dropdown {
  const { id, filtersWhileTyping = true, focusesSearchBox = true } = options;
  const el = createElementWithClass("div", "qv-select");
  const toggle = createElementWithClass("button", "qv-input qv-select__toggle qv-icon-chevron-down", {
    id,
    type: "button",
    "aria-haspopup": "listbox",
    "aria-expanded": "false",
    "aria-labelledby": `${id}-label ${id}`,
  });
  const panel = createElementWithClass("div", "qv-select__panel");
  panel.hidden = true;
  const searchBox = createElementWithClass("input", "qv-input input-block-level", {
    type: "text",
    role: "combobox",
    autocomplete: "off",
    spellcheck: "false",
    enterkeyhint: "done",
    "aria-autocomplete": "list",
    "aria-expanded": "true",
    "aria-controls": `${id}-list`,
    "aria-labelledby": `${id}-label`,
    placeholder: t("Hotdog Start Searching"),
  });
  const list = createDropdownList(id, options.items);
  const emptyMessage = createElementWithClass("p", "qv-select__nothing", { role: "status" });
  panel.append(searchBox, list.el, emptyMessage);
  el.append(toggle, panel);

  const showCaption = () => {
    toggle.textContent = list.getSelectedItem()?.text ?? "";
  };

  /**
   * True while a list replaces an open one. The page must not move then, because the user may have scrolled since
   * opening the list.
   */
  let isRestoring = false;

  const setActiveDescendant = (activeId: string | undefined) => {
    if (!isRestoring) list.scrollToActiveRow();
    for (const focusableElement of [searchBox, list.el]) {
      if (activeId) focusableElement.setAttribute("aria-activedescendant", activeId);
      else focusableElement.removeAttribute("aria-activedescendant");
    }
  };

  const filter = () => {
    const hasMatches = list.filter(filtersWhileTyping ? searchBox.value : "");
    emptyMessage.textContent = hasMatches ? "" : (options.getEmptyText?.() ?? t("Kiv Entity Not Found"));
    setActiveDescendant(list.getActiveRowId());
  };

  const dispatchHeightChange = (action: "opened" | "closed", height: number) =>
    el.dispatchEvent(new CustomEvent("hotdog-change", { bubbles: true, detail: { action, height } }));

  const isOpen = () => !panel.hidden;

  const close = () => {
    if (!isOpen()) return;
    const height = panel.offsetHeight;
    panel.hidden = true;
    toggle.setAttribute("aria-expanded", "false");
    dispatchHeightChange("closed", height);
  };

  const open = () => {
    if (isOpen()) return;
    panel.hidden = false;
    toggle.setAttribute("aria-expanded", "true");
    if (filtersWhileTyping) searchBox.value = "";
    filter();
    (focusesSearchBox ? searchBox : list.el).focus({ preventScroll: true });
    if (!isRestoring) panel.scrollIntoView?.({ block: "nearest" });
    dispatchHeightChange("opened", panel.offsetHeight);
  };

  const selectItem = (item: DropdownItem | undefined) => {
    // Ignores the Enter key while the items are loaded again.
    if (!item || el.closest(".qv-criterion--retired")) return;
    close();
    toggle.focus({ preventScroll: true });
    options.onSelect(item);
  };

  const moveActiveItem = (steps: number) => setActiveDescendant(list.moveActiveRow(steps));
  const KEY_ACTIONS: Record<string, () => void> = {
    ArrowDown: () => moveActiveItem(1),
    ArrowUp: () => moveActiveItem(-1),
    PageDown: () => moveActiveItem(8),
    PageUp: () => moveActiveItem(-8),
    Enter: () => selectItem(list.getActiveItem()),
    Escape: () => {
      close();
      toggle.focus({ preventScroll: true });
    },
  };

  // Ignores the second click of a double click, because it would close the list again.
  toggle.addEventListener("click", ({ detail }) => {
    if (detail > 1) return;
    if (isOpen()) close();
    else open();
  });
  toggle.addEventListener("keydown", (event) => {
    if (isOpen() || (event.key !== "ArrowDown" && event.key !== "ArrowUp")) return;
    event.preventDefault();
    open();
  });
  panel.addEventListener("keydown", (event) => {
    const action = event.isComposing ? undefined : KEY_ACTIONS[event.key];
    if (action) {
      event.preventDefault();
      event.stopPropagation();
      action();
    } else if (event.target === list.el && event.key === " ") {
      event.preventDefault();
      selectItem(list.getActiveItem());
    } else if (event.target === list.el && event.key.length === 1 && !event.ctrlKey && !event.metaKey) {
      // Focuses the text filter, so that the browser types the pressed key into it.
      searchBox.focus();
    }
  });
  searchBox.addEventListener("input", () => {
    if (filtersWhileTyping) filter();
  });
  list.el.addEventListener("click", ({ detail, target }) => {
    if (detail < 2) selectItem(list.getItemAt(target));
  });
  let isTabbing = false;
  el.addEventListener("keydown", (event) => {
    isTabbing = event.key === "Tab";
  });
  el.addEventListener("focusout", (event) => {
    const nextElement = event.relatedTarget;
    if (isTabbing && nextElement instanceof Node && !el.contains(nextElement)) close();
  });
  // Closes the list on "click", not on "pointerdown". Otherwise the page would move before the click, and the click
  // would hit another element.
  const closeOnOutsideClick = (event: Event) => {
    if (!el.isConnected) document.removeEventListener("click", closeOnOutsideClick, true);
    else if (event.target instanceof Node && !el.contains(event.target)) close();
  };
  document.addEventListener("click", closeOnOutsideClick, true);
  showCaption();

  return {
    el,
    searchBox,
    isOpen,
    open,
    close,
    focus: () => toggle.focus({ preventScroll: true }),
    getOpenListState() {
      if (!isOpen()) return undefined;
      const { textContent: shownText, scrollTop } = list.el;
      const [typedText, isTyping] = [searchBox.value, document.activeElement === searchBox];
      const outerScrollPositions: OpenListState["outerScrollPositions"] = [];
      for (let element = el.parentElement; element; element = element.parentElement)
        outerScrollPositions.push([element, element.scrollTop]);
      return {
        typedText,
        isTyping,
        activeItemText: list.getActiveItem()?.text,
        shownText,
        scrollTop,
        panelHeight: panel.offsetHeight,
        outerScrollPositions,
      };
    },
    restoreOpenList(state) {
      const { typedText, isTyping, activeItemText, shownText, scrollTop, panelHeight, outerScrollPositions } = state;
      isRestoring = true;
      open();
      if (isTyping) searchBox.focus({ preventScroll: true });
      if (searchBox.value !== typedText) {
        searchBox.value = typedText;
        searchBox.dispatchEvent(new Event("input"));
      }
      setActiveDescendant(list.activateItem(activeItemText));
      isRestoring = false;
      list.el.scrollTop = scrollTop;
      // Near its end, the page has moved while the list was closed and the page therefore shorter.
      for (const [element, outerScrollTop] of outerScrollPositions) element.scrollTop = outerScrollTop;
      // Shows the end of a longer list, which would be behind the bottom bar on a phone.
      if (panel.offsetHeight > panelHeight) panel.scrollIntoView?.({ block: "nearest" });
      if (list.el.textContent === shownText) return;
      // Ignores taps for a moment, because another item may have moved under the finger.
      list.el.style.pointerEvents = "none";
      runAfterDoubleTap(() => list.el.style.removeProperty("pointer-events"));
    },
    setItems(items) {
      list.setItems(items);
      showCaption();
      if (isOpen()) filter();
    },
    setCaption(text) {
      toggle.textContent = text;
    },
  };
}
