/*
 * Fills the console while it has no patient to show, choosing between an error card, a spinner and
 * a hint by the status of the patient request in the store. Retrying dispatches the same request
 * again, and the new status then redraws the component.
 */
import type { Id } from "../../../core/envelope.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { UiSpinner, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { FailedCard } from "../../../shell/components/index.ts";
import { useConsole, useConsoleDispatch } from "../store.ts";

/** Stands there until a patient is on show; one whom the address names may not have arrived. */
export function ConsoleStart({ patient }: { patient: Id | null }) {
  const KIV = useKiv();
  const dispatch = useConsoleDispatch();
  const { status, error } = useConsole((state) => state.searchPatient.patient);
  // A failure without a patient id shows the hint instead, because a retry would have no id to
  // request.
  if (status === ApiStatus.rejected && patient) {
    const retry = () => void dispatch(getPatient(KIV, { id: patient, isToldOnPage: true }));
    return <FailedCard title={t("Kiv Console Patient Failed")} reason={error ?? undefined} onRetry={retry} />;
  }
  return (
    <div className="qv-patients__start">
      {status === ApiStatus.pending ? <UiSpinner /> : <UiText color="text_light">{t("Kiv Console Start")}</UiText>}
    </div>
  );
}
