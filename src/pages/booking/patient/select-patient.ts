import { appConstants } from "../../../core/app-constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { replaceDocuments } from "../../../kit/clinic/documents-slice.ts";
import { setPolicyUserId } from "../../../records/insurance-cards-state.ts";
import { updateBookingDraftCriteria } from "../../../scheduling/booking-draft.ts";
import {
  type AvailabilitiesState,
  type BookingData,
  type BookingField,
  reloadForPatient,
  type StoreThunk,
  setBookingData,
  setBookingUserId,
  setCustomFields,
  setInsuranceCardNumber,
  setPrescriptionCode,
  setStoreQuery,
} from "../../../scheduling/store/index.ts";
import { getWebsiteRequestOfBooking } from "../../../staff/website-request.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { getRouteWithPatient } from "../../../utilities/query.ts";
import { prescriptionFieldNames } from "../additional/prescription-fields.tsx";
import { buildBookingData } from "../booking-data.ts";
import { revalidateCoupon } from "../coupon/coupon.ts";
import { getBookingRequest } from "../requests.ts";
import { getSearchedPrescription, isOtherPatientsPrescription } from "../rules.ts";

const mapValues = <Value>(record: Record<string, Value>, getNewValue: (value: Value, name: string) => Value) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, getNewValue(value, name)]));

/**
 * Resets the form when staff change the patient, so that notes about one patient do not reach the next one's record.
 */
const resetFormForNextPatient =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { bookingData, isMultiple, selectedAvailabilities } = getState();
    const { userid = null, prescribedPatientId } = bookingData;
    dispatch(
      setBookingData({ ...buildBookingData(KIV, userid, selectedAvailabilities, isMultiple), prescribedPatientId }),
    );
    dispatch(replaceDocuments([]));
  };

/** Whether the clinic's own fields, the notes or the prescription fields have values, or files were added. */
export function hasBookingFormValues({ bookingData, uploadDocument }: AvailabilitiesState): boolean {
  const { customFields = {}, summary = {} } = bookingData;
  const fields = [
    ...Object.values(customFields).flatMap((fieldsOfSlot) => Object.values(fieldsOfSlot)),
    ...Object.values(summary),
    ...prescriptionFieldNames.map((name) => bookingData[name]),
  ];
  return uploadDocument.documents.data.length > 0 || fields.some((field) => !realEmpty(field?.data));
}

/** Like `hasBookingFormValues`, but also true for a typed card number. A selected card can be selected again. */
export function hasFormValuesOrCardNumber(state: AvailabilitiesState): boolean {
  const number = state.bookingData.insurance_card_number?.data;
  return hasBookingFormValues(state) || (!realEmpty(number) && number !== state.policies.selected?.number);
}

/** Returns the fields that belong to one patient only: the insurance card and surveys. */
function getPersonalFields({ insurance_card_number: card, customFields = {} }: BookingData) {
  const surveys = Object.entries(customFields).flatMap(([id, fields]) =>
    Object.entries(fields)
      .filter(([, { type }]) => type === appConstants.CUSTOM_FIELD_SURVEY)
      .map(([name, { data }]) => ({
        key: `${id}/${name}`,
        data,
        fill: (surveyData: unknown) => setCustomFields({ id, name, data: surveyData ?? null }),
      })),
  );
  const createFillCardAction = (number: unknown) => setInsuranceCardNumber(number ?? "");
  return [...(card ? [{ key: "card", data: card.data, fill: createFillCardAction }] : []), ...surveys];
}

/**
 * Saves the insurance card and surveys of `previousUserid`, and restores those of the next patient. Family members
 * share all other values. If staff change the patient, the whole form is reset.
 */
export const switchPersonalFields =
  (KIV: Kiv, previousUserid: Id | null | undefined): StoreThunk =>
  (dispatch, getState) => {
    if (KIV.isAdminLoggedIn() && !empty(previousUserid)) return void dispatch(resetFormForNextPatient(KIV));
    const { bookingData } = getState();
    const fields = getPersonalFields(bookingData);
    const previousValues = Object.fromEntries(fields.map(({ key, data }) => [key, data]));
    const valuesByUserid = {
      ...bookingData.valuesOfOtherPatients,
      ...(!empty(previousUserid) && { [String(previousUserid)]: previousValues }),
    };
    // If no patient was chosen before, the typed card number stays.
    const savedValues =
      valuesByUserid[String(bookingData.userid)] ?? (empty(previousUserid) && { card: previousValues.card });
    for (const { key, fill } of fields) dispatch(fill(savedValues ? Reflect.get(savedValues, key) : undefined));
    const state = getState();
    dispatch(
      setBookingData({
        ...state.bookingData,
        valuesOfOtherPatients: valuesByUserid,
        hadValuesBefore: hasBookingFormValues(state),
      }),
    );
  };

const isFieldUnchanged = ({ data, prefilledValue, options }: BookingField): boolean =>
  options.surveyid === undefined && (data === prefilledValue || (realEmpty(data) && realEmpty(prefilledValue)));

/**
 * Copies the patient's values from the website request into the form, and removes those of another website request.
 * Values that the user has changed stay.
 */
export const fillWebsiteRequestValues =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const getRequestId = () => getWebsiteRequestOfBooking(KIV).booking_requestid;
    const id = getRequestId();
    const requestValues = id ? (await getBookingRequest(KIV, id).catch(() => undefined))?.return : {};
    const { bookingData } = getState();
    // Ignores the values if staff have chosen another request while they were loading.
    if (!bookingData.customFields || getRequestId() !== id) return;
    const fillField = (field: BookingField, name: string) =>
      isFieldUnchanged(field) && (requestValues || field.prefilledByRequest !== id)
        ? {
            ...field,
            data: requestValues?.[name] ?? null,
            prefilledValue: requestValues?.[name],
            prefilledByRequest: requestValues && id,
          }
        : field;
    const customFields = mapValues(bookingData.customFields, (fields) => mapValues(fields, fillField));
    const wasFilledBefore = Object.values(customFields).some((fields) =>
      Object.values(fields).some(({ prefilledByRequest }) => prefilledByRequest === id),
    );
    dispatch(
      setBookingData({ ...bookingData, customFields, isWebsiteRequestMissing: !requestValues && !wasFilledBefore }),
    );
  };

/** Fills in the prescription code of the search, or removes it if the prescription belongs to another patient. */
export const fillPrescriptionCode =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const state = getState();
    const { prescription_code: field } = state.bookingData;
    const { prescription_code: searchedCode } = getSearchedPrescription(KIV, state.selectedAvailabilities);
    if (!field || !searchedCode) return;
    if (!isOtherPatientsPrescription(KIV, state)) dispatch(setPrescriptionCode(field.data || searchedCode));
    else if (field.data === searchedCode) dispatch(setPrescriptionCode(""));
  };

/** Changes the patient of the booking. `restoreDraft` restores what staff have typed about that patient before. */
export const selectPatient =
  (KIV: Kiv, userid: Id | null, restoreDraft?: StoreThunk): StoreThunk =>
  (dispatch, getState) => {
    const { bookingData, querystring } = getState();
    const isOtherPatient = String(bookingData.userid ?? "") !== String(userid ?? "");
    dispatch(setBookingUserId(userid));
    dispatch(setPolicyUserId(userid));
    if (isOtherPatient) {
      dispatch(switchPersonalFields(KIV, bookingData.userid));
      if (restoreDraft) dispatch(restoreDraft);
      dispatch(fillPrescriptionCode(KIV));
      dispatch(revalidateCoupon(KIV));
    }
    updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid } });
    KIV.AvailabilitiesApp.searchObject?.set({ userid: userid ?? "" });
    dispatch(setStoreQuery({ ...querystring, userid: userid ?? "" }));
    dispatch(reloadForPatient(KIV, true));
    const route = KIV.getCurrentRoute();
    if (isOtherPatient && route)
      KIV.navigate(getRouteWithPatient(route, userid), { trigger: false, replace: true }, true);
  };
