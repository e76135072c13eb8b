import { expect, it } from "vitest";
import english from "../../translations/en.json";
import { START_TRANSLATIONS } from "./start-translations.ts";

it("has the same texts as the English translations", () => {
  expect(english).toMatchObject(START_TRANSLATIONS);
});
