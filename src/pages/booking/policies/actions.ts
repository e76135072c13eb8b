/*
 * Loads a patient's insurance cards and drives the form for adding or completing one, as Redux
 * thunks on the shared policies state. fetchUserPolicySubscription gets the stored cards first and
 * the insurers second, while setPolicyViewType switches views and resets or prefills the form.
 * Form values go through fillField, where a new insurer triggers the rules for the card number and
 * photos. The insurer must therefore be filled before the number.
 */
import type { ThunkAction, UnknownAction } from "@reduxjs/toolkit";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import {
  type CardAuthInsurer,
  getPhotoFieldState,
  getRequiredCardNumberLength,
  getTakenPhotos,
  hasStoredPhotos,
  sortCardsByInsurer,
} from "../../../records/insurance-card.ts";
import type {
  InsuranceCardFieldName,
  InsuranceCardFormState,
  InsurerOption,
} from "../../../records/insurance-card-fields.ts";
import {
  type InsuranceCardsState,
  type InsuranceCardView,
  POLICY_VIEW_INFO_ADD,
  POLICY_VIEW_INFO_UPDATE,
  POLICY_VIEW_STREAM,
  returnToPreviousInsuranceCardView,
  type StateWithInsuranceCards,
  setDialogFrameVisible,
  setError,
  setExactFieldLength,
  setFieldDisabled,
  setFieldError,
  setFieldOptions,
  setFieldRequired,
  setFieldValue,
  setInnerLoader,
  setInsuranceCardView,
  setInsurers,
  setUserInsuranceCards,
} from "../../../records/insurance-cards-state.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getCardAuthInsurances, getListItems, getUserPolicySubscriptions } from "./requests.ts";

/** A Redux thunk for any store that contains insurance cards. */
export type PolicyThunk<Result = void> = ThunkAction<Result, StateWithInsuranceCards, unknown, UnknownAction>;

/**
 * Whether the dialog with the insurance cards was opened from a booking, and not from the page that manages the cards.
 */
export const isFromSummary = ({ availabilitySelected }: InsuranceCardsState): boolean => !empty(availabilitySelected);

const isUpdating = ({ policyView }: InsuranceCardsState) => policyView.type === POLICY_VIEW_INFO_UPDATE;
const createInsurerOption = ({
  insuranceid,
  insurance_title,
}: Pick<CardAuthInsurer, "insuranceid" | "insurance_title">) => ({
  value: insuranceid,
  label: insurance_title,
});

/** Returns the rules for the card of the chosen insurer. In a booking they come from the slot. */
export function getCardRules(
  state: InsuranceCardsState,
): Pick<CardAuthInsurer, "card_auth_digit_number" | "card_auth_image_upload"> {
  // Example: insurer "12" is chosen. If data has an entry with insuranceid "12", its two rules are
  // returned. Otherwise they come from the slot, as in a booking, where fetchCardAuthInsurances
  // requests no insurers.
  const { data, addPolicyFields, availabilitySelected: slot } = state;
  const { card_auth_digit_number, card_auth_image_upload } = data.find(
    ({ insuranceid }) => insuranceid === addPolicyFields.name.value?.value,
  ) ?? {
    card_auth_digit_number: slot.insurance_card_auth_digit_number,
    card_auth_image_upload: slot.insurance_card_auth_image_upload,
  };
  return { card_auth_digit_number, card_auth_image_upload };
}

/**
 * Sets a field and clears both its own error and the dialog's error. Filling "name" with a known
 * insurer also empties the card number, so a caller that sets both must fill "name" first.
 */
export const fillField =
  <Name extends InsuranceCardFieldName>(name: Name, value: InsuranceCardFormState[Name]["value"]): PolicyThunk =>
  (dispatch) => {
    dispatch(setFieldValue(name, value));
    dispatch(setFieldError(name, false));
    dispatch(setError(null));
    if (name === "name") dispatch(applyInsuranceCardRules());
  };

const setNumberCharsLimit =
  (digitCount: unknown): PolicyThunk =>
  (dispatch) => {
    dispatch(fillField("number", ""));
    dispatch(setFieldDisabled("number", false));
    dispatch(setExactFieldLength("number", getRequiredCardNumberLength(digitCount)));
  };

const setPhotoRules =
  ({ disabled, required }: { disabled: boolean; required: boolean }): PolicyThunk =>
  (dispatch) => {
    dispatch(setFieldDisabled("photo", disabled));
    dispatch(setFieldRequired("photo", required));
  };

const applyInsuranceCardRules = (): PolicyThunk => (dispatch, getState) => {
  const { policies } = getState();
  const insurer = policies.addPolicyFields.name.value;
  // In a booking no lookup is needed, because getCardRules can fall back to the slot. Elsewhere an
  // insurer that is missing from data has no rules, so the number and photo fields stay as they
  // were.
  const isInsurerKnown =
    isFromSummary(policies) || policies.data.some(({ insuranceid }) => insuranceid === insurer?.value);
  if (!insurer || !isInsurerKnown) return;
  const { card_auth_digit_number, card_auth_image_upload } = getCardRules(policies);
  dispatch(setNumberCharsLimit(card_auth_digit_number));
  dispatch(setPhotoRules(getPhotoFieldState(card_auth_image_upload, isUpdating(policies))));
};

/** Offers only one insurer if a booking or a link requires that one. */
const setInsuranceOptions =
  (KIV: Kiv): PolicyThunk =>
  (dispatch, getState) => {
    const { policies } = getState();
    const { insuranceid = "", insurance_title = "" } = policies.availabilitySelected;
    const options: InsurerOption[] = isFromSummary(policies)
      ? [createInsurerOption({ insuranceid, insurance_title })]
      : policies.data.map(createInsurerOption);
    // Example outside a booking: the link asks for "7" and the insurers are "3" and "7". Only "7"
    // is offered, filled in and locked. If no insurer matched, the full list would stay open for
    // choice.
    const requiredInsuranceid = isFromSummary(policies) ? insuranceid : KIV.querystring.insuranceid;
    const onlyOption = empty(requiredInsuranceid)
      ? undefined
      : options.find(({ value }) => value === requiredInsuranceid);
    if (onlyOption) {
      dispatch(fillField("name", onlyOption));
      dispatch(setFieldDisabled("name", true));
    }
    dispatch(setFieldOptions("name", { options: onlyOption ? [onlyOption] : options }));
  };

/**
 * Outside a booking, a failed request or an empty list leaves the insurers and options untouched.
 * Either way this thunk ends by hiding the loader that fetchUserPolicySubscription has shown.
 */
const fetchCardAuthInsurances =
  (KIV: Kiv): PolicyThunk<Promise<void>> =>
  async (dispatch, getState) => {
    if (!isFromSummary(getState().policies)) {
      const response = await getCardAuthInsurances(KIV).catch(() => undefined);
      const insurers = response?.result === "OK" ? getListItems(response) : [];
      if (insurers.length > 0) {
        // Must come before the options are built, because setInsuranceOptions reads the insurers
        // from data.
        dispatch(setInsurers(insurers));
        dispatch(setInsuranceOptions(KIV));
      }
    } else dispatch(setInsuranceOptions(KIV));
    dispatch(setInnerLoader(false));
  };

/**
 * Whether a response still belongs to the page's current patient. Otherwise the page would show the cards of the
 * previous patient.
 */
export const isCurrentPatient = (getState: () => StateWithInsuranceCards, userid: Id | null) =>
  getState().policies.userid === userid;

export const fetchUserPolicySubscription =
  (KIV: Kiv, userid: Id | null): PolicyThunk<Promise<void>> =>
  async (dispatch, getState) => {
    dispatch(setInnerLoader(true));
    const response = await getUserPolicySubscriptions(KIV, userid).catch(() => undefined);
    // The patient may have changed during the request. A late response then changes nothing, not
    // even the loader, which may now belong to the other patient's request.
    if (!isCurrentPatient(getState, userid)) return;
    if (!response) {
      dispatch(setInnerLoader(false));
      return;
    }
    const isLoaded = response.result === "OK";
    if (isLoaded) {
      const policies = getListItems(response);
      dispatch(setUserInsuranceCards(sortCardsByInsurer(policies)));
      // Opening the add form resets it. This happens before the insurers are loaded, so a required
      // insurer is filled in afterwards.
      if (policies.length === 0) dispatch(setPolicyViewType(KIV, POLICY_VIEW_INFO_ADD));
    }
    // Must finish before the error below is set, because filling in a required insurer goes
    // through fillField, which clears the dialog's error.
    await dispatch(fetchCardAuthInsurances(KIV));
    // Shows an error, because an empty list alone would mean that there are no cards.
    if (!isLoaded) dispatch(setError({ text: t("Something Went Wrong") }));
  };

/** Clears the form, but keeps an insurer that cannot be changed. */
const resetPolicyFields = (): PolicyThunk => (dispatch, getState) => {
  const { name } = getState().policies.addPolicyFields;
  const givenInsurer = name.disabled ? name.options.options?.[0] : undefined;
  dispatch(setFieldDisabled("number", true));
  dispatch(setPhotoRules({ disabled: true, required: false }));
  dispatch(fillField("photo", []));
  dispatch(setFieldOptions("photo", { fetchRequired: false }));
  for (const text of ["holder", "number", "expiration"] as const) dispatch(fillField(text, ""));
  // Comes last, because a given insurer applies its rules and can unlock the number and photos
  // again. With null the rules return early, and both fields stay locked.
  dispatch(fillField("name", givenInsurer ?? null));
};

const fillPolicyToUpdate =
  (id: Id): PolicyThunk =>
  (dispatch, getState) => {
    const policy = getState().policies.userPolicies.find((userPolicy) => userPolicy.policy_subscriptionid === id);
    if (!policy) return;
    const photos = getTakenPhotos(policy);
    dispatch(setFieldOptions("photo", { fetchRequired: hasStoredPhotos(policy) && photos.length === 0 }));
    // These rules come from the card itself and remain in force if its insurer is not in data.
    // Otherwise filling the insurer below replaces them with those from getCardRules.
    dispatch(setNumberCharsLimit(policy.card_auth_digit_number));
    dispatch(setPhotoRules(getPhotoFieldState(policy.card_auth_image_upload, true)));
    // Sets the insurer first, because a new insurer clears the card number.
    dispatch(fillField("name", createInsurerOption(policy)));
    dispatch(fillField("photo", photos));
    dispatch(fillField("holder", policy.holder));
    dispatch(fillField("number", policy.number));
    dispatch(fillField("expiration", policy.expiration ?? ""));
  };

export const setPolicyViewType =
  (KIV: Kiv, view: InsuranceCardView, id: Id | null = null, prevView: InsuranceCardView | null = null): PolicyThunk =>
  (dispatch) => {
    // Stored before the form is filled, because applyInsuranceCardRules reads policyView to tell
    // an update from a new card.
    dispatch(setInsuranceCardView(view, id, prevView));
    if (view === POLICY_VIEW_INFO_UPDATE && id !== null) dispatch(fillPolicyToUpdate(id));
    if (view === POLICY_VIEW_INFO_ADD) dispatch(resetPolicyFields());
    // Only the camera on a mobile device hides the frame. Every other change of view shows it
    // again.
    dispatch(setDialogFrameVisible(view !== POLICY_VIEW_STREAM || !KIV.config.isMobile()));
  };

/** Returns from the camera to the form with its values. */
export const setPrevPolicyView = (): PolicyThunk => (dispatch) => {
  dispatch(setDialogFrameVisible(true));
  dispatch(returnToPreviousInsuranceCardView());
};
