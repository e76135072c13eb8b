/*
 * Asks for confirmation before a policy is deleted and shows the current policy error. Both parts
 * take what they show from the policies state, so a change there opens, closes or fills them
 * without props.
 */
import { UiNotice } from "../../../kit/index.ts";
import { setShowDeletePolicyConfirm } from "../../../records/insurance-cards-state.ts";
import { ConfirmActionDialog } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { deletePolicy } from "./card-actions.ts";
import { useBoundPolicyAction, usePoliciesState, usePolicyDispatch } from "./hooks.ts";

export function DeletePolicyDialog() {
  const dispatch = usePolicyDispatch();
  const confirmDeletion = useBoundPolicyAction(deletePolicy);
  // The open flag lives in the store, so cancelling dispatches `false` instead of setting local
  // state.
  const isOpen = usePoliciesState((state) => state.showDeletePolicyConfirm.show);
  return (
    <ConfirmActionDialog
      open={isOpen}
      title={t("KIV Delete Policy Confirm Title")}
      description={t("KIV Delete Policy Confirm Description")}
      confirmButtonLabel={t("Confirm")}
      confirmAction={() => void confirmDeletion()}
      cancelButtonLabel={t("Cancel")}
      cancelAction={() => dispatch(setShowDeletePolicyConfirm(false))}
    />
  );
}

/**
 * Renders nothing without an error. An error that has no type is shown as `danger`.
 */
export function PolicyErrorNotice() {
  const error = usePoliciesState((state) => state.error);
  if (!error) return null;
  return (
    <div role="alert">
      <UiNotice type={error.type ?? "danger"}>{error.text}</UiNotice>
    </div>
  );
}
