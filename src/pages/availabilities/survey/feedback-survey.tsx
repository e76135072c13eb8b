import { type ComponentType, useEffect, useState } from "react";
import { useStore } from "react-redux";
import { useKiv } from "../../../kit/index.ts";
import { type AvailabilitiesState, useAvailabilities } from "../../../visit/store/index.ts";
import type { Step, SurveyQuestionsProps } from "./survey-questions.tsx";

/** Searches whose patient has answered, or does not want to. */
const asked = new WeakSet<object>();

const hasOtherDialog = (state: AvailabilitiesState) =>
  state.neighbourDialog || state.retryDialog || state.lockRequestErrorDialog || state.rescheduling.confirmDialog;

/** Opens after a while, and not above a question that the patient is about to answer. */
function useSteps(isEnabled: boolean) {
  const KIV = useKiv();
  const store = useStore();
  const [step, setStep] = useState<Step>("closed");
  useEffect(() => {
    if (!isEnabled || asked.has(store)) return;
    const seconds = Number(KIV.config.getInstanceConfig("displayAvailabilitiesFeedbackSurveyShowTime")) || 0;
    const timer = setTimeout(() => setStep("choices"), seconds * 1000);
    return () => {
      clearTimeout(timer);
      KIV.localStorage.unset("KIVShowSurveyCriteria");
    };
  }, [KIV, store, isEnabled]);
  const go = (next: Step) => {
    if (next === "closed" || next === "thanks") asked.add(store);
    setStep(next);
  };
  return { step, go };
}

/** Nobody has asked for the survey: where its code cannot be had, nobody hears of it. */
function useQuestions(isWanted: boolean): ComponentType<SurveyQuestionsProps> | undefined {
  const KIV = useKiv();
  const [Questions, setQuestions] = useState<ComponentType<SurveyQuestionsProps>>();
  useEffect(() => {
    if (isWanted) import("./survey-questions.tsx").then((code) => setQuestions(() => code.SurveyQuestions), KIV.log);
  }, [KIV, isWanted]);
  return Questions;
}

/** Asks the patient, once for a search, whether the free times suit. */
export function AvailabilitiesFeedbackSurvey() {
  const isEnabled = useAvailabilities((state) => state.availabilitiesFeedbackDialog);
  const isBusy = useAvailabilities(hasOtherDialog);
  const { step, go } = useSteps(isEnabled);
  const Questions = useQuestions(step !== "closed");
  return isEnabled && Questions && <Questions step={step} go={go} isBusy={isBusy} />;
}
