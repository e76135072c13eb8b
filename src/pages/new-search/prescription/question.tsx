/*
 * Puts the choice between yes and no for beginning with a prescription, and supplies the card that
 * heads such a search. An answer is kept through the typed prescription's record and then
 * dispatched to the store. The buttons read the store and hold no state of their own, so the
 * pressed one follows prescriptionFormOpen.
 */
import { useId } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { typedPrescription } from "../../../records/typed-prescription.ts";
import { useSearch, useSearchState } from "../store/context.ts";
import "./prescription.css";

/** Whoever has a prescription begins with its code. */
export function PrescriptionSearchQuestion() {
  const { KIV, dispatch, searchObject } = useSearch();
  const isOpen = useSearchState((state) => state.ui.prescriptionFormOpen);
  // Names the fieldset by the question's text; useId avoids a clash with other ids.
  const id = useId();
  // Kept and dispatched values are opposites: Yes gives isPutAside false and state true, and once
  // the store holds true, the comparison below marks Yes as pressed.
  const answer = (state: boolean) => {
    typedPrescription(KIV, searchObject.get("userid")).keep({ isPutAside: !state });
    dispatch({ type: "UI_PRESCRIPTION_FORM_VISIBILITY", state });
  };
  return (
    <fieldset className="prescription-question" aria-labelledby={id}>
      <span id={id}>{t("KIV Open Search Form By Prescription")}</span>
      <span className="prescription-question__answers">
        {[false, true].map((state) => (
          <button key={String(state)} type="button" aria-pressed={isOpen === state} onClick={() => answer(state)}>
            {t(state ? "Yes" : "No")}
          </button>
        ))}
      </span>
    </fieldset>
  );
}

/** Heads a search for what a prescription allows. */
export const PrescriptionCriterionHeader = ({ selectedTitle }: { selectedTitle: string }) => (
  <section className="criterion-card" data-criterion="prescription">
    <div className="criterion-card__row">
      <UiIcon name="FilePrescriptionLight" color="primary" size="large" />
      <span className="criterion-card__text">
        <span className="criterion-card__question">{t("KIV Prescription Criterion Title")}</span>
        <span className="criterion-card__answer">{selectedTitle}</span>
      </span>
    </div>
    <p className="criterion-card__notice">{t("KIV Prescription Criterion Notice")}</p>
  </section>
);
