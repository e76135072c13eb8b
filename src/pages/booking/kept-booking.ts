import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { PageRoute } from "../../core/navigation/page-route.ts";
import { bookingWaits } from "../../core/navigation/way-back.ts";
import type { UploadedDocument } from "../../kit/clinic/upload-document.ts";
import { toldApart } from "../../records/user-fields.ts";
import { changePageFromList } from "../../shell/list-place.ts";
import { endRequest, isAnsweredBy, nameOfLink, requestNumbers } from "../../staff/linked-request.ts";
import { empty } from "../../utilities/emptiness.ts";
import { formatNestedQuery } from "../../utilities/nested-query.ts";
import { encodeQuery } from "../../utilities/query.ts";
import { omitKeys, pickKeys } from "../../utilities/record-keys.ts";
import { getAreaConfiguration } from "../../visit/area-configuration.ts";
import { type Availability, bookingFieldsOf, inPortalsTerms } from "../../visit/slot.ts";
import {
  type AvailabilitiesState,
  type BookingData,
  type BookingField,
  recallTime,
  type StoreAction,
  saveBookingHandOff,
} from "../../visit/store/index.ts";
import { changeVisit, endVisit, type KeptForm, noteAnswer, readVisit } from "../../visit/visit.ts";
import { findWritten, forgetWritten, keepWritten, nameOfWritten } from "../../visit/written.ts";
import { hasAnswers } from "./patient/choose-patient.ts";
import type { ReservationRequest } from "./requests.ts";
import { offersCoupon } from "./rules.ts";

/** The summary of the time that is being booked, also once another page has been opened. */
function summaryRoute(KIV: Kiv, { id, querystring }: AvailabilitiesState): string {
  const route = KIV.getCurrentRoute() ?? "";
  if (route.endsWith(`/summary/${id}`)) return route;
  return `availabilities/query/${encodeQuery(formatNestedQuery(querystring))}/summary/${id}`;
}

/** What somebody has filled in stays with the session while another page is open, and fits any form for the same services. */

/** A booking of which nobody knows yet what has become of it. */
export interface SentBooking {
  ownerid?: Id | undefined;
  /** Milliseconds. */
  at?: number;
  /** Slot or solution. */
  id: Id | null;
  /** Whether the list of appointments has been looked at without finding it. */
  isMissing?: boolean;
  /** Whether the patient has heard that it is booked. Only who comes back to the same time is led to the appointment. */
  isTold?: boolean;
  /** The patient's name, where staff have looked it up. */
  whom?: string | undefined;
  /** Whether there are files that follow as soon as there is an appointment. */
  hasFiles?: boolean;
  /** For whom, what and when, and which request it answers, without what the patient has written. */
  requests: Record<string, ReservationRequest>;
}

export interface Booked {
  id: Id | null;
  resids: Id[];
  /** The patient. */
  userid?: Id | null | undefined;
  /** The patient's name, where staff have looked it up. */
  whom?: string | undefined;
}

const REQUESTS = "complete_profile_flow_params_to_add_reservation";
const PROCEED = "complete_profile_flow_proceed";
const SENT = "bookings_without_answer";
const BOOKED = "last_availability_booked";

/** What the clinic's questions depend on. */
const askedFor = (slots: readonly Availability[]): Pick<KeptForm, "activityids" | "insuranceid" | "places"> => ({
  activityids: slots.map(({ activityid }) => String(activityid)),
  insuranceid: slots[0]?.insuranceid,
  places: slots.map((slot) => pickKeys(slot, ["areaid", "member_name"])),
});

/** A place may ask something else under the same name, or offer other choices. */
const questionsAt = (KIV: Kiv, places: KeptForm["places"]): string =>
  JSON.stringify(
    places.map(({ areaid, member_name }) =>
      getAreaConfiguration(KIV, "customsReservationConfigurations", areaid, member_name),
    ),
  );

export const nameOfForm = (KIV: Kiv, patient: unknown, slots: readonly Availability[]) =>
  nameOfWritten(KIV, "booking", patient, askedFor(slots).activityids);

export const saveSummaryBookingData =
  (KIV: Kiv): StoreAction =>
  (_, getState) => {
    const state = getState();
    const { id, bookingData, bookingMode, uploadDocument, selectedAvailabilities: slots } = state;
    // Where none can be used, it only waits for a time that takes it.
    const waits = !offersCoupon(KIV, state.isMultiple, slots);
    const isCouponKept = waits || state.previousAvailability || state.coupon.isLoading;
    const coupon = (isCouponKept && state.coupon.code) || undefined;
    const bookingFiles = uploadDocument.documents.data;
    const files = bookingFiles.map((file) => file.id);
    const call = KIV.localStorage.get("call");
    const work = hasAnswers(state) ? ({ kind: "booking", route: summaryRoute(KIV, state), call } as const) : undefined;
    const form: KeptForm = { id, bookingData, bookingMode, coupon, files, work, ...askedFor(slots) };
    const name = nameOfForm(KIV, bookingData.userid, slots);
    if (name) return keepWritten(KIV, name, form, bookingFiles);
    changeVisit(KIV, { form });
    KIV.localStorage.memory.set({ bookingFiles });
  };

/**
 * For whoever goes back to the slots and finds that this one was right, or leaves a booking of which nobody knows yet
 * whether it was made.
 */
export const keepOpenForm =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { bookingStep, selectedAvailabilities } = getState();
    const isFilledIn = ["form", "unknown"].includes(bookingStep) && selectedAvailabilities.length > 0;
    if (isFilledIn && KIV.isLoggedIn()) dispatch(saveSummaryBookingData(KIV));
  };

/** The whole booking as it stands, for when the page is loaded anew or the patient has to sign in again. */
export const keepBooking =
  (KIV: Kiv): StoreAction =>
  (dispatch) => {
    dispatch(saveSummaryBookingData(KIV));
    dispatch(saveBookingHandOff(KIV));
  };

/** Opens a page of the profile, which leads back to this summary. */
export const leaveForProfile =
  (KIV: Kiv, route: string): StoreAction =>
  (dispatch) => {
    dispatch(saveSummaryBookingData(KIV));
    dispatch(saveBookingHandOff(KIV));
    const anchor = { page: "availabilities", route: KIV.getCurrentRoute() };
    void changePageFromList(KIV, "profile", route, { anchor });
  };

export interface InterruptedBooking {
  page_route?: Partial<PageRoute>;
  data?: Record<string, ReservationRequest>;
  /** When the patient pressed the button. */
  at?: number;
}

/** Whoever comes back later than this has forgotten that the booking would go on by itself. */
const CONSENT_LASTS = 30 * 60_000;

/** Keeps the requests of a booking that goes on by itself once the patient has done what the clinic demands. */
export function keepRequests(KIV: Kiv, data: Record<string, ReservationRequest>): void {
  const page_route = { page: "availabilities", route: KIV.getCurrentRoute() };
  KIV.localStorage.set(REQUESTS, { page_route, data, at: Date.now() });
}

export const proceedOnReturn = (KIV: Kiv): void => void KIV.localStorage.set(PROCEED, true);

type FoundForm = KeptForm & { documents: UploadedDocument[] };

/**
 * What was written about one person must not reach another's appointment, unless that one was just added for it. What
 * staff write before they have chosen a patient may be about anybody: it is for this very form.
 */
function isOfAnother(KIV: Kiv, kept: KeptForm, id: Id, userid: Id | null): boolean {
  if (bookingWaits(KIV)) return false;
  const before = kept.bookingData.userid;
  if (!empty(before)) return String(before) !== String(userid);
  return KIV.isAdminLoggedIn() && (!empty(userid) || String(kept.id) !== String(id));
}

/**
 * What was typed for the same services and the same person, as far as the same is asked for these times, with those of its
 * files that are still there. It is kept for one return only.
 */
export function takeKeptBooking(
  KIV: Kiv,
  id: Id,
  slots: readonly Availability[],
  userid: Id | null,
): FoundForm | undefined {
  const name = nameOfForm(KIV, userid, slots);
  const written = findWritten<KeptForm>(KIV, name);
  forgetWritten(KIV, name);
  const kept = written?.form ?? readVisit(KIV, "form");
  changeVisit(KIV, { form: undefined });
  const keptFiles = written?.files ?? KIV.localStorage.memory.take("bookingFiles") ?? [];
  const { activityids, insuranceid, places } = askedFor(slots);
  if (!kept || isOfAnother(KIV, kept, id, userid) || String(kept.activityids) !== String(activityids)) return undefined;
  const isAskedSame = questionsAt(KIV, kept.places) === questionsAt(KIV, places);
  const isPaidSame = String(kept.insuranceid) === String(insuranceid);
  // What somebody has agreed to at one clinic of a portal says nothing of another's terms.
  const isSamePlace = JSON.stringify(kept.places) === JSON.stringify(places);
  const bookingData = omitKeys(kept.bookingData, [
    ...(isAskedSame ? [] : (["customFields", "ofOthers"] as const)),
    ...(isPaidSame ? [] : (["insurance_card_number", "ofOthers"] as const)),
    ...(isSamePlace ? [] : (["privacy"] as const)),
  ]);
  const files = isAskedSame ? kept.files : [];
  return { ...kept, bookingData, files, documents: keptFiles.filter((file) => files.includes(file.id)) };
}

const isField = (field: unknown): field is BookingField =>
  typeof field === "object" && field !== null && "data" in field;

/** Another language words the clinic's choices anew, in the same order: what was chosen stays. */
function answerIn({ options: { choices = [] } }: BookingField, { data, options }: BookingField): unknown {
  return choices[options.choices?.indexOf(String(data)) ?? -1] ?? data;
}

/** A question with the answer that it had before. What the app has taken from the profile is taken from there again. */
function answered(field: BookingField, before: BookingField): BookingField {
  // A file belongs to its field by the field's id.
  const { data, filledIn, filledBy, id } = before;
  const isOfProfile = data === filledIn && !filledBy;
  return { ...field, id, ...(!isOfProfile && { data: answerIn(field, before), filledIn, filledBy }) };
}

function refilledFields<Fields extends object>(fresh: Fields, before: object): Fields {
  const entries = Object.entries(fresh).map(([name, field]) => {
    const earlier: unknown = Reflect.get(before, name);
    if (isField(field)) return [name, isField(earlier) ? answered(field, earlier) : field];
    const isGroup = [field, earlier].every((one) => typeof one === "object" && one !== null);
    return [name, isGroup ? refilledFields(field, earlier as object) : field];
  });
  return Object.fromEntries(entries) as Fields;
}

/** The questions of `fresh` with what was answered to the same ones before. */
export const refilled = (fresh: BookingData, before: BookingData = {}): BookingData => ({
  ...refilledFields(fresh, before),
  ...pickKeys(before, ["isAnsweredBefore", "ofOthers"]),
});

/** The requests to send now; whatever was kept for another booking, or not to be sent, is forgotten. */
export function takeRequestsToSend(KIV: Kiv, id: Id): Record<string, ReservationRequest> | undefined {
  const proceeds = KIV.localStorage.take(PROCEED);
  const kept = KIV.localStorage.take(REQUESTS);
  const isThisPage = kept?.page_route?.route?.endsWith(`/summary/${id}`) ?? false;
  const isFresh = Date.now() - (kept?.at ?? 0) < CONSENT_LASTS;
  return proceeds && isThisPage && isFresh ? kept?.data : undefined;
}

type Sent = Pick<AvailabilitiesState, "id" | "requests">;

/** For whom. */
export const patientOfSent = ({ requests }: Pick<Sent, "requests">) => Object.values(requests ?? {})[0]?.userid;

const nameOf = (sent: Sent): string => `${patientOfSent(sent)}/${sent.id}`;

/** As staff know the patient, also once the page was loaded anew. */
export function patientLookedUp(
  KIV: Kiv,
  { searchPatient, ...sent }: Pick<AvailabilitiesState, "id" | "requests" | "searchPatient">,
): string | undefined {
  const { selectedUser } = searchPatient;
  if (selectedUser) return toldApart(KIV, selectedUser.firstRow, selectedUser.raw.birthday);
  return findSent(KIV).find((one) => nameOf(one) === nameOf(sent))?.whom;
}

function asSent(KIV: Kiv, booking: AvailabilitiesState): SentBooking {
  const { id, requests, uploadDocument, selectedAvailabilities: slots } = booking;
  const whom = patientLookedUp(KIV, booking);
  const visits = Object.entries(requests ?? {}).map(([slotId, request]) => {
    const slot = slots.find((one) => one.client_availabilityid === slotId);
    return [slotId, { ...(slot && bookingFieldsOf(slot)), ...pickKeys(request, ["userid", ...requestNumbers]) }];
  });
  return { id, requests: Object.fromEntries(visits), whom, hasFiles: uploadDocument.documents.data.length > 0 };
}

/** Milliseconds after which the platform carries out nothing any more, and the list of appointments tells all. */
const SENT_LASTS = 24 * 3_600_000;

const allSent = (KIV: Kiv): SentBooking[] =>
  (KIV.permanentLocalStorage.get(SENT) ?? []).filter(({ at = Date.now() }) => Date.now() - at < SENT_LASTS);

/** What this person has sent without an answer, from any window. */
export const findSent = (KIV: Kiv): SentBooking[] =>
  allSent(KIV).filter((one) => String(one.ownerid) === String(KIV.getLoggedUserId()));

/** What is known of a booking once its page is gone. */
export const sentAs = (KIV: Kiv, booking: AvailabilitiesState): SentBooking =>
  findSent(KIV).find((one) => nameOf(one) === nameOf(booking)) ?? asSent(KIV, booking);

/** The page that has sent it, as long as it lives. */
export const pageOfSent = (KIV: Kiv, sent: Sent): AvailabilitiesState | undefined =>
  KIV.localStorage.memory.get("bookingPages")?.[nameOf(sent)];

/**
 * Whether all of these visits are among those of `sent`: the same service for the same person at the same time, which
 * another search, or another insurance, may name otherwise.
 */
function isPartOf(KIV: Kiv, visits: Pick<Sent, "requests">, sent: Sent): boolean {
  const visitsOf = ({ requests }: Pick<Sent, "requests">) =>
    Object.values(requests ?? {}).map((one) =>
      [one.userid, inPortalsTerms(KIV, one).activityid, one.start_date, one.startTime].join(),
    );
  return visitsOf(visits).every((visit) => visitsOf(sent).includes(visit));
}

/** Whether this very visit has been sent before. */
export const isSentBefore = (KIV: Kiv, visit: Pick<Sent, "requests">): boolean =>
  findSent(KIV).some((sent) => isPartOf(KIV, visit, sent));

function keepSent(KIV: Kiv, sent: SentBooking, isOpen = true): void {
  const others = allSent(KIV).filter((one) => nameOf(one) !== nameOf(sent) && !isPartOf(KIV, one, sent));
  KIV.permanentLocalStorage.set(SENT, isOpen ? [...others, sent] : others);
}

/** Until the platform has answered, neither a reload nor another window must make the patient book again. */
export function rememberSent(
  KIV: Kiv,
  booking: AvailabilitiesState,
  { isMissing = false, ownerid = KIV.getLoggedUserId() }: Pick<SentBooking, "isMissing" | "ownerid"> = {},
): void {
  keepSent(KIV, { ...asSent(KIV, booking), isMissing, ownerid, at: Date.now() });
  const { memory } = KIV.localStorage.of(ownerid) ?? {};
  memory?.set("bookingPages", { ...memory.get("bookingPages"), [nameOf(booking)]: booking });
}

export function forgetSent(KIV: Kiv, { id, requests }: Sent): void {
  keepSent(KIV, { id, requests: requests ?? {} }, false);
  const { [nameOf({ id, requests })]: _, ...others } = KIV.localStorage.memory.get("bookingPages") ?? {};
  KIV.localStorage.memory.set("bookingPages", others);
}

/** The patient has heard elsewhere that it is booked. */
export function noteTold(KIV: Kiv, told: Sent): void {
  const sent = findSent(KIV).find((one) => nameOf(one) === nameOf(told));
  if (sent) keepSent(KIV, { ...sent, isTold: true });
  const [request] = Object.values(told.requests ?? {});
  // A patient may have opened the link of another request since.
  const isAnother = nameOfLink(KIV.querystring) !== "" && !isAnsweredBy(KIV.querystring, request);
  if (KIV.isAdminLoggedIn() || !isAnother) endRequest(KIV, request);
}

/**
 * The visit is over with that, unless another one has been begun meanwhile, and so is what was written for it. `isHere`: its
 * page still stands.
 */
export function rememberBooked(
  KIV: Kiv,
  booking: Pick<AvailabilitiesState, "id" | "bookingData" | "requests" | "searchPatient" | "selectedAvailabilities">,
  resids: Id[],
  isHere = true,
): void {
  const { id, bookingData } = booking;
  const name = nameOfForm(KIV, bookingData.userid, booking.selectedAvailabilities);
  // Staff who have gone on may have written about the patient's next visit since.
  if (isHere || String(findWritten<KeptForm>(KIV, name)?.form.id) === String(id)) forgetWritten(KIV, name);
  endRequest(KIV, Object.values(booking.requests ?? {})[0]);
  KIV.localStorage.set(BOOKED, { id, resids, userid: bookingData.userid, whom: patientLookedUp(KIV, booking) });
  if (!recallTime(KIV, id)) return;
  // The free times in the browser's history name whom it was for. The next one there is hardly for the same person.
  const { patient, service } = noteAnswer(KIV, { type: "give", question: "patient", fields: {} });
  endVisit(KIV);
  if (!KIV.isAdminLoggedIn()) changeVisit(KIV, { answers: { patient, service } });
}

/** The appointments, where this slot is gone because the very same person has booked it and has come back to it. */
export function recallBooked(KIV: Kiv, id: Id): Booked | undefined {
  const booked = KIV.localStorage.get(BOOKED);
  return String(booked?.id) === String(id) ? booked : undefined;
}
