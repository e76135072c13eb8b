import { useEffect } from "react";
import { UiButton, UiDialog, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  POLICY_VIEW_INFO_UPDATE,
  POLICY_VIEW_LIST,
  POLICY_VIEW_STREAM,
  type PoliciesState,
  setError,
  setShowDeletePolicyConfirm,
} from "../../../records/policies-state.ts";
import { lacksPhotos } from "../../../records/policy.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { useKeptForm } from "../keeping.ts";
import { fillField, isFromSummary, setPolicyViewType, setPrevPolicyView } from "./actions.ts";
import { CardPhotoStream } from "./card-camera.tsx";
import { addPolicy, updateUserPolicy } from "./changes.ts";
import { DeletePolicyConfirm, PolicyErrorNotice } from "./common.tsx";
import { fillFromCardDraft, saveCardDraft } from "./draft.ts";
import { PolicyFormFields } from "./form-fields.tsx";
import { usePolicies, usePolicyAction, usePolicyDispatch } from "./hooks.ts";

/** Of a stored card only the photos can still be given, so nothing else may hold them up. */
function isIncomplete({ addPolicyFields, policyView }: PoliciesState): boolean {
  const { photo } = addPolicyFields;
  const asked = policyView.type === POLICY_VIEW_INFO_UPDATE ? [photo] : Object.values(addPolicyFields);
  return asked.some(({ required, value }) => required && empty(value));
}

export function PolicyForm({ close }: { close: () => void }) {
  const KIV = useKiv();
  const dispatch = usePolicyDispatch();
  const view = usePolicies((state) => state.policyView.type);
  const isNew = usePolicies((state) => state.policyView.updateId === null);
  useEffect(() => {
    if (isNew) dispatch(fillFromCardDraft(KIV));
  }, [KIV, dispatch, isNew]);
  useKeptForm(() => dispatch(saveCardDraft(KIV)), isNew);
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
  const setView = usePolicyAction(setPolicyViewType);
  const add = usePolicyAction(addPolicy);
  const update = usePolicyAction(updateUserPolicy);
  const { type, updateId } = usePolicies((state) => state.policyView);
  const policy = usePolicies((state) => state.userPolicies.find((one) => one.policy_subscriptionid === updateId));
  const hasPolicies = usePolicies((state) => state.userPolicies.length > 0);
  const isBooking = usePolicies(isFromSummary);
  const isBlocked = usePolicies(isIncomplete);
  const isUpdating = type === POLICY_VIEW_INFO_UPDATE;
  const isExpired = isUpdating && !empty(policy?.is_expired);
  const takesPhotos = !isUpdating || (policy !== undefined && lacksPhotos(policy));
  const canUpdate = takesPhotos && !isExpired;

  const cancel = () => {
    dispatch(setError(null));
    if (hasPolicies) setView(POLICY_VIEW_LIST);
    else close();
  };
  return (
    <>
      {isUpdating && <DeletePolicyConfirm />}
      <UiText size="medium" color="text_light">
        {t("KIV Add Policy Description")}
      </UiText>
      <PolicyErrorNotice />
      <PolicyFormFields isExpired={isExpired} takesPhotos={takesPhotos} />
      <UiDialog.Footer>
        <UiButton type="light" onClick={cancel}>
          {t("Cancel")}
        </UiButton>
        {!isUpdating && (
          <UiButton disabled={isBlocked} onClick={() => void add()}>
            {t("KIV Button Add Policy")}
          </UiButton>
        )}
        {isUpdating && canUpdate && (
          <UiButton disabled={isBlocked} onClick={() => void update()}>
            {t("KIV Button Update Policy")}
          </UiButton>
        )}
        {isUpdating && !canUpdate && !isBooking && (
          <UiButton danger onClick={() => dispatch(setShowDeletePolicyConfirm(true, updateId))}>
            {t("KIV Button Delete Policy")}
          </UiButton>
        )}
      </UiDialog.Footer>
    </>
  );
}
