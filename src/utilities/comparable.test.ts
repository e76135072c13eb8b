/*
 * Checks that a title gets its group in front only if it doesn't already name it, regardless of
 * case, accents or a different ending.
 */
import { expect, it } from "vitest";
import { groupedTitle } from "./comparable.ts";

it.each([
  ["Eye care", "First visit", "Eye care: First visit"],
  ["Eye care", "Eye care visit", "Eye care visit"],
  ["Cardiologia", "Visita cardiologica", "Visita cardiologica"],
  ["Pediatría", "Consulta de pediatria", "Consulta de pediatria"],
  ["ENT", "Hearing test", "ENT: Hearing test"],
])("of %s and %s the title is %s", (group, title, text) => {
  expect(groupedTitle(group, title)).toBe(text);
});
