/*
 * Chooses the one screen a user must complete next on the way to the health record. Completed
 * steps change the store, which renders the page again and works out the step anew. When no step
 * is left, an effect opens the saved page or the record.
 */
import { useEffect } from "react";
import { getHealthRecordAccessState, getNextAccessStep } from "../../../health-record/access.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { useHeaderBackButton } from "../../../shell/components/index.ts";
import { DossierActivation } from "../activation/activation-page.tsx";
import { TemporaryBlockedPage } from "../activation/blocked-page.tsx";
import { LegacyOtpPage } from "../activation/legacy-otp-page.tsx";
import { openSavedPageOrRecord } from "../guard.ts";
import { useDossier } from "../store.ts";
import { DossierOtpPage } from "./dossier-otp-page.tsx";
import { SubSessionPage } from "./sub-session-page.tsx";

/** Shows the next step that is missing before the record can be opened, then opens the record. */
export function DossierAuthPage({ forceOtp }: { forceOtp: boolean }) {
  const KIV = useKiv();
  // Subscribes to the whole store, because each completed step changes it.
  const { currentUserId, activation } = useDossier((state) => state);
  const { otpView } = activation;
  const step = currentUserId === null ? "terms" : getNextAccessStep(getHealthRecordAccessState(KIV, currentUserId));
  // A forced code or an open `otpView` holds back the opening even when no step is missing.
  const isDone = !forceOtp && !otpView && step === undefined;
  useHeaderBackButton();
  useEffect(() => {
    if (isDone) openSavedPageOrRecord(KIV, currentUserId);
  }, [KIV, isDone, currentUserId]);

  // The order matters: a forced code comes before all else, and `otpView` before the computed
  // step.
  if (forceOtp) return <DossierOtpPage forceOtp />;
  if (otpView === "verify") return <LegacyOtpPage />;
  if (otpView === "blocked") return <TemporaryBlockedPage />;
  if (step === "terms" || step === "identity") return <DossierActivation />;
  if (step === "code") return <DossierOtpPage />;
  if (step === "password") return <SubSessionPage />;
  // Seen when no step is left, while the effect above opens the record.
  return <UiSpinner />;
}
