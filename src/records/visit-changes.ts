import { constants } from "../core/constants.ts";
import type { Id } from "../core/envelope.ts";
import { formatAppointmentTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import type { ChangeKind, Look } from "../core/page/ledger.ts";
import { t } from "../phrases/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { pickKeys } from "../utilities/record-keys.ts";
import { escapeMarkup } from "../utilities/text.ts";
import { tellOfCancellation } from "./after-cancellation.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { readReservation } from "./reservation-requests.ts";
import { isReservationCancelled, isReservationUserConfirmed } from "./reservation-status.ts";

/** What can be done to an appointment, for the ledger of changes. */

export interface Visit {
  resid: Id;
}

export async function lookAt(
  KIV: Kiv,
  { resid }: Visit,
  isMade: (now: ReservationFields) => boolean,
): Promise<Look<ReservationFields> | undefined> {
  const answer = await readReservation(KIV, resid);
  const now = answer?.result === "OK" ? answer.return : undefined;
  return now && { isMade: isMade(now), now: { ...now, resid } };
}

const toldOf = ["activityid", "idnumber", "memberid", "portal_memberid", "typologyTitle", "activityTitle"] as const;
const countedFor = ["insurance_title", "insuranceTitle", "areaTitle", "resourceName"] as const;
/** `offer`: what becomes of an earlier time that the patient was offered in its place. */
type Cancelled = Visit & ReservationFields & { offer?: string };

export const cancelledVisit = (reservation: ReservationFields, offer = ""): Cancelled => ({
  ...pickKeys(reservation, [...toldOf, ...countedFor]),
  resid: reservation.resid ?? "",
  offer,
});

export const cancellation: ChangeKind<Cancelled, ReservationFields> = {
  name: "cancellation",
  touches: "appointments",
  look: (KIV, visit) => lookAt(KIV, visit, isReservationCancelled),
  words(KIV, { offer = "" }, { state, answer }) {
    if (state !== "made") return {};
    const own = t(KIV.isAdminLoggedIn() ? "Kiv Resource Cancel Success" : "Kiv Cancellation Arrived");
    return { msg: `${answer?.msg || own} ${offer}`.trim(), ignoreTimeout: offer !== "" };
  },
  onMade: tellOfCancellation,
};

export const confirmation: ChangeKind<Visit, ReservationFields> = {
  name: "confirmation",
  touches: "appointments",
  look: (KIV, visit) => lookAt(KIV, visit, isReservationUserConfirmed),
};

/** The later appointment is given back in whose place this one was offered. An offer that was refused replaces none. */
export const replacement: ChangeKind<Visit, ReservationFields> = {
  name: "replacement",
  touches: "appointments",
  look: (KIV, visit) => lookAt(KIV, visit, (now) => empty(now.replaceable_resid) && !isReservationCancelled(now)),
};

type Start = Pick<ReservationFields, "start_date" | "startTime">;

/** Of the visit in whose place an earlier time is offered, for whoever refuses that time. */
export const standingVisitText = (KIV: Kiv, { start_date, startTime }: Start = {}): string =>
  start_date ? t("Wait Swap Stays", [formatAppointmentTime(KIV, start_date, startTime)]) : t("Wait Swap Later Stays");

/** An earlier time that was only offered is left to others. `later` is the visit that stands. */
export const refusal: ChangeKind<Visit & { later?: Start | undefined }, ReservationFields> = {
  name: "refusal",
  touches: "appointments",
  look: (KIV, visit) => lookAt(KIV, visit, isReservationCancelled),
  // The platform would say that the patient's appointment is cancelled.
  words: (KIV, { later }, { state }) =>
    state === "made" ? { msg: `${t("Wait Swap Refused")} ${standingVisitText(KIV, later)}` } : {},
};

/** How a visit has ended, as its doctor says. */
export const visitEnd: ChangeKind<Visit & Pick<ReservationFields, "is_pending">, ReservationFields> = {
  name: "visitEnd",
  touches: "appointments",
  look: (KIV, visit) => lookAt(KIV, visit, ({ is_pending }) => String(is_pending) === String(visit.is_pending)),
  words: (_, { is_pending }, { state }) =>
    state === "made"
      ? { msg: t(is_pending === constants.RES_NO_SHOW ? "Kiv Visit Missed Stored" : "Kiv Visit Held Stored") }
      : {},
};

/** No page of the app lists requests: whoever looks away would not know whether it was sent. */
export const requestTexts = {
  made: (): AlertOptions => ({ type: "success", msg: t("Deferred Email Success"), ignoreTimeout: true }),
  unknown: (): AlertOptions => ({ type: "warning", msg: t("Deferred Request Unanswered"), ignoreTimeout: true }),
};

/**
 * What the clinic is asked to do by itself. Nothing can be looked up that would tell whether it has arrived. Staff hear
 * for which patient it was.
 */
export const clinicRequest: ChangeKind<{ patient?: string | undefined; requests?: object[] }> = {
  name: "clinicRequest",
  look: async () => ({}),
  words(_KIV, { patient }, { state }) {
    if (state !== "made" && state !== "unknown") return {};
    const alert = requestTexts[state]();
    return patient ? { ...alert, msg: `${escapeMarkup(patient)}: ${alert.msg}` } : alert;
  },
};
