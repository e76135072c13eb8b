import type { ThunkAction, UnknownAction } from "@reduxjs/toolkit";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import {
  POLICY_VIEW_INFO_ADD,
  POLICY_VIEW_INFO_UPDATE,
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
  setUserPolicies,
} from "../../../records/policies-state.ts";
import {
  type CardAuthInsurer,
  hasStoredPhotos,
  lengthRule,
  photoRule,
  sorted,
  takenPhotos,
} from "../../../records/policy.ts";
import type { InsurerOption, PolicyFieldName, PolicyFields } from "../../../records/policy-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getCardAuthInsurances, getUserPolicySubscriptions, listed } from "./requests.ts";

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
export function rulesOf(
  state: PoliciesState,
): Pick<CardAuthInsurer, "card_auth_digit_number" | "card_auth_image_upload"> {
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
export const isStillFor = (getState: () => PoliciesRoot, userid: Id | null) => getState().policies.userid === userid;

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
    if (!isLoaded) dispatch(setError({ text: t("Something Went Wrong") }));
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
