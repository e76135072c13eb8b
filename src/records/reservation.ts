/*
 * Keeps appointments as records that can be booked, changed, cancelled, sorted and filtered, and
 * registers the requests through which the app obtains them. A single record checks the form,
 * sends the request, takes over the platform's data after an "OK" and then triggers "sync" or
 * "invalid". Several slots booked together follow another path: they share one request, and a
 * refusal rejects the promise. Questions about status and dates are passed to helper functions
 * together with the record's attributes. The records reach the platform and the page through
 * `app`, so they must be created with the `KIV` option.
 */
import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id, ResponseEnvelope } from "../core/platform-data.ts";
import { BaseCollection, BaseModel } from "../core/requests/base-records.ts";
import { t } from "../translations/translator.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { createListFetcher } from "./list-fetcher.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { getReservationPath, type ReservationChangeOptions } from "./reservation-requests.ts";
import {
  getReservationStartDate,
  isPaymentReceived,
  isReservationActive,
  isReservationApproved,
  isReservationApprovedByLegacy,
  isReservationCancelled,
  isReservationPaymentDisabled,
  isReservationStartPast,
  isReservationToApprove,
} from "./reservation-status.ts";
import { createReservationStatusInfo, type ReservationStatusInfo } from "./reservation-status-info.ts";
import { requireOkResponse, triggerResultEvent } from "./response-result.ts";

export type { ReservationFields } from "./reservation-fields.ts";

/** The data that a booking form sends: fields of the appointment, and the clinic's own questions. */
export type BookingFormData = ReservationFields & { multiple_tmp_id?: string; [field: string]: unknown };
/**
 * Maps the name of a field to its message. The key `missing_custom_fields` is not a field of the
 * form: it holds the titles of the clinic's unanswered compulsory questions.
 */
export type BookingFormErrors = Record<string, string>;

/** Functions that `KIV.TM` only has on pages with a booking form. Other pages have nothing to check. */
interface BookingFormValidators {
  validatePrescriptionFields(data: BookingFormData): BookingFormErrors;
  /** Returns the titles of compulsory fields that are empty. */
  validateCustomReservationFields(fieldKeys: string | null | undefined, slotId?: string): string;
}

/**
 * Names that describe the response rather than the appointment. They are removed when the fields
 * are read from the top level of a response, so a name missing from this list would end up in the
 * record.
 */
const ENVELOPE_FIELDS = ["return", "result", "msg", "exception", "execution_time", "debug", "additional_return"];

/**
 * Object keys are strings, so the ids 7 and "7" find the same entry. A missing map gives undefined
 * instead of an error.
 */
const findByResid = (records: unknown, resid: Id) => (records as Record<Id, unknown> | null | undefined)?.[resid];

/** Returns the fields of the booked or changed appointment from the platform's response. */
export function getReservationFieldsFromResponse(response: ResponseEnvelope): ReservationFields {
  const resid = response.return as Id;
  const additional = response.additional_return;
  if (empty(additional)) {
    const ownFields = Object.entries(response).filter(([name]) => !ENVELOPE_FIELDS.includes(name));
    // The order matters: the response's own `sincro_on` replaces the default 0, and `resid` comes
    // last so that no other field can replace the returned id. For example, `return: 7` with
    // `warnings: "Fasting"` gives `sincro_on` 0, the warning and `resid` 7.
    return { sincro_on: 0, ...Object.fromEntries(ownFields), resid };
  }
  const savedReservation = findByResid(additional?.reservations, resid);
  // Data for a different id must not reach this record. If 7 was returned but only 8 is listed,
  // the result is empty and `set` changes nothing.
  if (empty(savedReservation)) return {};
  // Messages and reminders are stored beside the appointments, in maps with the same ids. They are
  // only added if there is an entry, so they cannot overwrite a field with undefined.
  const [messages, reminders] = [additional?.messages, additional?.reminders].map((records) =>
    findByResid(records, resid),
  );
  return {
    ...(savedReservation as ReservationFields),
    ...(messages ? { messages } : {}),
    ...(reminders ? { reminders } : {}),
  };
}

/** Returns the payment status after a cancellation, or undefined if nothing was paid. */
function getPaymentStatusAfterCancellation(reservation: ReservationFields): number | undefined {
  // Undefined tells `cancel` to leave the payment status alone.
  if (!isPaymentReceived(reservation)) return undefined;
  // Only this payment method gets the status of a refund that is still under way. Every other one
  // counts as refunded at once.
  return reservation.payment_method === constants.PAYMENT_METHOD_ADYEN
    ? constants.RES_SUBMITTED_REFUND
    : constants.RES_REFUNDED_PAYMENT;
}

export class Reservation extends BaseModel<ReservationFields> {
  override readonly fetch_fn = "search_reservation";
  override readonly searchPath = "reservations";

  /**
   * `resid` is null until the platform assigns an id. Fields without a default, such as `reserved`
   * and `bundle_setid`, stay undefined until they are set, and `cancel` relies on that when it
   * chooses which ids to send.
   */
  override defaults(): ReservationFields {
    return {
      resid: null,
      legacyid: null,
      start_date: "",
      end_date: "",
      startTime: "",
      endTime: "",
      summary: "",
      warnings: "",
      ticket: "",
      is_pending: 0,
      payment_status: null,
      sincro_on: 0,
    };
  }

  /**
   * Makes `resid` the identity of the record. Whether it is set decides between booking and
   * changing in `save`, and whether the form is checked.
   */
  override getIdFieldName(): string {
    return "resid";
  }

  /**
   * Returns milliseconds, so that lists can sort and filter by number instead of comparing date
   * texts.
   */
  getTimestamp(): number {
    return getReservationStartDate(this.app, this.attributes).getTime();
  }
  isApprovedByLegacy(): boolean {
    return isReservationApprovedByLegacy(this.attributes);
  }
  isApproved(): boolean {
    return isReservationApproved(this.attributes);
  }
  /**
   * Use this instead of testing `is_pending` for truth: that field holds a status code, which is
   * also set, for instance, after a cancellation.
   */
  isPending(): boolean {
    return isReservationToApprove(this.attributes);
  }
  isCancelled(): boolean {
    return isReservationCancelled(this.attributes);
  }
  isPaymentDisabled(): boolean {
    return isReservationPaymentDisabled(this.attributes);
  }
  isReservationPast(): boolean {
    return isReservationStartPast(this.app, this.attributes);
  }
  getReservationStatusInfo(): ReservationStatusInfo {
    return createReservationStatusInfo(this.app, this.attributes);
  }
  /**
   * Only changes the record, with the current time in milliseconds. No request is sent from here.
   */
  setAsCheckedIn(): void {
    this.set({ checked_in: Date.now() });
  }

  /** Returns the names of the fields that identify a booking. */
  getMainKey(): (keyof ReservationFields)[] {
    return [
      "activityid",
      "insuranceid",
      "activityTitle",
      "typologyTitle",
      "areaid",
      "areaTitle",
      "activityPrice",
      "end_date",
      "endTime",
      "fname",
      "lname",
      "lname_2",
      "resourceName",
      "start_date",
      "startTime",
    ];
  }

  /**
   * Returns the errors of the booking form, and marks the fields on the page. Existing appointments are not checked.
   */
  validate(data: BookingFormData, _options?: unknown, slotId?: string): BookingFormErrors | undefined {
    // A change may send just a few fields, such as `is_pending` alone, so the compulsory fields of
    // a booking would be reported as missing.
    if (!this.isNew()) return undefined;
    // The validators are optional here, so each is called with `?.`. If both are absent, only the
    // user is checked.
    const form = this.app.TM as Kiv["TM"] & Partial<BookingFormValidators>;
    const errors: BookingFormErrors = { ...form.validatePrescriptionFields?.(data) };
    // Runs after the prescription check, so this message wins if both report `userid`.
    if (empty(data.userid)) errors.userid = t("User is required.");
    const missing = form.validateCustomReservationFields?.(data.res_custom_policy, slotId);
    if (missing) errors.missing_custom_fields = missing;
    // Callers test the result with `??`, so a form without errors must give undefined. An empty
    // object would count as an error and block the booking.
    return empty(errors) ? undefined : errors;
  }

  /** Books the appointment, or changes an existing one. Returns false if `validationError` contains errors. */
  save(data: BookingFormData): Promise<ResponseEnvelope> | false {
    // Replaces the errors of the previous attempt, so a corrected form can be sent. Callers must
    // expect a plain `false` as well as a promise.
    this.validationError = this.validate(data) ?? null;
    return this.validationError ? false : this.send(data);
  }

  private async send(data: BookingFormData): Promise<ResponseEnvelope> {
    const { reservation_tags } = this.app.querystring;
    const tags = empty(reservation_tags) ? {} : { tags: reservation_tags };
    // The path of a change is built from the `id` in `data`, not from the record, so callers must
    // include it. It is then left out of the body.
    const { id, ...changes } = data;
    const response = await this.app.ajaxRest(
      this.isNew()
        ? { searchPath: "reservations", ajax: { options: { method: "POST" }, data: { ...data, ...tags } } }
        : {
            searchPath: `reservations/${encodePathSegment(id)}`,
            ajax: { options: { method: "PUT" }, data: { ...changes, ...tags } },
            preventThrowException: true,
          },
    );
    // Runs before the event is triggered, so that listeners to "sync" already see the new fields
    // and id. After a refusal the record keeps its old data.
    if (response.result === "OK") this.set(getReservationFieldsFromResponse(response));
    return triggerResultEvent(this, response);
  }

  /** Cancels the appointment. It only counts as cancelled after the platform has confirmed it. */
  async cancel(reason?: string | number | null, options: ReservationChangeOptions = {}): Promise<ResponseEnvelope> {
    // `reserved_legacyid` is sent as soon as `reserved` has a value, and 0 counts as one.
    // `bundle_setid` is sent only if it is not empty.
    const { resid, reserved, reserved_legacyid, bundle_setid } = this.attributes;
    // `options` comes first, so the path, the query and the method set here take precedence over
    // it.
    const response = await this.app.ajaxRest({
      ...options,
      searchPath: getReservationPath(this.attributes),
      querystring: {
        resid,
        ...(reserved !== null && reserved !== undefined && { reserved_legacyid }),
        ...(!empty(bundle_setid) && { bundle_setid }),
        ...(!realEmpty(reason) && { reason }),
      },
      ajax: { options: { method: "DELETE" } },
    });
    if (response.result === "OK") {
      // Worked out from the attributes as they were before the cancellation. A patient who cancels
      // an Adyen payment of status 2 gets `payment_status` 4 and `is_pending` 3.
      const payment_status = getPaymentStatusAfterCancellation(this.attributes);
      const isByClinic = this.app.isAdminLoggedIn();
      // An undefined payment status is left out entirely, because setting it would erase the
      // existing value, for example that of a payment that has not arrived.
      this.set({
        is_pending: isByClinic ? constants.RES_ADMIN_CANCELLED : constants.RES_USER_CANCELLED,
        ...(payment_status !== undefined && { payment_status }),
      });
    }
    // The promise also resolves after a refusal, so callers must look at `result` or listen to
    // "invalid".
    return triggerResultEvent(this, response);
  }
}

export class Reservations extends BaseCollection<Reservation> {
  override readonly fetch_fn = "search_reservations";
  override readonly searchPath = "reservations";

  override get model() {
    return Reservation;
  }

  /**
   * Both fields sort by the full start, date and time together. Comparing the texts would put
   * "01/02/2026" before "02/01/2026", although February comes after January.
   */
  override get orderStrategies() {
    const start = (reservation: Reservation) => reservation.getTimestamp();
    return { start_date: start, startTime: start };
  }

  /**
   * Builds a separate list, so the original keeps all its entries. `KIV` is handed on because the
   * new list needs an `app` too.
   */
  private createFilteredList(test: (reservation: Reservation) => boolean): Reservations {
    return new Reservations(this.filter(test), { KIV: this.app });
  }

  filterActiveReservations(): Reservations {
    return this.createFilteredList(({ attributes }) => isReservationActive(attributes));
  }
  filterCancelledReservations(): Reservations {
    return this.createFilteredList((reservation) => reservation.isCancelled());
  }
  filterByStatus(states: number[]): Reservations {
    // The platform's status can be "5" or 5, and `includes` compares strictly, so the value is
    // converted first. `states` must contain numbers.
    return this.createFilteredList(({ attributes }) => states.includes(toInteger(attributes.is_pending)));
  }
  /**
   * Returns the appointments that start at `time` (in ms) or later. With `isFromTime` false, returns those that start
   * earlier.
   */
  filterByTimestamp(time: number, isFromTime: boolean): Reservations {
    // An appointment that starts exactly at `time` belongs to the later part only, so two calls
    // with the same limit never return the same appointment.
    return this.createFilteredList((reservation) =>
      isFromTime ? reservation.getTimestamp() >= time : reservation.getTimestamp() < time,
    );
  }
}

/** Several slots that are booked with one request. */
export class MultipleReservations extends BaseCollection<Reservation> {
  /**
   * Holds the errors of one slot, not a merged list: those of the last incomplete slot.
   */
  validationError: BookingFormErrors | null = null;

  override get model() {
    return Reservation;
  }

  /**
   * Returns the list itself, so that it can be filled in the same expression that creates it.
   * `save` does not read these records, but takes its slots as an argument.
   */
  load(slots: BookingFormData[]): this {
    this.add(slots);
    return this;
  }

  /**
   * Books all slots. Returns false if `validationError` contains errors. Rejects if the platform refuses the booking.
   */
  save(slots: BookingFormData[], querystring: Record<string, unknown>): Promise<ResponseEnvelope> | false {
    const tags = this.app.querystring.reservation_tags;
    // Adds the tags to copies, so the caller's slots stay unchanged.
    const availabilities = empty(tags) ? slots : slots.map((slot) => ({ ...slot, tags }));
    // The loop carries earlier errors forward, so an old one left here would block a corrected
    // booking.
    this.validationError = null;
    // Checks all slots, so that the page marks the missing fields of each one.
    for (const slot of availabilities) {
      // A temporary record without an id, because `validate` skips existing appointments. It is
      // not added to the list.
      const reservation = new Reservation(undefined, { KIV: this.app });
      // A complete slot returns undefined and so keeps the error of an earlier one. One incomplete
      // slot is enough to stop the whole booking.
      this.validationError = reservation.validate(slot, undefined, slot.multiple_tmp_id) ?? this.validationError;
    }
    if (this.validationError) return false;
    // Unlike `Reservation.save`, this triggers no event, so callers learn of a refusal from the
    // rejected promise.
    return requireOkResponse(
      this.app.ajaxRest({
        searchPath: "reservations",
        querystring,
        ajax: { options: { method: "POST" }, data: { availabilities } },
        loading: { enabled: true },
      }),
    );
  }
}

type Query = Record<string, unknown>;

/**
 * Adds these names to the type of the app's requests, so that `KIV.request` knows their arguments
 * and results. Keep the entries in step with the handlers registered below.
 */
declare module "../core/kiv.ts" {
  interface InternalRequests {
    "reservation:entities": (querystring?: Query) => Promise<Reservations>;
    "reservation:entity": (resid: Id, userid?: Id | null, querystring?: Query) => Promise<Reservation>;
    "reservation:entities:new": () => Reservations;
    "reservation:entity:new": () => Reservation;
    "multiple_reservations:entities:new": () => MultipleReservations;
  }
}

/**
 * Must run before one of these requests is made. The handlers for new records create a fresh
 * object on each call, so callers do not share state.
 */
export function registerReservationRecords(KIV: Kiv): void {
  const newReservation = () => new Reservation(undefined, { KIV });
  const newReservations = () => new Reservations(undefined, { KIV });
  KIV.reqres.setHandlers({
    "reservation:entities": createListFetcher(KIV, newReservations),
    "reservation:entity": async (resid, userid, querystring) => {
      const reservation = newReservation();
      // The caller's `querystring` comes last, so a `userid` in it replaces the argument.
      const query = { ...(!empty(userid) && { userid }), ...querystring };
      // Has to be awaited, since the record is empty until the data arrives. If fetching fails,
      // the request rejects as well.
      await reservation.fetch(KIV, { searchPath: `reservations/${encodePathSegment(resid)}`, querystring: query });
      return reservation;
    },
    "reservation:entities:new": newReservations,
    "reservation:entity:new": newReservation,
    "multiple_reservations:entities:new": () => new MultipleReservations(undefined, { KIV }),
  });
}
