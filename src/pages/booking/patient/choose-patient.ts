import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import { restoreDocuments } from "../../../kit/clinic/upload-document.ts";
import { setPolicyUserId } from "../../../records/policies-state.ts";
import { answeredRequest } from "../../../staff/linked-request.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { routeForUser } from "../../../utilities/query.ts";
import {
  type AvailabilitiesState,
  type BookingData,
  type BookingField,
  reloadForPatient,
  type StoreAction,
  setBookingData,
  setBookingUserId,
  setCustomFields,
  setInsuranceCardNumber,
  setPrescriptionCode,
  setStoreQuery,
} from "../../../visit/store/index.ts";
import { noteAnswer } from "../../../visit/visit.ts";
import { prescriptionFieldNames } from "../additional/prescription-fields.tsx";
import { buildBookingData } from "../booking-data.ts";
import { checkCouponAgain } from "../coupon/coupon.ts";
import { getBookingRequest } from "../requests.ts";
import { isPrescriptionOfOther, searchedPrescription } from "../rules.ts";

const changeEach = <Value>(record: Record<string, Value>, change: (value: Value, name: string) => Value) =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value, name)]));

/** What staff have noted down about one patient must not reach the record of the next one. */
const forgetAnswersOfPatient =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { bookingData, isMultiple, selectedAvailabilities } = getState();
    const { userid = null, prescribedid } = bookingData;
    dispatch(setBookingData({ ...buildBookingData(KIV, userid, selectedAvailabilities, isMultiple), prescribedid }));
    dispatch(restoreDocuments([]));
  };

/** Whether anything was said about the person who is booked for. */
export function hasAnswers({ bookingData, uploadDocument }: AvailabilitiesState): boolean {
  const { customFields = {}, summary = {} } = bookingData;
  const fields = [
    ...Object.values(customFields).flatMap((ofSlot) => Object.values(ofSlot)),
    ...Object.values(summary),
    ...prescriptionFieldNames.map((name) => bookingData[name]),
  ];
  return uploadDocument.documents.data.length > 0 || fields.some((field) => !realEmpty(field?.data));
}

/** What belongs to one person alone: the card, and questionnaires answered as that person. */
function personalFields({ insurance_card_number: card, customFields = {} }: BookingData) {
  const surveys = Object.entries(customFields).flatMap(([id, fields]) =>
    Object.entries(fields)
      .filter(([, { type }]) => type === secondaryConstants.CUSTOM_FIELD_SURVEY)
      .map(([name, { data }]) => ({
        key: `${id}/${name}`,
        data,
        fill: (answer: unknown) => setCustomFields({ id, name, data: answer ?? null }),
      })),
  );
  const fillCard = (number: unknown) => setInsuranceCardNumber(number ?? "");
  return [...(card ? [{ key: "card", data: card.data, fill: fillCard }] : []), ...surveys];
}

/**
 * Puts aside what belongs to `before`, who was booked for until now, and brings back what is there of the next person.
 * Only within a family does the rest stay.
 */
export const changePerson =
  (KIV: Kiv, before: Id | null | undefined): StoreAction =>
  (dispatch, getState) => {
    if (KIV.isAdminLoggedIn() && !empty(before)) return void dispatch(forgetAnswersOfPatient(KIV));
    const { bookingData } = getState();
    const fields = personalFields(bookingData);
    const own = Object.fromEntries(fields.map(({ key, data }) => [key, data]));
    const ofOthers = { ...bookingData.ofOthers, ...(!empty(before) && { [String(before)]: own }) };
    // The number of the card may be typed before it is said whose it is.
    const found = ofOthers[String(bookingData.userid)] ?? (empty(before) && { card: own.card });
    for (const { key, fill } of fields) dispatch(fill(found ? Reflect.get(found, key) : undefined));
    const state = getState();
    dispatch(setBookingData({ ...state.bookingData, ofOthers, isAnsweredBefore: hasAnswers(state) }));
  };

const isUntouched = ({ data, filledIn, options }: BookingField): boolean =>
  options.surveyid === undefined && (data === filledIn || (realEmpty(data) && realEmpty(filledIn)));

/**
 * What somebody has told the clinic's website stands in the form of the booking that answers it, and in no other, until it
 * is changed there.
 */
export const followRequest =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const answered = () => answeredRequest(KIV).booking_requestid;
    const id = answered();
    const answers = id ? (await getBookingRequest(KIV, id).catch(() => undefined))?.return : {};
    const { bookingData } = getState();
    // Staff may have chosen somebody else meanwhile, or another request.
    if (!bookingData.customFields || answered() !== id) return;
    const fill = (field: BookingField, name: string) =>
      isUntouched(field) && (answers || field.filledBy !== id)
        ? { ...field, data: answers?.[name] ?? null, filledIn: answers?.[name], filledBy: answers && id }
        : field;
    const customFields = changeEach(bookingData.customFields, (fields) => changeEach(fields, fill));
    const isFilledBefore = Object.values(customFields).some((fields) =>
      Object.values(fields).some(({ filledBy }) => filledBy === id),
    );
    dispatch(setBookingData({ ...bookingData, customFields, lacksAnswers: !answers && !isFilledBefore }));
  };

/** The number of the prescription that was searched with is not asked for again, and goes with its own patient only. */
export const followPrescription =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const state = getState();
    const { prescription_code: field } = state.bookingData;
    const { prescription_code: searched } = searchedPrescription(KIV, state.selectedAvailabilities);
    if (!field || !searched) return;
    if (!isPrescriptionOfOther(KIV, state)) dispatch(setPrescriptionCode(field.data || searched));
    else if (field.data === searched) dispatch(setPrescriptionCode(""));
  };

/** Books for somebody else from now on. What was `written` about them before comes back on the way. */
export const selectPatient =
  (KIV: Kiv, userid: Id | null, written?: StoreAction): StoreAction =>
  (dispatch, getState) => {
    const { bookingData, querystring } = getState();
    const isOther = String(bookingData.userid ?? "") !== String(userid ?? "");
    dispatch(setBookingUserId(userid));
    dispatch(setPolicyUserId(userid));
    if (isOther) {
      dispatch(changePerson(KIV, bookingData.userid));
      if (written) dispatch(written);
      dispatch(followPrescription(KIV));
      dispatch(checkCouponAgain(KIV));
    }
    noteAnswer(KIV, { type: "give", question: "patient", fields: { userid } });
    KIV.AvailabilitiesApp.searchObject?.set({ userid: userid ?? "" });
    dispatch(setStoreQuery({ ...querystring, userid: userid ?? "" }));
    dispatch(reloadForPatient(KIV, true));
    const route = KIV.getCurrentRoute();
    if (isOther && route) KIV.navigate(routeForUser(route, userid), { trigger: false, replace: true }, true);
  };
