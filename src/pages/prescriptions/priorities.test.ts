import { expect, it } from "vitest";
import { parsePriorities } from "./priorities.ts";

it.each([
  ["U#Urgent|B#Brief", "U Urgent, B Brief"],
  ["U", ""],
  ["U#|D#0", "U U, D D"],
  ["3#Three|1#One|U#Urgent", "1 One, 3 Three, U Urgent"],
  ["B#Brief|U#Urgent|B#Short", "B Brief, B Short, U Urgent"],
])("parsePriorities turns the setting %s into %s", (setting, expected) => {
  const texts = parsePriorities(setting).map(({ key, label }) => `${key} ${label}`);
  expect(texts.join(", ")).toBe(expected);
});
