import { beforeEach, expect, test, vi } from "vitest";
import { type DropdownItem, type DropdownOptions, dropdown } from "./dropdown.ts";

const items: DropdownItem[] = [
  { text: "Any service", isPlaceholder: true },
  { text: "Heart", isHeading: true },
  { text: "Cardiology visit", subtitle: [{ text: "Élan " }, { text: "<b>check</b>", isMatch: true }] },
  { text: "Electrocardiogram", isSelected: true },
  { text: "Skin", isHeading: true },
  { text: "Mole check" },
];

function open(options: Partial<DropdownOptions> = {}) {
  const onChoose = vi.fn();
  const control = dropdown({ id: "list", items, onSelect: onChoose, ...options });
  document.body.replaceChildren(control.el);
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
  const type = (text: string) => {
    control.searchBox.value = text;
    control.searchBox.dispatchEvent(new Event("input"));
  };
  const shown = () =>
    [...control.el.querySelectorAll<HTMLElement>("[role=option]:not([hidden])")].map(
      (option) => option.firstChild?.textContent,
    );
  const active = () =>
    document.getElementById(document.activeElement?.getAttribute("aria-activedescendant") ?? "")?.firstChild
      ?.textContent;
  control.focus();
  press("ArrowDown");
  return { control, onChoose, press, type, shown, active };
}

beforeEach(() => {
  document.body.innerHTML = "";
});

test("the keyboard opens the list at the selected item, filters it and selects an item", () => {
  const { control, onChoose, press, type, shown, active } = open();
  expect(document.activeElement).toBe(control.searchBox);
  expect(active()).toBe("Electrocardiogram");
  type("CHECK elan");
  expect(shown()).toEqual(["Cardiology visit"]);
  type("check");
  press("ArrowDown");
  press("ArrowDown");
  expect(active()).toBe("Mole check");
  press("Enter");
  expect(onChoose).toHaveBeenCalledWith(items[5]);
  expect(control.isOpen()).toBe(false);
  expect(document.activeElement?.id).toBe("list");
});

test("shows a message if no item matches, and Escape changes nothing", () => {
  const { control, onChoose, press, type, shown } = open();
  type("dentist");
  expect(shown()).toEqual([]);
  expect(control.el.querySelector("[role=status]")?.textContent).not.toBe("");
  press("Enter");
  press("Escape");
  expect(onChoose).not.toHaveBeenCalled();
  expect(control.isOpen()).toBe(false);
  expect(document.activeElement?.textContent).toBe("Electrocardiogram");
});

test("on phones, the list opens without focusing the text field, and titles are shown as plain text", () => {
  const { control } = open({ focusesSearchBox: false });
  expect(document.activeElement?.getAttribute("role")).toBe("listbox");
  expect(control.el.querySelector("b")).toBeNull();
  expect(control.el.querySelector("mark")?.textContent).toBe("<b>check</b>");
});

test("renders more rows while the user moves through a long list, and filters all of it", () => {
  const longList = Array.from({ length: 1000 }, (_, index) => ({ text: `Doctor ${index}` }));
  const { press, type, shown, active, onChoose } = open({ items: longList });
  expect(shown().length).toBeLessThan(200);
  for (let step = 0; step < 300; step += 1) press("ArrowDown");
  expect(active()).toBe("Doctor 300");
  type("doctor 987");
  expect(shown()).toEqual(["Doctor 987"]);
  press("Enter");
  expect(onChoose).toHaveBeenCalledWith(longList[987]);
});

test("ignores the second click of a double click", () => {
  const { control, onChoose } = open();
  control.close();
  const tap = (target: Element | null, detail: number) =>
    target?.dispatchEvent(new MouseEvent("click", { bubbles: true, detail }));
  tap(control.el.querySelector("button"), 1);
  tap(control.el.querySelector("button"), 2);
  tap(control.el.querySelector("[role=option]"), 2);
  expect(control.isOpen()).toBe(true);
  expect(onChoose).not.toHaveBeenCalled();
  tap(control.el.querySelector("[role=option]"), 1);
  expect(onChoose).toHaveBeenCalledOnce();
});

test("shows a prompt in the closed list, but not among the items", () => {
  const { control, shown } = open({
    items: [{ text: "Select", isPlaceholder: true, isPrompt: true }, { text: "Skin" }],
  });
  expect(control.el.querySelector("button")?.textContent).toBe("Select");
  expect(shown()).toEqual(["Skin"]);
});
