import { type ComponentType, useEffect, useState } from "react";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  POLICY_VIEW_LIST,
  setDialogFullClasses,
  setPolicyView,
  setShowDialog,
} from "../../../records/policies-state.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import { setInsuranceCardNumber, useAvailabilities, useAvailabilitiesDispatch } from "../../../visit/store/index.ts";
import type { InsurancePolicyDialog } from "../policies/dialog.tsx";
import { FieldButton } from "../policies/field-button.tsx";

type PolicyDialog = ComponentType<Parameters<typeof InsurancePolicyDialog>[0]>;

/** The dialog with its camera is fetched by those who open it. */
function usePolicyDialog(isWanted: boolean): PolicyDialog | undefined {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const [dialog, setDialog] = useState<{ Dialog: PolicyDialog }>();
  const isMissing = isWanted && !dialog;
  useEffect(() => {
    if (!isMissing) return;
    KIV.retryLoad(() => import("../policies/dialog.tsx")).then(
      (code) => setDialog({ Dialog: code.InsurancePolicyDialog }),
      (failure) => {
        KIV.log(failure);
        dispatch(setShowDialog(false));
        KIV.execute("KIV:alert", { type: "danger", msg: t("Service Not Reachable") });
      },
    );
  }, [KIV, dispatch, isMissing]);
  return dialog?.Dialog;
}

/** Takes the number from one of the insurance cards that the clinic keeps for the patient. */
export function InsurancePolicyPicker({ error }: { error?: string }) {
  const dispatch = useAvailabilitiesDispatch();
  // After a detour through another page the number is still there, the card that it came from is not.
  const number = useAvailabilities((state) => state.bookingData.insurance_card_number?.data);
  const isOpen = useAvailabilities((state) => state.policies.showDialog);
  const slot = useAvailabilities((state) => state.policies.availabilitySelected);
  const hasPatient = useAvailabilities((state) => !empty(state.bookingData.userid));
  const [asksForPatient, setAsksForPatient] = useState(false);
  const Dialog = usePolicyDialog(isOpen);

  const open = () => {
    setAsksForPatient(!hasPatient);
    if (hasPatient) dispatch(setShowDialog(true));
  };
  const showListNextTime = () => {
    dispatch(setPolicyView(POLICY_VIEW_LIST, null, null));
    dispatch(setDialogFullClasses(true));
  };
  const digits = wholeNumber(slot.insurance_card_auth_digit_number);
  const placeholder = digits > 0 ? t("KIV Enter Policy Number", [digits]) : t("KIV Enter Policy Number No Max Chars");
  return (
    <div className="js-open-insurance-dialog">
      <FieldButton
        value={String(number ?? "")}
        placeholder={placeholder}
        prompt={isOpen && !Dialog ? <UiSpinner /> : t("Add")}
        error={asksForPatient && !hasPatient ? t("Kiv Policy Missing Userid") : error}
        onClick={open}
      />
      {Dialog && <Dialog onChange={(chosen) => dispatch(setInsuranceCardNumber(chosen))} onClose={showListNextTime} />}
    </div>
  );
}
