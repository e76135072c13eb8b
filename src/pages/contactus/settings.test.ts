import { expect, test } from "vitest";
import { fakeKiv } from "../../core/testing.ts";
import { choiceLists } from "./settings.ts";

test("a question without a single answer is not asked, since nobody could send the message", () => {
  const dropdown = [
    { label: "Reason", values: [] },
    { label: "Clinic", values: ["Verona"] },
  ];
  const KIV = fakeKiv({ config: { getInstanceConfig: () => ({ dropdown }) } });
  expect(choiceLists(KIV).map(({ enabled }) => enabled)).toEqual([false, true]);
});
