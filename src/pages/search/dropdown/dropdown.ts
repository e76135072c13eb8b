import { t } from "../../../phrases/translator.ts";
import "../icons.ts";
import { type Entry, entryList } from "./entry-list.ts";
import "./dropdown.css";

export type { Entry } from "./entry-list.ts";

export interface DropdownOptions {
  /** Id of the button that opens the list; its label is the element with this id and "-label". */
  id: string;
  entries: Entry[];
  onChoose(entry: Entry): void;
  /** What is said when no entry fits, where there is more to say than that. */
  nothingText?(): string | undefined;
  /** `false`: whoever listens to the search box sets the entries that fit. */
  filters?: boolean;
  /** Off on phones and tablets, where the keyboard would cover the list. */
  focusesSearch?: boolean;
}

export interface Dropdown {
  readonly el: HTMLElement;
  readonly searchBox: HTMLInputElement;
  isOpen(): boolean;
  open(): void;
  close(): void;
  focus(): void;
  /** Replaces the list and leaves the typed text alone. */
  setEntries(entries: Entry[]): void;
  /** What the closed control shows. */
  setCaption(text: string): void;
}

const element = <Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  className: string,
  attributes: Record<string, string> = {},
): HTMLElementTagNameMap[Name] => {
  const created = document.createElement(name);
  created.className = className;
  for (const [key, value] of Object.entries(attributes)) created.setAttribute(key, value);
  return created;
};

/**
 * A list to choose from behind a button, with a box to search in it. What is chosen is up to the entries: the list shows
 * a choice only once they say so.
 */
export function dropdown(options: DropdownOptions): Dropdown {
  const { id, filters = true, focusesSearch = true } = options;
  const el = element("div", "qv-select");
  const toggle = element("button", "qv-input qv-select__toggle qv-icon-chevron-down", {
    id,
    type: "button",
    "aria-haspopup": "listbox",
    "aria-expanded": "false",
    "aria-labelledby": `${id}-label ${id}`,
  });
  const panel = element("div", "qv-select__panel");
  panel.hidden = true;
  const searchBox = element("input", "qv-input input-block-level", {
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
  const list = entryList(id, options.entries);
  const nothing = element("p", "qv-select__nothing", { role: "status" });
  panel.append(searchBox, list.el, nothing);
  el.append(toggle, panel);

  const showCaption = () => {
    toggle.textContent = list.chosen()?.text ?? "";
  };

  const pointAt = (activeId: string | undefined) => {
    for (const holder of [searchBox, list.el]) {
      if (activeId) holder.setAttribute("aria-activedescendant", activeId);
      else holder.removeAttribute("aria-activedescendant");
    }
  };

  const filter = () => {
    const isFound = list.filter(filters ? searchBox.value : "");
    nothing.textContent = isFound ? "" : (options.nothingText?.() ?? t("Kiv Entity Not Found"));
    pointAt(list.activeId());
  };

  const tellHeight = (action: "opened" | "closed", height: number) =>
    el.dispatchEvent(new CustomEvent("hotdog-change", { bubbles: true, detail: { action, height } }));

  const isOpen = () => !panel.hidden;

  const close = () => {
    if (!isOpen()) return;
    const height = panel.offsetHeight;
    panel.hidden = true;
    toggle.setAttribute("aria-expanded", "false");
    tellHeight("closed", height);
  };

  const open = () => {
    if (isOpen()) return;
    panel.hidden = false;
    toggle.setAttribute("aria-expanded", "true");
    if (filters) searchBox.value = "";
    filter();
    (focusesSearch ? searchBox : list.el).focus({ preventScroll: true });
    panel.scrollIntoView?.({ block: "nearest" });
    tellHeight("opened", panel.offsetHeight);
  };

  const choose = (entry: Entry | undefined) => {
    if (!entry) return;
    close();
    toggle.focus({ preventScroll: true });
    options.onChoose(entry);
  };

  const move = (steps: number) => pointAt(list.move(steps));
  const listKeys: Record<string, () => void> = {
    ArrowDown: () => move(1),
    ArrowUp: () => move(-1),
    PageDown: () => move(8),
    PageUp: () => move(-8),
    Enter: () => choose(list.active()),
    Escape: () => {
      close();
      toggle.focus({ preventScroll: true });
    },
  };

  // The second tap of a double tap would close the list, or choose whatever has just opened under the finger.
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
    const action = event.isComposing ? undefined : listKeys[event.key];
    if (action) {
      event.preventDefault();
      event.stopPropagation();
      action();
    } else if (event.target === list.el && event.key === " ") {
      event.preventDefault();
      choose(list.active());
    } else if (event.target === list.el && event.key.length === 1 && !event.ctrlKey && !event.metaKey) {
      // The key itself is typed into the box that has the focus by then.
      searchBox.focus();
    }
  });
  searchBox.addEventListener("input", () => {
    if (filters) filter();
  });
  list.el.addEventListener("click", ({ detail, target }) => {
    if (detail < 2) choose(list.at(target));
  });
  let isTabbing = false;
  el.addEventListener("keydown", (event) => {
    isTabbing = event.key === "Tab";
  });
  el.addEventListener("focusout", (event) => {
    const next = event.relatedTarget;
    if (isTabbing && next instanceof Node && !el.contains(next)) close();
  });
  // Not before the click: what is pressed would move away from under the finger as the list closes.
  const closeFromOutside = (event: Event) => {
    if (!el.isConnected) document.removeEventListener("click", closeFromOutside, true);
    else if (event.target instanceof Node && !el.contains(event.target)) close();
  };
  document.addEventListener("click", closeFromOutside, true);
  showCaption();

  return {
    el,
    searchBox,
    isOpen,
    open,
    close,
    focus: () => toggle.focus({ preventScroll: true }),
    setEntries(entries) {
      list.setEntries(entries);
      showCaption();
      if (isOpen()) filter();
    },
    setCaption(text) {
      toggle.textContent = text;
    },
  };
}
