import { useEffect, useState } from "react";
import { useStore } from "react-redux";
import type { Kiv } from "../../../core/kiv.ts";
import { getResponseItems } from "../../../core/platform-data.ts";
import { UiIcon, UiTextArea, useKiv } from "../../../kit/index.ts";
import { selectAvailabilitiesFeedbackOptions } from "../../../scheduling/store/feedback.ts";
import { type AvailabilitiesState, useAvailabilities, useStoreAction } from "../../../scheduling/store/index.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import "./survey-questions.css";

/** This value is sent if the patient closes the survey without an answer. It is never shown as an option. */
const CLOSED_WITHOUT_ANSWER = "ava_kiv_choice_1_5";

interface SurveySettings {
  questions?: {
    ava_kiv_choice_1?: { content?: string; options?: string[] };
    ava_kiv_text_1?: { content?: string };
  };
}

/** Returns the clinic's questions and answers in the user's language. The platform sends them as translation keys. */
function getSurveyTexts(KIV: Kiv) {
  const instance = KIV.config.get("instance") as { survey_availabilities_feedback?: SurveySettings } | undefined;
  const { ava_kiv_choice_1: choice, ava_kiv_text_1: text } = instance?.survey_availabilities_feedback?.questions ?? {};
  const options = getResponseItems(choice?.options).filter((key) => key !== CLOSED_WITHOUT_ANSWER);
  return {
    title: t(choice?.content ?? ""),
    moreTitle: t(text?.content ?? ""),
    options: options.map((value) => ({ title: t(value), value })),
  };
}

type SurveyStep = "closed" | "choices" | "text" | "thanks";

interface SurveyDialogProps {
  step: SurveyStep;
  setStep: (next: SurveyStep) => void;
  /** If true, the survey is hidden until the other dialog is closed. */
  hasOtherDialog: boolean;
}

function SurveyDialog({ step, setStep, hasOtherDialog }: SurveyDialogProps) {
  const KIV = useKiv();
  const [typed, setTyped] = useState("");
  const send = useStoreAction(selectAvailabilitiesFeedbackOptions);
  const { title, moreTitle, options } = getSurveyTexts(KIV);

  const answer = (value: string, isText = false) => {
    void send(value, isText);
    setStep("thanks");
  };
  const close = () => {
    if (step !== "thanks") void send(CLOSED_WITHOUT_ANSWER, false);
    setStep("closed");
  };
  return (
    <ContentDialog
      KIV={KIV}
      open={step !== "closed" && !hasOtherDialog}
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
          <button type="button" className="qv-feedback__option" onClick={() => setStep("text")}>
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

/** The stores of the searches for which the patient has answered or closed the survey. */
const answeredStores = new WeakSet<object>();

const isOtherDialogOpen = (state: AvailabilitiesState) =>
  state.neighbourDialog || state.retryDialog || state.lockRequestErrorDialog || state.rescheduling.confirmDialog;

/**
 * Opens the survey after the delay that the clinic has set, unless the patient has already answered or closed it for
 * this search.
 */
function useDelayedSurveyStep() {
  const KIV = useKiv();
  const store = useStore();
  const [step, setStep] = useState<SurveyStep>("closed");
  useEffect(() => {
    if (answeredStores.has(store)) return;
    const seconds = Number(KIV.config.getInstanceConfig("displayAvailabilitiesFeedbackSurveyShowTime")) || 0;
    const timer = setTimeout(() => setStep("choices"), seconds * 1000);
    return () => {
      clearTimeout(timer);
      KIV.localStorage.unset("KIVShowSurveyCriteria");
    };
  }, [KIV, store]);
  const changeStep = (next: SurveyStep) => {
    if (next === "closed" || next === "thanks") answeredStores.add(store);
    setStep(next);
  };
  return { step, changeStep };
}

/** Asks patients once for each search whether the free slots suit them. Waits until other dialogs are closed. */
export function Survey() {
  const hasOtherDialog = useAvailabilities(isOtherDialogOpen);
  const { step, changeStep } = useDelayedSurveyStep();
  return <SurveyDialog step={step} setStep={changeStep} hasOtherDialog={hasOtherDialog} />;
}
