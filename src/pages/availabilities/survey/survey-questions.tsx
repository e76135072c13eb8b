import { useEffect, useState } from "react";
import { useStore } from "react-redux";
import { itemsOf } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, UiTextArea, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import { selectAvailabilitiesFeedbackOptions } from "../../../visit/store/feedback.ts";
import { type AvailabilitiesState, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import "./survey-questions.css";

/** Never offered: it says that the patient has closed the survey without an answer. */
const NO_ANSWER_GIVEN = "ava_kiv_choice_1_5";

interface SurveySettings {
  questions?: {
    ava_kiv_choice_1?: { content?: string; options?: string[] };
    ava_kiv_text_1?: { content?: string };
  };
}

/** The clinic's questions, which are keys of its own phrases. */
function surveyTexts(KIV: Kiv) {
  const instance = KIV.config.get("instance") as { survey_availabilities_feedback?: SurveySettings } | undefined;
  const { ava_kiv_choice_1: choice, ava_kiv_text_1: text } = instance?.survey_availabilities_feedback?.questions ?? {};
  const options = itemsOf(choice?.options).filter((key) => key !== NO_ANSWER_GIVEN);
  return {
    title: t(choice?.content ?? ""),
    moreTitle: t(text?.content ?? ""),
    options: options.map((value) => ({ title: t(value), value })),
  };
}

type Step = "closed" | "choices" | "text" | "thanks";

interface SurveyQuestionsProps {
  step: Step;
  go: (next: Step) => void;
  /** Another dialog waits for an answer. */
  isBusy: boolean;
}

function SurveyQuestions({ step, go, isBusy }: SurveyQuestionsProps) {
  const KIV = useKiv();
  const [typed, setTyped] = useState("");
  const send = useStoreAction(selectAvailabilitiesFeedbackOptions);
  const { title, moreTitle, options } = surveyTexts(KIV);

  const answer = (value: string, isText = false) => {
    void send(value, isText);
    go("thanks");
  };
  const close = () => {
    if (step !== "thanks") void send(NO_ANSWER_GIVEN, false);
    go("closed");
  };
  return (
    <ContentDialog
      KIV={KIV}
      open={step !== "closed" && !isBusy}
      label={step === "thanks" ? t("Ava Kiv Thankyou Title") : title}
      showCloseButton
      onClose={close}
    >
      {step === "choices" && (
        <div className="qv-feedback" data-e2eid="availabilities-feedback">
          <h2 className="qv-feedback__title">{title}</h2>
          {options.map((option) => (
            <button
              key={option.value}
              type="button"
              className="qv-feedback__option"
              onClick={() => answer(option.value)}
            >
              {option.title}
            </button>
          ))}
          <button type="button" className="qv-feedback__option" onClick={() => go("text")}>
            {t("Ava Kiv Choice Other")}
          </button>
        </div>
      )}
      {step === "text" && (
        <div className="qv-feedback" data-e2eid="availabilities-feedback">
          <h2 className="qv-feedback__title">{moreTitle}</h2>
          <UiTextArea
            label={moreTitle}
            placeholder={t("Ava Kiv Choice Other Placholder")}
            value={typed}
            onChange={setTyped}
          />
          <button type="button" className="qv-button qv-button--primary" onClick={() => answer(typed, true)}>
            {t("Ava Kiv Choice Other Submit")}
          </button>
        </div>
      )}
      {step === "thanks" && (
        <div className="qv-feedback qv-feedback--thanks" role="status">
          <UiIcon name="ThumbsUpLight" size="xxxl" />
          <h2 className="qv-feedback__title">{t("Ava Kiv Thankyou Title")}</h2>
          <p>{t("Ava Kiv Thankyou Desc")}</p>
        </div>
      )}
    </ContentDialog>
  );
}

/** Searches whose patient has answered, or does not want to. */
const asked = new WeakSet<object>();

const hasOtherDialog = (state: AvailabilitiesState) =>
  state.neighbourDialog || state.retryDialog || state.lockRequestErrorDialog || state.rescheduling.confirmDialog;

/** Opens after a while, and not above a question that the patient is about to answer. */
function useSteps() {
  const KIV = useKiv();
  const store = useStore();
  const [step, setStep] = useState<Step>("closed");
  useEffect(() => {
    if (asked.has(store)) return;
    const seconds = Number(KIV.config.getInstanceConfig("displayAvailabilitiesFeedbackSurveyShowTime")) || 0;
    const timer = setTimeout(() => setStep("choices"), seconds * 1000);
    return () => {
      clearTimeout(timer);
      KIV.localStorage.unset("KIVShowSurveyCriteria");
    };
  }, [KIV, store]);
  const go = (next: Step) => {
    if (next === "closed" || next === "thanks") asked.add(store);
    setStep(next);
  };
  return { step, go };
}

/** Asks the patient, once for a search, whether the free times suit. */
export function Survey() {
  const isBusy = useAvailabilities(hasOtherDialog);
  const { step, go } = useSteps();
  return <SurveyQuestions step={step} go={go} isBusy={isBusy} />;
}
