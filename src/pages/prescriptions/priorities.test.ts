/*
 * Checks how `parsePriorities` splits, labels and orders the clinic's setting.
 */
import { expect, it } from "vitest";
import { parsePriorities } from "./priorities.ts";

// The order rests on JavaScript objects listing whole-number keys first, in ascending order: 3, 1,
// U becomes 1, 3, U.
it.each([
  ["splits the setting into keys and labels", "U#Urgent|B#Brief", "U Urgent, B Brief"],
  ["returns no priorities for a setting without separators", "U", ""],
  ["uses the key as label if the label is empty or zero", "U#|D#0", "U U, D D"],
  ["sorts numeric keys to the start", "3#Three|1#One|U#Urgent", "1 One, 3 Three, U Urgent"],
  ["puts entries with the same key next to each other", "B#Brief|U#Urgent|B#Short", "B Brief, B Short, U Urgent"],
])("parsePriorities %s", (_, setting, expected) => {
  const texts = parsePriorities(setting).map(({ key, label }) => `${key} ${label}`);
  expect(texts.join(", ")).toBe(expected);
});
