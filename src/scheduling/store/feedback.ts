import type { Kiv } from "../../core/kiv.ts";
import { sendAvailabilitiesSurveyResponse } from "../search-requests.ts";
import type { StoreThunk } from "./hooks.ts";

/** Sends the patient's opinion about the offered slots to the clinic. */
export const selectAvailabilitiesFeedbackOptions =
  (KIV: Kiv, answer: string, isText: boolean): StoreThunk<Promise<unknown>> =>
  () =>
    sendAvailabilitiesSurveyResponse(KIV, { [isText ? "ava_kiv_text_1" : "ava_kiv_choice_1"]: answer });
