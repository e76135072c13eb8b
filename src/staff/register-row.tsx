import { UiActionRow, useKiv } from "../kit/index.ts";
import { t } from "../phrases/translator.ts";
import { startNewPatient } from "./new-patient.ts";
import { canOperatorCreatePatient } from "./rights.ts";

/** For a caller whom the search does not find. `onRegister` leads to the page on which a patient is registered. */
export function RegisterRow({ onRegister }: { onRegister: () => void }) {
  const KIV = useKiv();
  if (!canOperatorCreatePatient(KIV)) return null;
  const register = () => {
    startNewPatient(KIV);
    onRegister();
  };
  return (
    <UiActionRow icon="UserPlusSolid" onClick={register} e2eid="summary-register-user">
      {t("Register User")}
    </UiActionRow>
  );
}
