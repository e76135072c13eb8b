/*
 * Checks that getChoiceLists turns off a list with no options but keeps one that has some.
 */
import { expect, test } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import { getChoiceLists } from "./settings.ts";

test("disables a list without options, because the required field could not be filled in", () => {
  // Neither entry sets `enabled`, so only the options decide.
  const dropdown = [
    { label: "Reason", values: [] },
    { label: "Clinic", values: ["Verona"] },
  ];
  const KIV = fakeKiv({ config: { getInstanceConfig: () => ({ dropdown }) } });
  expect(getChoiceLists(KIV).map(({ enabled }) => enabled)).toEqual([false, true]);
});
