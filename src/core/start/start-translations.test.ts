/*
 * Fails if a text in START_TRANSLATIONS is missing from or different in en.json.
 */
import { expect, it } from "vitest";
import english from "../../translations/en.json";
import { START_TRANSLATIONS } from "./start-translations.ts";

it("the texts for the start are the same as in the English translations", () => {
  expect(english).toMatchObject(START_TRANSLATIONS);
});
