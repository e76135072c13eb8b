import { comparable } from "../../../utilities/comparable.ts";

export interface Entry {
  text: string;
  /** A second, smaller line; the parts that match what was typed are marked. */
  subtitle?: { text: string; isMatch?: boolean }[];
  /** Heads the entries that follow it, and cannot be chosen. */
  isTitle?: boolean;
  isChosen?: boolean;
  /** Stands for no choice, and stays out of the search. */
  isPlaceholder?: boolean;
  /** Only asks for a choice: it stands in the closed control, not among the answers. */
  isPrompt?: boolean;
  /** Leads out of the list, so that Enter on a fresh list does not choose it. */
  isWayBack?: boolean;
  /** Name of a registered icon. */
  icon?: string;
  choose?: () => void;
}

const block = (className: string, text = ""): HTMLElement => {
  const created = document.createElement("div");
  created.className = className;
  created.textContent = text;
  return created;
};

function drawEntry(entry: Entry, id: string): HTMLElement {
  const option = block("qv-select__entry", entry.text);
  option.id = id;
  option.setAttribute("role", "option");
  option.setAttribute("aria-selected", String(Boolean(entry.isChosen)));
  if (entry.icon) {
    const icon = document.createElement("span");
    icon.className = `qv-icon-${entry.icon}`;
    icon.setAttribute("aria-hidden", "true");
    option.prepend(icon, " ");
  }
  if (entry.subtitle?.length) {
    const subtitle = block("qv-select__subtitle");
    for (const { text, isMatch } of entry.subtitle) {
      const part = document.createElement(isMatch ? "mark" : "span");
      part.textContent = text;
      subtitle.append(part);
    }
    option.append(subtitle);
  }
  return option;
}

/** So many rows fill the tallest list several times over. */
const PORTION = 80;
/** How near its end, in pixels, a scrolled list grows. */
const NEAR_END = 600;

/**
 * The entries of a dropdown. Rows are drawn as they come into reach, so that a list of thousands opens and follows the
 * typing as quickly as a short one.
 */
export function entryList(id: string, first: Entry[]) {
  const el = block("qv-select__list");
  el.id = `${id}-list`;
  el.tabIndex = -1;
  el.setAttribute("role", "listbox");
  el.setAttribute("aria-labelledby", `${id}-label`);

  let entries = first;
  /** What is searched of each entry, once somebody searches. */
  let texts: string[] | undefined;
  /** The entries that fit, with the title above each. */
  let shown: { entry: Entry; position: number; title: number }[] = [];
  /** Those of them that are drawn. */
  let rows: HTMLElement[] = [];
  let group: { title: number; holder: HTMLElement } | undefined;
  let active = -1;

  /** The element that the rows below a title belong in. */
  const holderOf = (title: number): HTMLElement => {
    if (title < 0) return el;
    if (group?.title === title) return group.holder;
    const holder = block("qv-select__group");
    holder.setAttribute("role", "group");
    holder.setAttribute("aria-labelledby", `${id}-${title}`);
    const heading = block("qv-select__title", entries[title]?.text);
    heading.id = `${id}-${title}`;
    heading.setAttribute("role", "presentation");
    holder.append(heading);
    el.append(holder);
    group = { title, holder };
    return holder;
  };

  const drawUpTo = (count: number) => {
    for (const { entry, position, title } of shown.slice(rows.length, count)) {
      const row = drawEntry(entry, `${id}-${position}`);
      row.dataset.position = String(position);
      row.setAttribute("aria-setsize", String(shown.length));
      row.setAttribute("aria-posinset", String(rows.length + 1));
      holderOf(title).append(row);
      rows.push(row);
    }
  };

  el.addEventListener("scroll", () => {
    if (el.scrollHeight - el.scrollTop - el.clientHeight < NEAR_END) drawUpTo(rows.length + PORTION);
  });

  const activate = (row: number) => {
    rows[active]?.classList.remove("qv-select__entry--active");
    active = row;
    if (row >= rows.length) drawUpTo(row + PORTION);
    rows[active]?.classList.add("qv-select__entry--active");
    rows[active]?.scrollIntoView?.({ block: "nearest" });
    return rows[active]?.id;
  };

  const fitting = (words: string[]) => {
    if (words.length > 0) {
      texts ??= entries.map(({ text, subtitle = [] }) =>
        comparable([text, ...subtitle.map((part) => part.text)].join(" ")),
      );
    }
    const fits = (entry: Entry, position: number) =>
      words.length === 0 || (!entry.isPlaceholder && words.every((word) => texts?.[position]?.includes(word)));
    let title = -1;
    return entries.flatMap((entry, position) => {
      if (entry.isTitle) title = position;
      return !entry.isTitle && !entry.isPrompt && fits(entry, position) ? [{ entry, position, title }] : [];
    });
  };

  return {
    el,
    chosen: () => entries.find((entry) => entry.isChosen) ?? entries.find((entry) => entry.isPlaceholder),
    active: () => shown[active]?.entry,
    activeId: () => rows[active]?.id,
    at(target: EventTarget | null): Entry | undefined {
      const option = target instanceof Element ? target.closest<HTMLElement>("[data-position]") : null;
      return option ? entries[Number(option.dataset.position)] : undefined;
    },
    setEntries(next: Entry[]) {
      entries = next;
      texts = undefined;
    },
    /** Shows the entries that hold every typed word; answers whether there are any. */
    filter(typed: string): boolean {
      const words = comparable(typed).split(/\s+/).filter(Boolean);
      shown = fitting(words);
      rows = [];
      group = undefined;
      el.replaceChildren();
      drawUpTo(PORTION);
      const chosen = words.length === 0 ? shown.findIndex(({ entry }) => entry.isChosen) : -1;
      const start = chosen < 0 ? shown.findIndex(({ entry }) => !entry.isWayBack) : chosen;
      activate(Math.max(start, 0));
      return shown.length > 0;
    },
    move: (steps: number): string | undefined => activate(Math.min(Math.max(active + steps, 0), shown.length - 1)),
  };
}
