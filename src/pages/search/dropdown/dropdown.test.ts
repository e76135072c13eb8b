/*
 * Drives the filter dropdown through DOM events and checks what a user would notice: the shown
 * rows, the active row, the focus and the `onSelect` calls. A shared helper mounts a dropdown and
 * opens it from the keyboard, so a test starts with an open list unless it closes it. Keys go to
 * whatever has the focus, so the checks also depend on the dropdown moving the focus correctly.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createFilterDropdown, type DropdownItem, type DropdownOptions } from "./dropdown.ts";

/**
 * Headings count as positions, so "Mole check" is `items[5]`. The word "check" matches one item by
 * its subtitle and one by its text.
 */
const items: DropdownItem[] = [
  { text: "Any service", isPlaceholder: true },
  { text: "Heart", isHeading: true },
  { text: "Cardiology visit", subtitle: [{ text: "Élan " }, { text: "<b>check</b>", isMatch: true }] },
  { text: "Electrocardiogram", isSelected: true },
  { text: "Skin", isHeading: true },
  { text: "Mole check" },
];

function openDropdown(options: Partial<DropdownOptions> = {}) {
  const onSelect = vi.fn();
  const dropdownControl = createFilterDropdown({ id: "list", items, onSelect, ...options });
  document.body.replaceChildren(dropdownControl.el);
  // The event must bubble, because the dropdown handles most keys on the panel around the focused
  // element.
  const pressKey = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  // Setting `value` from code fires no event, so the "input" event that starts the filter is sent
  // by hand.
  const typeText = (text: string) => {
    dropdownControl.searchBox.value = text;
    dropdownControl.searchBox.dispatchEvent(new Event("input"));
  };
  // Reads just the first child, the item's own text, so "Cardiology visit" comes back without its
  // subtitle.
  const getShownTexts = () =>
    [...dropdownControl.el.querySelectorAll<HTMLElement>("[role=option]:not([hidden])")].map(
      (option) => option.firstChild?.textContent,
    );
  const getActiveText = () =>
    document.getElementById(document.activeElement?.getAttribute("aria-activedescendant") ?? "")?.firstChild
      ?.textContent;
  // The button needs the focus first, because ArrowDown opens a closed list only from there.
  dropdownControl.focus();
  pressKey("ArrowDown");
  return { dropdownControl, onSelect, pressKey, typeText, getShownTexts, getActiveText };
}

beforeEach(() => {
  // A dropdown's click listener on the document outlives this and removes itself at the next
  // click.
  document.body.innerHTML = "";
});

test("the keyboard opens the list at the selected item, filters it and selects an item", () => {
  const { dropdownControl, onSelect, pressKey, typeText, getShownTexts, getActiveText } = openDropdown();
  expect(document.activeElement).toBe(dropdownControl.searchBox);
  expect(getActiveText()).toBe("Electrocardiogram");
  // Word order, case and accents don't matter: "elan" is found in the subtitle "Élan".
  typeText("CHECK elan");
  expect(getShownTexts()).toEqual(["Cardiology visit"]);
  typeText("check");
  pressKey("ArrowDown");
  // Two rows match, so the second press stays on the last one instead of wrapping around.
  pressKey("ArrowDown");
  expect(getActiveText()).toBe("Mole check");
  pressKey("Enter");
  expect(onSelect).toHaveBeenCalledWith(items[5]);
  expect(dropdownControl.isOpen()).toBe(false);
  expect(document.activeElement?.id).toBe("list");
});

test("shows a message if no item matches, and Escape closes the list without selecting an item", () => {
  const { dropdownControl, onSelect, pressKey, typeText, getShownTexts } = openDropdown();
  typeText("dentist");
  expect(getShownTexts()).toEqual([]);
  expect(dropdownControl.el.querySelector("[role=status]")?.textContent).not.toBe("");
  // Without an active item, Enter does nothing and the list stays open for Escape.
  pressKey("Enter");
  pressKey("Escape");
  expect(onSelect).not.toHaveBeenCalled();
  expect(dropdownControl.isOpen()).toBe(false);
  expect(document.activeElement?.textContent).toBe("Electrocardiogram");
});

test("on phones, the list opens without focusing the text field, and titles are shown as plain text", () => {
  const { dropdownControl } = openDropdown({ focusesSearchBox: false });
  expect(document.activeElement?.getAttribute("role")).toBe("listbox");
  expect(dropdownControl.el.querySelector("b")).toBeNull();
  expect(dropdownControl.el.querySelector("mark")?.textContent).toBe("<b>check</b>");
});

test("renders more rows while the user moves through a long list, and filters all of it", () => {
  const longList = Array.from({ length: 1000 }, (_, index) => ({ text: `Doctor ${index}` }));
  const { pressKey, typeText, getShownTexts, getActiveText, onSelect } = openDropdown({ items: longList });
  expect(getShownTexts().length).toBeLessThan(200);
  // Starts at row 0 with 80 rows. Reaching row 80 renders up to 160, and reaching row 160 up to
  // 320, which covers row 300.
  for (let step = 0; step < 300; step += 1) pressKey("ArrowDown");
  expect(getActiveText()).toBe("Doctor 300");
  typeText("doctor 987");
  expect(getShownTexts()).toEqual(["Doctor 987"]);
  pressKey("Enter");
  expect(onSelect).toHaveBeenCalledWith(longList[987]);
});

test("a list that replaces an open list keeps the typed text and the active item", () => {
  const { dropdownControl, typeText, pressKey } = openDropdown();
  typeText("check");
  pressKey("ArrowDown");
  // Must be read before the next `openDropdown` call, which removes this dropdown from the page
  // and so takes away its focus and parent elements.
  const state = dropdownControl.getOpenListState();
  const newList = openDropdown({ items: [{ text: "Blood check" }, ...items] });
  if (state) newList.dropdownControl.restoreOpenList(state);
  expect(newList.getShownTexts()).toEqual(["Blood check", "Cardiology visit", "Mole check"]);
  // "Mole check" moved from row 1 to row 2, but is active again because it is found by its text.
  newList.pressKey("Enter");
  expect(newList.onSelect).toHaveBeenCalledWith(items[5]);
});

test("ignores the second click of a double click", () => {
  const { dropdownControl, onSelect } = openDropdown();
  dropdownControl.close();
  // `detail` is the click count, so 2 stands for the second click of a double click.
  const click = (target: Element | null, detail: number) =>
    target?.dispatchEvent(new MouseEvent("click", { bubbles: true, detail }));
  click(dropdownControl.el.querySelector("button"), 1);
  click(dropdownControl.el.querySelector("button"), 2);
  click(dropdownControl.el.querySelector("[role=option]"), 2);
  expect(dropdownControl.isOpen()).toBe(true);
  expect(onSelect).not.toHaveBeenCalled();
  click(dropdownControl.el.querySelector("[role=option]"), 1);
  expect(onSelect).toHaveBeenCalledOnce();
});

test("shows a prompt in the closed list, but not among the items", () => {
  const { dropdownControl, getShownTexts } = openDropdown({
    items: [{ text: "Select", isPlaceholder: true, isPrompt: true }, { text: "Skin" }],
  });
  // The prompt is no row, yet supplies the caption because no item is selected and it is also the
  // placeholder.
  expect(dropdownControl.el.querySelector("button")?.textContent).toBe("Select");
  expect(getShownTexts()).toEqual(["Skin"]);
});
