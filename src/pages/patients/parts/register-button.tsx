/*
 * Offers a button that starts a draft for a new patient and then opens the empty profile form,
 * passing the current route as the anchor.
 */
import { UiButton, useKiv } from "../../../kit/index.ts";
import { startNewPatientDraft } from "../../../staff/new-patient-drafts.ts";
import { t } from "../../../translations/translator.ts";
import { getCurrentReturnRoute } from "../book-for-patient.ts";
import { useConsole } from "../store.ts";

export function RegisterButton() {
  // The store setting removes the button altogether, while a missing right to change patients only
  // disables it.
  const KIV = useKiv();
  const isHidden = useConsole((state) => state.global.hideAddPatient);
  if (isHidden) return null;
  return (
    <UiButton
      type="light"
      icon="UserPlusSolid"
      disabled={!KIV.config.canChangePatient(KIV)}
      onClick={() => {
        startNewPatientDraft(KIV);
        KIV.changePage("profile", "admin/profile/new", { anchor: getCurrentReturnRoute(KIV) });
      }}
    >
      {t("Register User")}
    </UiButton>
  );
}
