import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { startNewPatient } from "../../../staff/new-patient.ts";
import { here } from "../bookings.ts";
import { useConsole } from "../store.ts";

export function RegisterButton() {
  const KIV = useKiv();
  const isHidden = useConsole((state) => state.global.hideAddPatient);
  if (isHidden) return null;
  return (
    <UiButton
      type="light"
      icon="UserPlusSolid"
      disabled={!KIV.config.canChangePatient(KIV)}
      onClick={() => {
        startNewPatient(KIV);
        KIV.changePage("profile", "admin/profile/new", { anchor: here(KIV) });
      }}
    >
      {t("Register User")}
    </UiButton>
  );
}
