/*
 * Renders a card number field whose button opens a policy dialog that is imported on demand. The
 * dialog's visibility and the number live in the shared store, so a click dispatches, and the
 * render that follows starts the import. Until the import resolves, the button shows a spinner.
 * Afterwards the dialog component stays mounted, and its callbacks write the chosen number to the
 * store or reset the dialog's view.
 */
import { type ComponentType, useEffect, useState } from "react";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import {
  POLICY_VIEW_LIST,
  setDialogFrameVisible,
  setInsuranceCardView,
  setShowDialog,
} from "../../../records/insurance-cards-state.ts";
import {
  setInsuranceCardNumber,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import type { InsurancePolicyDialog } from "../policies/dialog.tsx";
import { FieldButton } from "../policies/field-button.tsx";

type PolicyDialogComponent = ComponentType<Parameters<typeof InsurancePolicyDialog>[0]>;

/** Loads the code of the dialog and its camera when the user opens it. */
function useLazyPolicyDialog(isNeeded: boolean): PolicyDialogComponent | undefined {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  // The component is wrapped in an object because a React state setter calls a bare function as an
  // updater, which would run the component instead of storing it.
  const [loadedDialog, setLoadedDialog] = useState<{ Dialog: PolicyDialogComponent }>();
  // A stored component makes this false, so reopening does not import again. A failed import
  // closes the dialog, so the next opening makes it true once more and retries.
  const shouldLoad = isNeeded && !loadedDialog;
  useEffect(() => {
    if (!shouldLoad) return;
    KIV.retryLoad(() => import("../policies/dialog.tsx")).then(
      (module) => setLoadedDialog({ Dialog: module.InsurancePolicyDialog }),
      (error) => {
        KIV.log(error);
        dispatch(setShowDialog(false));
        KIV.execute("KIV:alert", { type: "danger", msg: t("Service Not Reachable") });
      },
    );
  }, [KIV, dispatch, shouldLoad]);
  return loadedDialog?.Dialog;
}

/** Lets the user choose the card number from the patient's saved insurance cards. */
export function InsurancePolicyPicker({ error }: { error?: string }) {
  const dispatch = useAvailabilitiesDispatch();
  // Reads the number from the form, because the selected card is lost when the user visits another page.
  const number = useAvailabilities((state) => state.bookingData.insurance_card_number?.data);
  const isOpen = useAvailabilities((state) => state.policies.showDialog);
  const slot = useAvailabilities((state) => state.policies.availabilitySelected);
  const hasPatient = useAvailabilities((state) => !empty(state.bookingData.userid));
  const [isPatientMissing, setIsPatientMissing] = useState(false);
  const Dialog = useLazyPolicyDialog(isOpen);

  const openDialog = () => {
    // Without a patient, the click sets the error flag instead of opening the dialog. The flag
    // stays set until the next click, so the render also checks hasPatient to hide the error once
    // a patient is chosen.
    setIsPatientMissing(!hasPatient);
    if (hasPatient) dispatch(setShowDialog(true));
  };
  const resetDialog = () => {
    dispatch(setInsuranceCardView(POLICY_VIEW_LIST, null, null));
    dispatch(setDialogFrameVisible(true));
  };
  // With a count of 16, the placeholder receives 16 as its parameter. With 0 or less there is no
  // length to announce, so the other text is used.
  const digitCount = toInteger(slot.insurance_card_auth_digit_number);
  const placeholder =
    digitCount > 0 ? t("KIV Enter Policy Number", [digitCount]) : t("KIV Enter Policy Number No Max Chars");
  return (
    <div className="js-open-insurance-dialog">
      <FieldButton
        value={String(number ?? "")}
        placeholder={placeholder}
        actionLabel={isOpen && !Dialog ? <UiSpinner /> : t("Add")}
        error={isPatientMissing && !hasPatient ? t("Kiv Policy Missing Userid") : error}
        onClick={openDialog}
      />
      {Dialog && (
        <Dialog onChange={(cardNumber) => dispatch(setInsuranceCardNumber(cardNumber))} onClose={resetDialog} />
      )}
    </div>
  );
}
