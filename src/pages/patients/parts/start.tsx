import type { Id } from "../../../core/envelope.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { getPatient } from "../../../kit/clinic/patient-search.ts";
import { UiButton, UiSpinner, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { useConsole, useConsoleDispatch } from "../store.ts";

/** Stands there until a patient is on show; one whom the address names may not have arrived. */
export function ConsoleStart({ patient }: { patient: Id | null }) {
  const KIV = useKiv();
  const dispatch = useConsoleDispatch();
  const { status } = useConsole((state) => state.searchPatient.patient);
  return (
    <div className="qv-patients__start">
      {status === ApiStatus.pending ? <UiSpinner /> : <UiText color="text_light">{t("Kiv Console Start")}</UiText>}
      {status === ApiStatus.rejected && patient && (
        <UiButton type="light" onClick={() => void dispatch(getPatient(KIV, patient))}>
          {t("Kiv Console Try Again")}
        </UiButton>
      )}
    </div>
  );
}
