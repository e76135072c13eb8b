import { useEffect } from "react";
import { nextAccessStep, readAccess } from "../../../health-record/access.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { useHeaderBack } from "../../../shell/components/index.ts";
import { DossierActivation } from "../activation/activation-page.tsx";
import { TemporaryBlockedPage } from "../activation/blocked-page.tsx";
import { LegacyOtpPage } from "../activation/legacy-code-page.tsx";
import { openRecord } from "../guard.ts";
import { useDossier } from "../store.ts";
import { DossierOtpPage } from "./code-page.tsx";
import { SubSessionPage } from "./password-page.tsx";

/** Shows the one step that is still missing, and then the record. */
export function DossierAuthPage({ forceOtp }: { forceOtp: boolean }) {
  const KIV = useKiv();
  // Each step changes the store, and with it what is missing.
  const { currentUserId, activation } = useDossier((state) => state);
  const { otpView } = activation;
  const step = currentUserId === null ? "terms" : nextAccessStep(readAccess(KIV, currentUserId));
  const isDone = !forceOtp && !otpView && step === undefined;
  useHeaderBack();
  useEffect(() => {
    if (isDone) openRecord(KIV, currentUserId);
  }, [KIV, isDone, currentUserId]);

  if (forceOtp) return <DossierOtpPage forceOtp />;
  if (otpView === "verify") return <LegacyOtpPage />;
  if (otpView === "blocked") return <TemporaryBlockedPage />;
  if (step === "terms" || step === "identity") return <DossierActivation />;
  if (step === "code") return <DossierOtpPage />;
  if (step === "password") return <SubSessionPage />;
  return <UiSpinner />;
}
