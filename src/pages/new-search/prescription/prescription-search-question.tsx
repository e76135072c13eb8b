/*
 * Asks a yes-or-no question that shows or hides the prescription form, and provides the header
 * card for a search by prescription. The pressed button is derived from the store's
 * prescriptionFormOpen, so an answer appears once the dispatched action has changed that value.
 * The answer is also saved through the draft storage, before the dispatch.
 */
import { useId } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { createPrescriptionDraftStorage } from "../../../records/prescription-draft.ts";
import { t } from "../../../translations/translator.ts";
import { useSearch, useSearchState } from "../store/search-context.ts";
import "./prescription.css";

/** Asks whether the user wants to start with a prescription's code. */
export function PrescriptionSearchQuestion() {
  const { KIV, dispatch, searchObject } = useSearch();
  const isOpen = useSearchState((state) => state.ui.prescriptionFormOpen);
  // Links the fieldset to its label with an id that stays unique if the question is rendered
  // twice.
  const id = useId();
  // The draft records the opposite of the answer: No passes false, saves isSkipped as true and
  // dispatches state false.
  const setFormOpen = (state: boolean) => {
    createPrescriptionDraftStorage(KIV, searchObject.get("userid")).save({ isSkipped: !state });
    dispatch({ type: "UI_PRESCRIPTION_FORM_VISIBILITY", state });
  };
  return (
    <fieldset className="prescription-question" aria-labelledby={id}>
      <span id={id}>{t("KIV Open Search Form By Prescription")}</span>
      <span className="prescription-question__answers">
        {[false, true].map((state) => (
          <button key={String(state)} type="button" aria-pressed={isOpen === state} onClick={() => setFormOpen(state)}>
            {t(state ? "Yes" : "No")}
          </button>
        ))}
      </span>
    </fieldset>
  );
}

/** Shows the prescription's code like a selected criterion, which the user cannot change. */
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
