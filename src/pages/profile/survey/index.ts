import type { Flag } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { FormField, FormValues } from "../form/types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    regSurvey: Flag;
    /** A head that is not shown, "##", and the answers with "@@" between them. */
    regSurveyConfig: string;
    /** For people who register for one visit. */
    ot_regSurvey: Flag;
    ot_regSurveyConfig: string;
  }
}

const ANSWER = "regSurvey_1_resp";

function surveyOptions(KIV: Kiv, isOneTime: boolean): string[] {
  if (!KIV.config.isSettingOn(isOneTime ? "ot_regSurvey" : "regSurvey")) return [];
  const text = String(KIV.config.getInstanceConfig(isOneTime ? "ot_regSurveyConfig" : "regSurveyConfig") ?? "");
  const [, options = text] = text.split("##");
  return options.split("@@");
}

/** The clinic's one question to new patients, for `extraFields`; none when it asks nothing. */
export function surveyFields(KIV: Kiv, { isOneTime = false, isRequired = true } = {}): FormField[] {
  const options = surveyOptions(KIV, isOneTime);
  // An answer keeps its number when the clinic has left another one empty.
  const offered = options.flatMap((label, position) => (label.trim() ? [{ value: String(position), label }] : []));
  if (offered.length === 0) return [];
  return [
    {
      name: ANSWER,
      key: ANSWER,
      section: "survey",
      kind: "choice",
      label: t("KIV Registration Survey Question"),
      error: t("Answer Required"),
      isRequired,
      isLocked: false,
      options: offered,
    },
  ];
}

/** The form holds the position of the chosen answer; the platform wants the question and the answer in words too. */
export function withSurveyAnswer(KIV: Kiv, values: FormValues, isOneTime = false): FormValues {
  const { [ANSWER]: position, ...others } = values;
  const answer = surveyOptions(KIV, isOneTime)[wholeNumber(position)];
  if (answer === undefined) return others;
  return {
    ...others,
    regSurvey_1_resp: answer,
    regSurvey_1_req: t("KIV Registration Survey Question"),
    regSurvey_1_ord: String(position),
    regSurvey_1_text: "",
  };
}
