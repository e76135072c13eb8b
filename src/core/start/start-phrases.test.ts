/*
 * Checks that the English phrases contain the start phrases with identical wording.
 */
import { expect, it } from "vitest";
import english from "../../phrases/en.json";
import { startPhrases } from "./start-phrases.ts";

it("says the same before and after the phrases have arrived", () => {
  expect(english).toMatchObject(startPhrases);
});
