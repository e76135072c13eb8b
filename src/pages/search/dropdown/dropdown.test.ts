import { beforeEach, expect, test, vi } from "vitest";
import { type DropdownOptions, dropdown, type Entry } from "./dropdown.ts";

const entries: Entry[] = [
  { text: "Any service", isPlaceholder: true },
  { text: "Heart", isTitle: true },
  { text: "Cardiology visit", subtitle: [{ text: "Élan " }, { text: "<b>check</b>", isMatch: true }] },
  { text: "Electrocardiogram", isChosen: true },
  { text: "Skin", isTitle: true },
  { text: "Mole check" },
];

function open(options: Partial<DropdownOptions> = {}) {
  const onChoose = vi.fn();
  const control = dropdown({ id: "list", entries, onChoose, ...options });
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

test("the keyboard opens the list at what is chosen, searches and chooses", () => {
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
  expect(onChoose).toHaveBeenCalledWith(entries[5]);
  expect(control.isOpen()).toBe(false);
  expect(document.activeElement?.id).toBe("list");
});

test("a search without result says so, and Escape leaves everything as it was", () => {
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

test("on phones the list opens without the keyboard; names from outside stay text", () => {
  const { control } = open({ focusesSearch: false });
  expect(document.activeElement?.getAttribute("role")).toBe("listbox");
  expect(control.el.querySelector("b")).toBeNull();
  expect(control.el.querySelector("mark")?.textContent).toBe("<b>check</b>");
});

test("a long list grows as it is walked through, and is searched as a whole", () => {
  const many = Array.from({ length: 1000 }, (_, position) => ({ text: `Doctor ${position}` }));
  const { press, type, shown, active, onChoose } = open({ entries: many });
  expect(shown().length).toBeLessThan(200);
  for (let step = 0; step < 300; step += 1) press("ArrowDown");
  expect(active()).toBe("Doctor 300");
  type("doctor 987");
  expect(shown()).toEqual(["Doctor 987"]);
  press("Enter");
  expect(onChoose).toHaveBeenCalledWith(many[987]);
});

test("the second tap of a double tap neither closes the list nor chooses from it", () => {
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

test("what only asks for a choice stands in the closed control and not among the answers", () => {
  const { control, shown } = open({
    entries: [{ text: "Select", isPlaceholder: true, isPrompt: true }, { text: "Skin" }],
  });
  expect(control.el.querySelector("button")?.textContent).toBe("Select");
  expect(shown()).toEqual(["Skin"]);
});
