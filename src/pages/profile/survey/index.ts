import type { Kiv } from "../../../core/kiv.ts";
import type { Flag } from "../../../core/platform-data.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import type { FormField, FormValues } from "../form/types.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    regSurvey: Flag;
    /** The survey's text in the format "heading##option@@option". The heading is not shown. */
    regSurveyConfig: string;
    /** The survey for one-time users. */
    ot_regSurvey: Flag;
    ot_regSurveyConfig: string;
  }
}

const ANSWER_FIELD = "regSurvey_1_resp";

function getSurveyOptions(KIV: Kiv, isOneTime: boolean): string[] {
  if (!KIV.config.isSettingOn(isOneTime ? "ot_regSurvey" : "regSurvey")) return [];
  const text = String(KIV.config.getInstanceConfig(isOneTime ? "ot_regSurveyConfig" : "regSurveyConfig") ?? "");
  const [, options = text] = text.split("##");
  return options.split("@@");
}

/** Creates the field for the clinic's survey question, or an empty array if there is none. */
export function createSurveyFields(KIV: Kiv, { isOneTime = false, isRequired = true } = {}): FormField[] {
  const options = getSurveyOptions(KIV, isOneTime);
  // Uses the option's index in the settings as value, even if the clinic has left other options empty.
  const availableOptions = options.flatMap((label, index) => (label.trim() ? [{ value: String(index), label }] : []));
  if (availableOptions.length === 0) return [];
  return [
    {
      name: ANSWER_FIELD,
      key: ANSWER_FIELD,
      section: "survey",
      kind: "choice",
      label: t("KIV Registration Survey Question"),
      error: t("Answer Required"),
      isRequired,
      isLocked: false,
      options: availableOptions,
    },
  ];
}

/** Replaces the index of the chosen option by the question and answer texts that the platform expects. */
export function addSurveyAnswer(KIV: Kiv, values: FormValues, isOneTime = false): FormValues {
  const { [ANSWER_FIELD]: index, ...otherValues } = values;
  const answerText = getSurveyOptions(KIV, isOneTime)[toInteger(index)];
  if (answerText === undefined) return otherValues;
  return {
    ...otherValues,
    regSurvey_1_resp: answerText,
    regSurvey_1_req: t("KIV Registration Survey Question"),
    regSurvey_1_ord: String(index),
    regSurvey_1_text: "",
  };
}
