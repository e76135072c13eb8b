import type { Id } from "../../../core/platform-data.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { UiSpinner, UiText, useKiv } from "../../../kit/index.ts";
import { ErrorCard } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { useConsoleDispatch, useConsoleState } from "../store.ts";

/**
 * Shown while no patient is loaded: a hint, a spinner, or an error with a retry button if the patient from the URL
 * could not be fetched.
 */
export function ConsoleStart({ patientId }: { patientId: Id | null }) {
  const KIV = useKiv();
  const dispatch = useConsoleDispatch();
  const { status, error } = useConsoleState((state) => state.searchPatient.patient);
  if (status === ApiStatus.rejected && patientId) {
    const retry = () => void dispatch(getPatient(KIV, { id: patientId, isErrorShownOnPage: true }));
    return <ErrorCard title={t("Kiv Console Patient Failed")} reason={error ?? undefined} onRetry={retry} />;
  }
  return (
    <div className="qv-patients__start">
      {status === ApiStatus.pending ? <UiSpinner /> : <UiText color="text_light">{t("Kiv Console Start")}</UiText>}
    </div>
  );
}
