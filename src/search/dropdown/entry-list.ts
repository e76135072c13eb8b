/**
 * Builds a dropdown's list as a listbox element and tracks which entry is active while the user
 * types and moves. An entry's position in the array is the key to everything: the search texts,
 * the option elements, the element ids and the list of shown positions all refer to it. New
 * entries only mark the list as undrawn, and the next call of filter draws them, hides what does
 * not fit and picks the active entry. Moving works on the positions that filter has left, so
 * filter has to run first.
 */
export interface Entry {
  text: string;
  /** A second, smaller line; the parts that match what was typed are marked. */
  subtitle?: { text: string; isMatch?: boolean }[];
  /** Heads the entries that follow it, and cannot be chosen. */
  isTitle?: boolean;
  isChosen?: boolean;
  /** Stands for no choice, and stays out of the search. */
  isPlaceholder?: boolean;
  /** Leads out of the list, so that Enter on a fresh list does not choose it. */
  isWayBack?: boolean;
  /** Name of a registered icon. */
  icon?: string;
  choose?: () => void;
}

const accents = /[\u0300-\u036f]/g;
/**
 * NFD splits an accented letter into its base letter and combining marks, which are then removed:
 * "Médico" becomes "medico". Typed words and entry texts both pass through here, so they compare
 * equal whatever their accents or case.
 */
const plain = (text: string) => text.normalize("NFD").replace(accents, "").toLowerCase();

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

/** The entries of a dropdown. They are drawn when the list is first opened: a long one costs nothing until then. */
export function entryList(id: string, first: Entry[]) {
  const el = block("qv-select__list");
  el.id = `${id}-list`;
  el.tabIndex = -1;
  el.setAttribute("role", "listbox");
  el.setAttribute("aria-labelledby", `${id}-label`);

  let entries = first;
  let texts: string[] = [];
  let options: (HTMLElement | undefined)[] = [];
  let groups: HTMLElement[] = [];
  let isDrawn = false;
  // Positions of the entries that fit the last search, in ascending order; titles are never among
  // them.
  let shown: number[] = [];
  let active = -1;

  const draw = () => {
    texts = entries.map(({ text, subtitle = [] }) => plain([text, ...subtitle.map((part) => part.text)].join(" ")));
    groups = [];
    let holder: HTMLElement | undefined;
    const top = document.createDocumentFragment();
    // A title yields undefined instead of being left out, so that options[n] still belongs to
    // entries[n].
    options = entries.map((entry, position) => {
      if (entry.isTitle) {
        holder = block("qv-select__group");
        holder.setAttribute("role", "group");
        holder.setAttribute("aria-labelledby", `${id}-${position}`);
        const title = block("qv-select__title", entry.text);
        title.id = `${id}-${position}`;
        title.setAttribute("role", "presentation");
        holder.append(title);
        groups.push(holder);
        top.append(holder);
        return undefined;
      }
      const option = drawEntry(entry, `${id}-${position}`);
      option.dataset.position = String(position);
      // Entries before the first title go straight into the list; later ones join the group of the
      // latest title.
      (holder ?? top).append(option);
      return option;
    });
    el.replaceChildren(top);
    isDrawn = true;
  };

  const activate = (position: number) => {
    // With active at -1 the lookup gives undefined, so the optional calls do nothing; activate(-1)
    // therefore just clears the mark.
    options[active]?.classList.remove("qv-select__entry--active");
    active = position;
    options[active]?.classList.add("qv-select__entry--active");
    options[active]?.scrollIntoView?.({ block: "nearest" });
    return options[active]?.id;
  };

  const chosenPosition = () => entries.findIndex((entry) => entry.isChosen);

  return {
    el,
    chosen: () => entries[chosenPosition()] ?? entries.find((entry) => entry.isPlaceholder),
    active: () => entries[active],
    activeId: () => options[active]?.id,
    at(target: EventTarget | null): Entry | undefined {
      // A click may land on the icon or on part of the subtitle, so the search goes up to the
      // option. Titles carry no position and give undefined.
      const option = target instanceof Element ? target.closest<HTMLElement>("[data-position]") : null;
      return option ? entries[Number(option.dataset.position)] : undefined;
    },
    setEntries(next: Entry[]) {
      entries = next;
      options = [];
      isDrawn = false;
    },
    /** Shows the entries that hold every typed word; answers whether there are any. */
    filter(typed: string): boolean {
      if (!isDrawn) draw();
      const words = plain(typed).split(/\s+/).filter(Boolean);
      shown = [];
      options.forEach((option, position) => {
        if (!option) return;
        const isPlaceholder = entries[position]?.isPlaceholder;
        // The words may stand in any order and anywhere in the text: "mad card" fits "Cardiology
        // Madrid". A placeholder fits only while nothing is typed.
        const fits = words.length === 0 || (!isPlaceholder && words.every((word) => texts[position]?.includes(word)));
        // Equal values mean that the state is wrong, so hidden is written only when it has to
        // change.
        if (option.hidden === fits) option.hidden = !fits;
        if (fits) shown.push(position);
      });
      // This has to follow the loop above, because a group is hidden once none of its options is
      // visible.
      for (const group of groups) group.hidden = !group.querySelector("[role=option]:not([hidden])");
      const start =
        words.length === 0 && shown.includes(chosenPosition())
          ? chosenPosition()
          : (shown.find((position) => !entries[position]?.isWayBack) ?? shown[0]);
      activate(start ?? -1);
      return shown.length > 0;
    },
    move(steps: number): string | undefined {
      // With shown [1, 4, 6] and active 4, one step leads to index 2, position 6, and five steps
      // are clamped to the same place. An empty list gives undefined, hence -1.
      const target = shown.indexOf(active) + steps;
      return activate(shown[Math.min(Math.max(target, 0), shown.length - 1)] ?? -1);
    },
  };
}
