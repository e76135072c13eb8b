/*
 * Checks both directions of the survey: from the clinic's settings to the options of the field,
 * and from the chosen index back to the texts that are sent.
 */
import { expect, it } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import { addSurveyAnswer, createSurveyFields } from "./index.ts";

const createClinic = (settings: Record<string, unknown>) =>
  fakeKiv({ config: { getInstanceConfig: (name: string) => settings[name] } });

/**
 * "head" is dropped, and the rest splits into "A friend", an empty text and "The web". The empty
 * option is not shown but keeps its place, so "The web" has the value "2" and not "1".
 */
const surveySettings = { regSurvey: 1, regSurveyConfig: "head##A friend@@@@The web", ot_regSurvey: 0 };

it("shows the survey to patients, but not to one-time users if it is turned off for them", () => {
  const getLabels = (isOneTime: boolean) =>
    createSurveyFields(createClinic(surveySettings), { isOneTime }).flatMap(({ options }) =>
      options?.map(Object.values),
    );
  expect(getLabels(false)).toEqual([
    ["0", "A friend"],
    ["2", "The web"],
  ]);
  expect(getLabels(true)).toEqual([]);
});

it("sends the text of the chosen option, and nothing if no option is chosen", () => {
  const KIV = createClinic(surveySettings);
  expect(addSurveyAnswer(KIV, { fname: "Anna", regSurvey_1_resp: "0" })).toEqual({
    fname: "Anna",
    regSurvey_1_resp: "A friend",
    regSurvey_1_req: "KIV Registration Survey Question",
    regSurvey_1_ord: "0",
    regSurvey_1_text: "",
  });
  // A blank choice matches no option, so the answer field itself is removed too.
  expect(addSurveyAnswer(KIV, { fname: "Anna", regSurvey_1_resp: "" })).toEqual({ fname: "Anna" });
});
