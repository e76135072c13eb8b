/*
 * Shows one insurance card, either as the camera while the view is POLICY_VIEW_STREAM or as fields
 * with footer buttons. PolicyForm stays mounted across that switch, so its draft handling keeps
 * running while PolicyDetailsForm comes and goes. The field values live in the store, not in the
 * components, so photos written by the camera are there when the fields return. Both components
 * read through usePoliciesState and change state by dispatching.
 */
import { useEffect } from "react";
import { UiButton, UiDialog, UiText, useKiv } from "../../../kit/index.ts";
import { canAddPhotos } from "../../../records/insurance-card.ts";
import {
  type InsuranceCardsState,
  POLICY_VIEW_INFO_UPDATE,
  POLICY_VIEW_LIST,
  POLICY_VIEW_STREAM,
  setError,
  setShowDeletePolicyConfirm,
} from "../../../records/insurance-cards-state.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { useSaveFormOnReloadOrSignOut } from "../use-save-form-on-reload-or-sign-out.ts";
import { fillField, isFromSummary, setPolicyViewType, setPrevPolicyView } from "./actions.ts";
import { addPolicy, updateUserPolicy } from "./card-actions.ts";
import { CardPhotoStream } from "./card-camera.tsx";
import { fillFromCardDraft, saveCardDraft } from "./card-draft.ts";
import { PolicyFormFields } from "./form-fields.tsx";
import { useBoundPolicyAction, usePoliciesState, usePolicyDispatch } from "./hooks.ts";
import { DeletePolicyDialog, PolicyErrorNotice } from "./shared-elements.tsx";

/** Whether a required field is empty. For a saved card only the photos can be changed, so only they count. */
function isIncomplete({ addPolicyFields, policyView }: InsuranceCardsState): boolean {
  const { photo } = addPolicyFields;
  const editableFields = policyView.type === POLICY_VIEW_INFO_UPDATE ? [photo] : Object.values(addPolicyFields);
  // Both conditions must hold, so an empty photo field blocks the button only if photos are
  // required.
  return editableFields.some(({ required, value }) => required && empty(value));
}

export function PolicyForm({ close }: { close: () => void }) {
  const KIV = useKiv();
  const dispatch = usePolicyDispatch();
  const view = usePoliciesState((state) => state.policyView.type);
  // The id tells a new card from a saved one even in the camera view, which can be opened from
  // either form and whose type alone does not say which.
  const isNew = usePoliciesState((state) => state.policyView.updateId === null);
  useEffect(() => {
    if (isNew) dispatch(fillFromCardDraft(KIV));
  }, [KIV, dispatch, isNew]);
  // This hook must stay above the early return, because React needs the same hooks in the same
  // order on each render, also when the view switches to the camera.
  useSaveFormOnReloadOrSignOut(() => dispatch(saveCardDraft(KIV)), isNew);
  if (view !== POLICY_VIEW_STREAM) return <PolicyDetailsForm close={close} />;
  const preview = {
    previewPhotoLabel: t("KIV Preview Photo Label"),
    previewPhotoSubLabel: t("KIV Preview Photo Sub Label"),
  };
  return (
    <CardPhotoStream
      photosNumber={2}
      photoLabels={[
        { takePhotoLabel: t("KIV Take Photo Label"), takePhotoSubLabel: t("KIV Take Photo Sub Label"), ...preview },
        { takePhotoLabel: t("KIV Take Photo Label 2"), takePhotoSubLabel: t("KIV Take Photo Sub Label 2"), ...preview },
      ]}
      storeOutside={(photos) => dispatch(fillField("photo", photos))}
      closeStream={() => dispatch(setPrevPolicyView())}
    />
  );
}

function PolicyDetailsForm({ close }: { close: () => void }) {
  const dispatch = usePolicyDispatch();
  const setView = useBoundPolicyAction(setPolicyViewType);
  const add = useBoundPolicyAction(addPolicy);
  const update = useBoundPolicyAction(updateUserPolicy);
  const { type, updateId } = usePoliciesState((state) => state.policyView);
  // For a new card updateId is null, so no saved card matches and policy is undefined.
  const policy = usePoliciesState((state) =>
    state.userPolicies.find((userPolicy) => userPolicy.policy_subscriptionid === updateId),
  );
  const hasPolicies = usePoliciesState((state) => state.userPolicies.length > 0);
  const isForBooking = usePoliciesState(isFromSummary);
  const isDisabled = usePoliciesState(isIncomplete);
  const isUpdating = type === POLICY_VIEW_INFO_UPDATE;
  const isExpired = isUpdating && !empty(policy?.is_expired);
  // A new card can take photos here whatever its insurer. For a saved card this depends on
  // canAddPhotos, and an id without a matching card gives false.
  const canTakePhotos = !isUpdating || (policy !== undefined && canAddPhotos(policy));
  const canUpdate = canTakePhotos && !isExpired;

  // The error is cleared first because it is kept in the store and the list shows the same notice.
  // Without saved cards there is no list to return to, so the dialog closes.
  const cancel = () => {
    dispatch(setError(null));
    if (hasPolicies) setView(POLICY_VIEW_LIST);
    else close();
  };
  // A new card gets the add button. A saved card gets the update button if it can take photos and
  // has not expired, otherwise the delete button, but not during a booking: there, an expired card
  // leaves only Cancel.
  return (
    <>
      {isUpdating && <DeletePolicyDialog />}
      {!isUpdating && (
        <UiText size="medium" color="text_light">
          {t("KIV Add Policy Description")}
        </UiText>
      )}
      <PolicyErrorNotice />
      <PolicyFormFields isExpired={isExpired} canTakePhotos={canTakePhotos} />
      <UiDialog.Footer>
        <UiButton type="light" onClick={cancel}>
          {t("Cancel")}
        </UiButton>
        {!isUpdating && (
          <UiButton disabled={isDisabled} onClick={() => void add()}>
            {t("KIV Button Add Policy")}
          </UiButton>
        )}
        {isUpdating && canUpdate && (
          <UiButton disabled={isDisabled} onClick={() => void update()}>
            {t("KIV Button Update Policy")}
          </UiButton>
        )}
        {isUpdating && !canUpdate && !isForBooking && (
          <UiButton danger onClick={() => dispatch(setShowDeletePolicyConfirm(true, updateId))}>
            {t("KIV Button Delete Policy")}
          </UiButton>
        )}
      </UiDialog.Footer>
    </>
  );
}
