import { constants } from "../core/constants.ts";
import type { Id, ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { BaseCollection, BaseModel } from "../core/requests/base-records.ts";
import { t } from "../phrases/translator.ts";
import { empty, realEmpty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { accepted, announce } from "./accepted-answer.ts";
import { listFetcher } from "./list-request.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { type ChangeOptions, reservationPath } from "./reservation-requests.ts";
import {
  getReservationStartDate,
  isPaymentTaken,
  isReservationActive,
  isReservationApproved,
  isReservationApprovedByLegacy,
  isReservationCancelled,
  isReservationPaymentDisabled,
  isReservationStartPast,
  isReservationToApprove,
} from "./reservation-status.ts";
import { type ReservationStatusInfo, reservationStatusInfo } from "./reservation-status-info.ts";

export type { ReservationFields } from "./reservation-fields.ts";

/** What a booking form sends: fields of the appointment, and the clinic's own questions. */
export type ReservationData = ReservationFields & { multiple_tmp_id?: string; [field: string]: unknown };
export type ReservationErrors = Record<string, string>;

/** The page shell adds these together with the booking form; without a form there is nothing on the page to check. */
interface BookingFormChecks {
  validatePrescriptionFields(data: ReservationData): ReservationErrors;
  /** Titles of the missing compulsory fields. */
  validateCustomReservationFields(fieldKeys: string | null | undefined, slotId?: string): string;
}

const ENVELOPE = ["return", "result", "msg", "exception", "execution_time", "debug", "additional_return"];

const byResid = (records: unknown, resid: Id) => (records as Record<Id, unknown> | null | undefined)?.[resid];

/** What the record learns from an accepted insert or change. */
export function savedFields(answer: ResponseEnvelope): ReservationFields {
  const resid = answer.return as Id;
  const additional = answer.additional_return;
  if (empty(additional)) {
    const own = Object.entries(answer).filter(([name]) => !ENVELOPE.includes(name));
    return { sincro_on: 0, ...Object.fromEntries(own), resid };
  }
  const stored = byResid(additional?.reservations, resid);
  if (empty(stored)) return {};
  const [messages, reminders] = [additional?.messages, additional?.reminders].map((records) => byResid(records, resid));
  return { ...(stored as ReservationFields), ...(messages ? { messages } : {}), ...(reminders ? { reminders } : {}) };
}

/** What happens to the money of a cancelled appointment; undefined when none was taken. */
function paymentAfterCancelling(reservation: ReservationFields): number | undefined {
  if (!isPaymentTaken(reservation)) return undefined;
  return reservation.payment_method === constants.PAYMENT_METHOD_ADYEN
    ? constants.RES_SUBMITTED_REFUND
    : constants.RES_REFUNDED_PAYMENT;
}

export class Reservation extends BaseModel<ReservationFields> {
  override readonly fetch_fn = "search_reservation";
  override readonly searchPath = "reservations";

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

  override getIdFieldName(): string {
    return "resid";
  }

  getTimestamp(): number {
    return getReservationStartDate(this.app, this.attributes).getTime();
  }
  isApprovedByLegacy(): boolean {
    return isReservationApprovedByLegacy(this.attributes);
  }
  isApproved(): boolean {
    return isReservationApproved(this.attributes);
  }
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
    return reservationStatusInfo(this.app, this.attributes);
  }
  setAsCheckedIn(): void {
    this.set({ checked_in: Date.now() });
  }

  /** Names of the fields that identify a booking. */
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

  /** Also tells the person what the form lacks. An appointment that exists is saved all the same, and asks nothing. */
  validate(data: ReservationData, _options?: unknown, slotId?: string): ReservationErrors | undefined {
    if (!this.isNew()) return undefined;
    const form = this.app.TM as Kiv["TM"] & Partial<BookingFormChecks>;
    const errors: ReservationErrors = { ...form.validatePrescriptionFields?.(data) };
    if (empty(data.userid)) errors.userid = t("User is required.");
    const missing = form.validateCustomReservationFields?.(data.res_custom_policy, slotId);
    if (missing) errors.missing_custom_fields = missing;
    return empty(errors) ? undefined : errors;
  }

  /** Books, or changes an appointment that exists. False when `validationError` says what is missing. */
  save(data: ReservationData): Promise<ResponseEnvelope> | false {
    this.validationError = this.validate(data) ?? null;
    return this.validationError ? false : this.send(data);
  }

  private async send(data: ReservationData): Promise<ResponseEnvelope> {
    const { reservation_tags } = this.app.querystring;
    const tags = empty(reservation_tags) ? {} : { tags: reservation_tags };
    const { id, ...changes } = data;
    const answer = await this.app.ajaxRest(
      this.isNew()
        ? { searchPath: "reservations", ajax: { options: { method: "POST" }, data: { ...data, ...tags } } }
        : {
            searchPath: `reservations/${pathSegment(id)}`,
            ajax: { options: { method: "PUT" }, data: { ...changes, ...tags } },
            preventThrowException: true,
          },
    );
    if (answer.result === "OK") this.set(savedFields(answer));
    return announce(this, answer);
  }

  /** The appointment counts as cancelled only once the platform says so. */
  async cancel(reason?: string | number | null, options: ChangeOptions = {}): Promise<ResponseEnvelope> {
    const { resid, reserved, reserved_legacyid, bundle_setid } = this.attributes;
    const answer = await this.app.ajaxRest({
      ...options,
      searchPath: reservationPath(this.attributes),
      querystring: {
        resid,
        ...(reserved !== null && reserved !== undefined && { reserved_legacyid }),
        ...(!empty(bundle_setid) && { bundle_setid }),
        ...(!realEmpty(reason) && { reason }),
      },
      ajax: { options: { method: "DELETE" } },
    });
    if (answer.result === "OK") {
      const payment_status = paymentAfterCancelling(this.attributes);
      const byClinic = this.app.isAdminLoggedIn();
      this.set({
        is_pending: byClinic ? constants.RES_ADMIN_CANCELLED : constants.RES_USER_CANCELLED,
        ...(payment_status !== undefined && { payment_status }),
      });
    }
    return announce(this, answer);
  }
}

export class Reservations extends BaseCollection<Reservation> {
  override readonly fetch_fn = "search_reservations";
  override readonly searchPath = "reservations";

  override get model() {
    return Reservation;
  }

  override get orderStrategies() {
    const start = (reservation: Reservation) => reservation.getTimestamp();
    return { start_date: start, startTime: start };
  }

  private pick(test: (reservation: Reservation) => boolean): Reservations {
    return new Reservations(this.filter(test), { KIV: this.app });
  }

  filterActiveReservations(): Reservations {
    return this.pick(({ attributes }) => isReservationActive(attributes));
  }
  filterCancelledReservations(): Reservations {
    return this.pick((reservation) => reservation.isCancelled());
  }
  filterByStatus(states: number[]): Reservations {
    return this.pick(({ attributes }) => states.includes(wholeNumber(attributes.is_pending)));
  }
  /** Those that start at the given time (ms) or later, or else those before it. */
  filterByTimestamp(time: number, fromThenOn: boolean): Reservations {
    return this.pick((reservation) =>
      fromThenOn ? reservation.getTimestamp() >= time : reservation.getTimestamp() < time,
    );
  }
}

/** Several free slots that are booked in one request. */
export class MultipleReservations extends BaseCollection<Reservation> {
  validationError: ReservationErrors | null = null;

  override get model() {
    return Reservation;
  }

  load(slots: ReservationData[]): this {
    this.add(slots);
    return this;
  }

  /** False when `validationError` says what is missing; rejects with the platform's refusal. */
  save(slots: ReservationData[], querystring: Record<string, unknown>): Promise<ResponseEnvelope> | false {
    const tags = this.app.querystring.reservation_tags;
    const availabilities = empty(tags) ? slots : slots.map((slot) => ({ ...slot, tags }));
    this.validationError = null;
    // Every slot is checked, so that each shows on the page what it lacks.
    for (const slot of availabilities) {
      const reservation = new Reservation(undefined, { KIV: this.app });
      this.validationError = reservation.validate(slot, undefined, slot.multiple_tmp_id) ?? this.validationError;
    }
    if (this.validationError) return false;
    return accepted(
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

declare module "../core/kiv.ts" {
  interface Requests {
    "reservation:entities": (querystring?: Query) => Promise<Reservations>;
    "reservation:entity": (resid: Id, userid?: Id | null, querystring?: Query) => Promise<Reservation>;
    "reservation:entities:new": () => Reservations;
    "reservation:entity:new": () => Reservation;
    "multiple_reservations:entities:new": () => MultipleReservations;
  }
}

export function registerReservationRecords(KIV: Kiv): void {
  const newReservation = () => new Reservation(undefined, { KIV });
  const newReservations = () => new Reservations(undefined, { KIV });
  KIV.reqres.setHandlers({
    "reservation:entities": listFetcher(KIV, newReservations),
    "reservation:entity": async (resid, userid, querystring) => {
      const reservation = newReservation();
      const query = { ...(!empty(userid) && { userid }), ...querystring };
      await reservation.fetch(KIV, { searchPath: `reservations/${pathSegment(resid)}`, querystring: query });
      return reservation;
    },
    "reservation:entities:new": newReservations,
    "reservation:entity:new": newReservation,
    "multiple_reservations:entities:new": () => new MultipleReservations(undefined, { KIV }),
  });
}
