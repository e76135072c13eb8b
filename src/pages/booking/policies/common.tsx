/*
 * Provides the question before a card is deleted and the notice for errors, both driven by the
 * policies state and without props. Confirming runs deletePolicy, which finds the card's id in the
 * same part of the state that opens the question.
 */
import { UiNotice } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { setShowDeletePolicyConfirm } from "../../../records/policies-state.ts";
import { ConfirmActionDialog } from "../../../shell/components/index.ts";
import { deletePolicy } from "./changes.ts";
import { usePolicies, usePolicyAction, usePolicyDispatch } from "./hooks.ts";

export function DeletePolicyConfirm() {
  const dispatch = usePolicyDispatch();
  const remove = usePolicyAction(deletePolicy);
  const isOpen = usePolicies((state) => state.showDeletePolicyConfirm.show);
  return (
    <ConfirmActionDialog
      open={isOpen}
      title={t("KIV Delete Policy Confirm Title")}
      description={t("KIV Delete Policy Confirm Description")}
      confirmButtonLabel={t("Confirm")}
      confirmAction={() => void remove()}
      cancelButtonLabel={t("Cancel")}
      cancelAction={() => dispatch(setShowDeletePolicyConfirm(false))}
    />
  );
}

export function PolicyErrorNotice() {
  const error = usePolicies((state) => state.error);
  if (!error) return null;
  // An error without a type counts as "danger", as with the general text for a refusal that has no
  // message.
  return (
    <div role="alert">
      <UiNotice type={error.type ?? "danger"}>{error.text}</UiNotice>
    </div>
  );
}
