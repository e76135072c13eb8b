import { normalizeForSearch } from "../../../utilities/search-text.ts";

export interface DropdownItem {
  text: string;
  /** A second, smaller line. The parts that match the typed text are highlighted. */
  subtitle?: { text: string; isMatch?: boolean }[];
  /** A heading above the following items. It cannot be selected. */
  isHeading?: boolean;
  isSelected?: boolean;
  /** The item that clears the selection. It is hidden while the user filters the list. */
  isPlaceholder?: boolean;
  /** A text such as "Select a service". It is shown in the closed list, but not among the items. */
  isPrompt?: boolean;
  /**
   * The item that returns to the previous list. It is not active at first, so that Enter does not select it by
   * accident.
   */
  isBackLink?: boolean;
  /** The name of a registered icon. */
  icon?: string;
  onSelect?: () => void;
}

const createDiv = (className: string, text = ""): HTMLElement => {
  const newElement = document.createElement("div");
  newElement.className = className;
  newElement.textContent = text;
  return newElement;
};

function renderItem(item: DropdownItem, id: string): HTMLElement {
  const option = createDiv("qv-select__entry", item.text);
  option.id = id;
  option.setAttribute("role", "option");
  option.setAttribute("aria-selected", String(Boolean(item.isSelected)));
  if (item.icon) {
    const icon = document.createElement("span");
    icon.className = `qv-icon-${item.icon}`;
    icon.setAttribute("aria-hidden", "true");
    option.prepend(icon, " ");
  }
  if (item.subtitle?.length) {
    const subtitle = createDiv("qv-select__subtitle");
    for (const { text, isMatch } of item.subtitle) {
      const part = document.createElement(isMatch ? "mark" : "span");
      part.textContent = text;
      subtitle.append(part);
    }
    option.append(subtitle);
  }
  return option;
}

/** Number of rows that are rendered at once. They fill the visible part of the list several times. */
const ROWS_PER_STEP = 80;
/** Renders more rows when the end of the list is closer than this. */
const RENDER_MORE_DISTANCE_PX = 600;

/**
 * Creates the list of a dropdown. Renders only the rows that the user reaches, so that a list of thousands opens and
 * filters quickly.
 */
export function createDropdownList(id: string, initialItems: DropdownItem[]) {
  const el = createDiv("qv-select__list");
  el.id = `${id}-list`;
  el.tabIndex = -1;
  el.setAttribute("role", "listbox");
  el.setAttribute("aria-labelledby", `${id}-label`);

  let items = initialItems;
  /** The searchable text of each item. Created when the user starts to type. */
  let searchTexts: string[] | undefined;
  /** The items that match the typed text, each with the index of its heading. */
  let matchingItems: { entry: DropdownItem; position: number; title: number }[] = [];
  /** The rendered rows, in the order of `matchingItems`. Items further down have no row yet. */
  let rows: HTMLElement[] = [];
  let group: { title: number; holder: HTMLElement } | undefined;
  let activeIndex = -1;

  /**
   * Returns the element for the rows below a heading, and creates it if necessary. Rows without a heading are placed
   * directly in the list.
   */
  const getGroupElement = (title: number): HTMLElement => {
    if (title < 0) return el;
    if (group?.title === title) return group.holder;
    const holder = createDiv("qv-select__group");
    holder.setAttribute("role", "group");
    holder.setAttribute("aria-labelledby", `${id}-${title}`);
    const heading = createDiv("qv-select__title", items[title]?.text);
    heading.id = `${id}-${title}`;
    heading.setAttribute("role", "presentation");
    holder.append(heading);
    el.append(holder);
    group = { title, holder };
    return holder;
  };

  const renderRows = (count: number) => {
    for (const { entry, position, title } of matchingItems.slice(rows.length, count)) {
      const row = renderItem(entry, `${id}-${position}`);
      row.dataset.position = String(position);
      row.setAttribute("aria-setsize", String(matchingItems.length));
      row.setAttribute("aria-posinset", String(rows.length + 1));
      getGroupElement(title).append(row);
      rows.push(row);
    }
  };

  el.addEventListener("scroll", () => {
    if (el.scrollHeight - el.scrollTop - el.clientHeight < RENDER_MORE_DISTANCE_PX)
      renderRows(rows.length + ROWS_PER_STEP);
  });

  const setActiveRow = (row: number) => {
    rows[activeIndex]?.classList.remove("qv-select__entry--active");
    activeIndex = row;
    if (row >= rows.length) renderRows(row + ROWS_PER_STEP);
    rows[activeIndex]?.classList.add("qv-select__entry--active");
    return rows[activeIndex]?.id;
  };

  const findMatchingItems = (words: string[]) => {
    if (words.length > 0) {
      searchTexts ??= items.map(({ text, subtitle = [] }) =>
        normalizeForSearch([text, ...subtitle.map((part) => part.text)].join(" ")),
      );
    }
    const isMatch = (entry: DropdownItem, position: number) =>
      words.length === 0 || (!entry.isPlaceholder && words.every((word) => searchTexts?.[position]?.includes(word)));
    let title = -1;
    return items.flatMap((entry, position) => {
      if (entry.isHeading) title = position;
      return !entry.isHeading && !entry.isPrompt && isMatch(entry, position) ? [{ entry, position, title }] : [];
    });
  };

  return {
    el,
    getSelectedItem: () => items.find((entry) => entry.isSelected) ?? items.find((entry) => entry.isPlaceholder),
    getActiveItem: () => matchingItems[activeIndex]?.entry,
    getActiveRowId: () => rows[activeIndex]?.id,
    scrollToActiveRow: () => rows[activeIndex]?.scrollIntoView?.({ block: "nearest" }),
    getItemAt(target: EventTarget | null): DropdownItem | undefined {
      const option = target instanceof Element ? target.closest<HTMLElement>("[data-position]") : null;
      return option ? items[Number(option.dataset.position)] : undefined;
    },
    setItems(next: DropdownItem[]) {
      items = next;
      searchTexts = undefined;
    },
    /** Shows the items that contain every typed word. Returns false if there are none. */
    filter(text: string): boolean {
      const words = normalizeForSearch(text).split(/\s+/).filter(Boolean);
      matchingItems = findMatchingItems(words);
      rows = [];
      group = undefined;
      el.replaceChildren();
      renderRows(ROWS_PER_STEP);
      const selectedIndex = words.length === 0 ? matchingItems.findIndex(({ entry }) => entry.isSelected) : -1;
      const startIndex = selectedIndex < 0 ? matchingItems.findIndex(({ entry }) => !entry.isBackLink) : selectedIndex;
      setActiveRow(Math.max(startIndex, 0));
      return matchingItems.length > 0;
    },
    /** Activates the item with this text, if there is one. Returns the id of the active row. */
    activateItem(text: string | undefined): string | undefined {
      const row = matchingItems.findIndex(({ entry }) => entry.text === text);
      return setActiveRow(row < 0 ? activeIndex : row);
    },
    moveActiveRow: (steps: number): string | undefined =>
      setActiveRow(Math.min(Math.max(activeIndex + steps, 0), matchingItems.length - 1)),
  };
}
