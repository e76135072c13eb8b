import type { ThunkAction, UnknownAction } from "@reduxjs/toolkit";
import type { Id } from "../../../core/envelope.ts";
import { toEuropeanDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import {
  DUPLICATE_ERROR,
  GENERIC_ERROR,
  POLICY_VIEW_INFO_ADD,
  POLICY_VIEW_INFO_UPDATE,
  POLICY_VIEW_LIST,
  POLICY_VIEW_STREAM,
  type PoliciesRoot,
  type PoliciesState,
  type PolicyView,
  returnToPolicyView,
  setCharsLimit,
  setData,
  setDialogFullClasses,
  setError,
  setFieldDisabled,
  setFieldError,
  setFieldOptions,
  setFieldRequired,
  setFieldValue,
  setInnerLoader,
  setPolicyView,
  setSelected,
  setShowDeletePolicyConfirm,
  setShowDialog,
  setUserPolicies,
} from "../../../records/policies-state.ts";
import {
  type CardAuthInsurer,
  hasStoredPhotos,
  lengthRule,
  type PolicySubscription,
  photoRule,
  sorted,
  takenPhotos,
} from "../../../records/policy.ts";
import type { InsurerOption, PolicyFieldName, PolicyFields } from "../../../records/policy-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  deletePolicySubscription,
  getCardAuthInsurances,
  getUserPolicySubscriptions,
  listed,
  postPolicySubscription,
  putPolicySubscriptionImages,
} from "./requests.ts";

/** Runs in any store that holds insurance cards. */
export type PolicyAction<Result = void> = ThunkAction<Result, PoliciesRoot, unknown, UnknownAction>;

/** Whether the dialog serves a booking, and not the care of the cards. */
export const isFromSummary = ({ availabilitySelected }: PoliciesState): boolean => !empty(availabilitySelected);

const isUpdating = ({ policyView }: PoliciesState) => policyView.type === POLICY_VIEW_INFO_UPDATE;
const optionOf = ({ insuranceid, insurance_title }: Pick<CardAuthInsurer, "insuranceid" | "insurance_title">) => ({
  value: insuranceid,
  label: insurance_title,
});

/** What the chosen insurer asks for; a booking knows only its own. */
function rulesOf(state: PoliciesState): Pick<CardAuthInsurer, "card_auth_digit_number" | "card_auth_image_upload"> {
  const { data, addPolicyFields, availabilitySelected: slot } = state;
  const { card_auth_digit_number, card_auth_image_upload } = data.find(
    ({ insuranceid }) => insuranceid === addPolicyFields.name.value?.value,
  ) ?? {
    card_auth_digit_number: slot.insurance_card_auth_digit_number,
    card_auth_image_upload: slot.insurance_card_auth_image_upload,
  };
  return { card_auth_digit_number, card_auth_image_upload };
}

export const fillField =
  <Name extends PolicyFieldName>(name: Name, value: PolicyFields[Name]["value"]): PolicyAction =>
  (dispatch) => {
    dispatch(setFieldValue(name, value));
    dispatch(setFieldError(name, false));
    dispatch(setError(null));
    if (name === "name") dispatch(applyInsuranceCardRules());
  };

const setNumberCharsLimit =
  (digits: unknown): PolicyAction =>
  (dispatch) => {
    dispatch(fillField("number", ""));
    dispatch(setFieldDisabled("number", false));
    dispatch(setCharsLimit("number", lengthRule(digits)));
  };

const setPhotoRules =
  ({ disabled, required }: { disabled: boolean; required: boolean }): PolicyAction =>
  (dispatch) => {
    dispatch(setFieldDisabled("photo", disabled));
    dispatch(setFieldRequired("photo", required));
  };

const applyInsuranceCardRules = (): PolicyAction => (dispatch, getState) => {
  const { policies } = getState();
  const insurer = policies.addPolicyFields.name.value;
  const isKnown = isFromSummary(policies) || policies.data.some(({ insuranceid }) => insuranceid === insurer?.value);
  if (!insurer || !isKnown) return;
  const { card_auth_digit_number, card_auth_image_upload } = rulesOf(policies);
  dispatch(setNumberCharsLimit(card_auth_digit_number));
  dispatch(setPhotoRules(photoRule(card_auth_image_upload, isUpdating(policies))));
};

/** A booking, or a link to the page, may leave the patient no choice of insurer. */
const setInsuranceOptions =
  (KIV: Kiv): PolicyAction =>
  (dispatch, getState) => {
    const { policies } = getState();
    const { insuranceid = "", insurance_title = "" } = policies.availabilitySelected;
    const options: InsurerOption[] = isFromSummary(policies)
      ? [optionOf({ insuranceid, insurance_title })]
      : policies.data.map(optionOf);
    const wanted = isFromSummary(policies) ? insuranceid : KIV.querystring.insuranceid;
    const only = empty(wanted) ? undefined : options.find(({ value }) => value === wanted);
    if (only) {
      dispatch(fillField("name", only));
      dispatch(setFieldDisabled("name", true));
    }
    dispatch(setFieldOptions("name", { options: only ? [only] : options }));
  };

const fetchCardAuthInsurances =
  (KIV: Kiv): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    if (!isFromSummary(getState().policies)) {
      const answer = await getCardAuthInsurances(KIV).catch(() => undefined);
      const insurers = answer?.result === "OK" ? listed(answer) : [];
      if (insurers.length > 0) {
        dispatch(setData(insurers));
        dispatch(setInsuranceOptions(KIV));
      }
    } else dispatch(setInsuranceOptions(KIV));
    dispatch(setInnerLoader(false));
  };

/** An answer may come when the page is about another person already, who must not get this one's cards. */
const isStillFor = (getState: () => PoliciesRoot, userid: Id | null) => getState().policies.userid === userid;

export const fetchUserPolicySubscription =
  (KIV: Kiv, userid: Id | null): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    dispatch(setInnerLoader(true));
    const answer = await getUserPolicySubscriptions(KIV, userid).catch(() => undefined);
    if (!isStillFor(getState, userid)) return;
    if (!answer) {
      dispatch(setInnerLoader(false));
      return;
    }
    const isLoaded = answer.result === "OK";
    if (isLoaded) {
      const policies = listed(answer);
      dispatch(setUserPolicies(sorted(policies)));
      if (policies.length === 0) dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_ADD));
    }
    await dispatch(fetchCardAuthInsurances(KIV));
    // An empty list alone would say that no card is stored.
    if (!isLoaded) dispatch(setError(GENERIC_ERROR));
  };

/** An empty form, but for an insurer that is given. */
const resetPolicyFields = (): PolicyAction => (dispatch, getState) => {
  const { name } = getState().policies.addPolicyFields;
  const given = name.disabled ? name.options.options?.[0] : undefined;
  dispatch(setFieldDisabled("number", true));
  dispatch(setPhotoRules({ disabled: true, required: false }));
  dispatch(fillField("photo", []));
  dispatch(setFieldOptions("photo", { fetchRequired: false }));
  for (const text of ["holder", "number", "expiration"] as const) dispatch(fillField(text, ""));
  dispatch(fillField("name", given ?? null));
};

const fillPolicyToUpdate =
  (id: Id): PolicyAction =>
  (dispatch, getState) => {
    const policy = getState().policies.userPolicies.find((one) => one.policy_subscriptionid === id);
    if (!policy) return;
    const photos = takenPhotos(policy);
    dispatch(setFieldOptions("photo", { fetchRequired: hasStoredPhotos(policy) && photos.length === 0 }));
    dispatch(setNumberCharsLimit(policy.card_auth_digit_number));
    dispatch(setPhotoRules(photoRule(policy.card_auth_image_upload, true)));
    // The insurer first: it empties the number.
    dispatch(fillField("name", optionOf(policy)));
    dispatch(fillField("photo", photos));
    dispatch(fillField("holder", policy.holder));
    dispatch(fillField("number", policy.number));
    dispatch(fillField("expiration", policy.expiration ?? ""));
  };

export const setPolicyViewType =
  (KIV: Kiv, view: PolicyView, id: Id | null = null, prevView: PolicyView | null = null): PolicyAction =>
  (dispatch) => {
    dispatch(setPolicyView(view, id, prevView));
    if (view === POLICY_VIEW_INFO_UPDATE && id !== null) dispatch(fillPolicyToUpdate(id));
    if (view === POLICY_VIEW_INFO_ADD) dispatch(resetPolicyFields());
    dispatch(setDialogFullClasses(view !== POLICY_VIEW_STREAM || !KIV.config.isMobile()));
  };

/** Back from the camera, to the form as it was. */
export const setPrevPolicyView = (): PolicyAction => (dispatch) => {
  dispatch(setDialogFullClasses(true));
  dispatch(returnToPolicyView());
};

/** A card that is complete now serves the booking which it was completed for. */
const finish =
  (KIV: Kiv, policy: PolicySubscription): PolicyAction =>
  (dispatch, getState) => {
    const { policies } = getState();
    if (isFromSummary(policies)) {
      if (policies.availabilitySelected.insuranceid === policy.insuranceid) dispatch(setSelected(policy));
      dispatch(setShowDialog(false));
    } else dispatch(setInnerLoader(false));
    dispatch(setPolicyViewType(KIV, POLICY_VIEW_LIST));
  };

const refuse =
  (error: typeof DUPLICATE_ERROR | typeof GENERIC_ERROR): PolicyAction =>
  (dispatch) => {
    dispatch(setError(error));
    dispatch(setInnerLoader(false));
  };

export const addPolicy =
  (KIV: Kiv): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { policies } = getState();
    const { addPolicyFields: fields, userid } = policies;
    const { charsLimit, value: number } = fields.number;
    const insurer = fields.name.value;
    if (!insurer) return;
    if (charsLimit && number.length !== charsLimit) {
      dispatch(setFieldError("number", true));
      return;
    }
    const [front, rear] = fields.photo.disabled ? [null, null] : fields.photo.value;
    const record = {
      userid,
      insuranceid: insurer.value,
      insurance_title: insurer.label,
      holder: fields.holder.value,
      number,
      expiration: toEuropeanDate(KIV, fields.expiration.value),
      front_img_content: front,
      rear_img_content: rear,
    };
    dispatch(setInnerLoader(true));
    const answer = await postPolicySubscription(KIV, record).catch(() => undefined);
    if (!isStillFor(getState, userid)) return;
    if (!answer) {
      dispatch(setInnerLoader(false));
      return;
    }
    if (answer.result !== "OK" || answer.return === undefined) {
      const isDuplicate = answer.exception === "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE";
      dispatch(refuse(isDuplicate ? DUPLICATE_ERROR : GENERIC_ERROR));
      return;
    }
    const added: PolicySubscription = {
      ...record,
      ...rulesOf(policies),
      expiration: fields.expiration.value,
      policy_subscriptionid: answer.return,
    };
    dispatch(setUserPolicies(sorted([...getState().policies.userPolicies, added])));
    dispatch(finish(KIV, added));
  };

/** Adds its photos to a stored card. */
export const updateUserPolicy =
  (KIV: Kiv): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { policyView, addPolicyFields, userid, userPolicies } = getState().policies;
    const policy = userPolicies.find((one) => one.policy_subscriptionid === policyView.updateId);
    if (!policy) return;
    const [front_img_content, rear_img_content] = addPolicyFields.photo.value;
    const images = { front_img_content, rear_img_content };
    dispatch(setInnerLoader(true));
    const answer = await putPolicySubscriptionImages(KIV, images, policy.policy_subscriptionid).catch(() => undefined);
    if (!isStillFor(getState, userid)) return;
    if (answer?.result !== "OK") {
      dispatch(answer ? refuse(GENERIC_ERROR) : setInnerLoader(false));
      return;
    }
    const updated = { ...policy, ...images };
    const others = getState().policies.userPolicies.filter((one) => one !== policy);
    dispatch(setUserPolicies(sorted([...others, updated])));
    dispatch(finish(KIV, updated));
  };

export const deletePolicy =
  (KIV: Kiv): PolicyAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { showDeletePolicyConfirm, userid } = getState().policies;
    const id = showDeletePolicyConfirm.toDeleteId;
    if (id === null) return;
    dispatch(setInnerLoader(true));
    const answer = await deletePolicySubscription(KIV, id).catch(() => undefined);
    if (!isStillFor(getState, userid)) return;
    if (answer?.result === "OK") {
      const { selected, userPolicies } = getState().policies;
      const left = userPolicies.filter((one) => one.policy_subscriptionid !== id);
      if (selected?.policy_subscriptionid === id) dispatch(setSelected(null));
      dispatch(setUserPolicies(left));
      dispatch(setPolicyViewType(KIV, left.length ? POLICY_VIEW_LIST : POLICY_VIEW_INFO_ADD));
    } else if (answer) dispatch(setError(GENERIC_ERROR));
    dispatch(setInnerLoader(false));
    if (answer) dispatch(setShowDeletePolicyConfirm(false));
  };
