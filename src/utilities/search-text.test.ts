/*
 * Checks when a title gets its group's name in front.
 */
import { expect, it } from "vitest";
import { addGroupToTitle } from "./search-text.ts";

// "Cardiologia" is shortened to "cardiolog", which "visita cardiologica" contains, so nothing is
// added.
it.each([
  ["Eye care", "First visit", "Eye care: First visit"],
  ["Eye care", "Eye care visit", "Eye care visit"],
  ["Cardiologia", "Visita cardiologica", "Visita cardiologica"],
  ["Pediatría", "Consulta de pediatria", "Consulta de pediatria"],
  ["ENT", "Hearing test", "ENT: Hearing test"],
])('combines the group "%s" and the title "%s" into "%s"', (groupName, title, text) => {
  expect(addGroupToTitle(groupName, title)).toBe(text);
});
