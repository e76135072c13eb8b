import { expect, it } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { surveyFields, withSurveyAnswer } from "./index.ts";

const clinic = (settings: Record<string, unknown>) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name] } });

const settings = { regSurvey: 1, regSurveyConfig: "head##A friend@@@@The web", ot_regSurvey: 0 };

it("asks what the clinic asks this kind of patient", () => {
  const labels = (isOneTime: boolean) =>
    surveyFields(clinic(settings), { isOneTime }).flatMap(({ options }) => options?.map(Object.values));
  expect(labels(false)).toEqual([
    ["0", "A friend"],
    ["2", "The web"],
  ]);
  expect(labels(true)).toEqual([]);
});

it("sends the first answer in words, and nothing for no answer", () => {
  const KIV = clinic(settings);
  expect(withSurveyAnswer(KIV, { fname: "Anna", regSurvey_1_resp: "0" })).toEqual({
    fname: "Anna",
    regSurvey_1_resp: "A friend",
    regSurvey_1_req: "KIV Registration Survey Question",
    regSurvey_1_ord: "0",
    regSurvey_1_text: "",
  });
  expect(withSurveyAnswer(KIV, { fname: "Anna", regSurvey_1_resp: "" })).toEqual({ fname: "Anna" });
});
