import { expect, it } from "vitest";
import { priorityChoices } from "./priorities.ts";

it.each([
  ["U#Urgent|B#Brief", "U Urgent, B Brief"],
  ["U", ""],
  ["U#|D#0", "U U, D D"],
  ["3#Three|1#One|U#Urgent", "1 One, 3 Three, U Urgent"],
  ["B#Brief|U#Urgent|B#Short", "B Brief, B Short, U Urgent"],
])("a clinic's priorities %s are offered as %s", (setting, expected) => {
  const texts = priorityChoices(setting).map(({ key, label }) => `${key} ${label}`);
  expect(texts.join(", ")).toBe(expected);
});
