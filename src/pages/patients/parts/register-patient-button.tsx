/*
 * Offers a button that starts a draft for a new patient and then opens the profile page for it,
 * with the patients page's return route as the anchor.
 */
import { UiButton, useKiv } from "../../../kit/index.ts";
import { startNewPatientDraft } from "../../../staff/new-patient-drafts.ts";
import { t } from "../../../translations/translator.ts";
import { getPatientsReturnRoute } from "../book-for-patient.ts";
import { useConsoleState } from "../store.ts";

export function RegisterPatientButton() {
  const KIV = useKiv();
  // This flag hides the button completely; `canChangePatient` merely greys it out.
  const isHidden = useConsoleState((state) => state.global.hideAddPatient);
  if (isHidden) return null;
  return (
    <UiButton
      type="light"
      icon="UserPlusSolid"
      disabled={!KIV.config.canChangePatient(KIV)}
      onClick={() => {
        startNewPatientDraft(KIV);
        KIV.changePage("profile", "admin/profile/new", { anchor: getPatientsReturnRoute(KIV) });
      }}
    >
      {t("Register User")}
    </UiButton>
  );
}
