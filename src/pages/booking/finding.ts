import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { ChangeKind } from "../../core/page/ledger.ts";
import { t } from "../../phrases/translator.ts";
import { patientOf } from "../../records/reservation-patient.ts";
import { isReservationActive } from "../../records/reservation-status.ts";
import { isSameStart } from "../../utilities/clock.ts";
import { inOneWindow } from "../../utilities/one-window.ts";
import { pause } from "../../utilities/pending.ts";
import { isForService } from "../../visit/slot.ts";
import type { AvailabilitiesState } from "../../visit/store/index.ts";
import { isSentBefore, noteTold, patientOfSent, type SentBooking } from "./kept-booking.ts";
import { type BookedReservation, findReservations, type ReservationRequest } from "./requests.ts";

/** The list may hold the visits of the whole family. */
const isBookedAs = (KIV: Kiv, request: ReservationRequest, found: BookedReservation): boolean =>
  isReservationActive(found) &&
  isSameStart(found, request) &&
  String(patientOf(KIV, found)) === String(request.userid) &&
  String(found.resourceid) === String(request.resourceid) &&
  isForService(KIV, found, request);

/** Files do not outlast a reload of the page. */
export const foundText = (visits: object, areFilesLost: boolean | undefined): string =>
  [
    t(Object.keys(visits).length > 1 ? "Kiv Bookings Found" : "Kiv Booking Found"),
    ...(areFilesLost ? [t("KIV Summary Upload Document Error")] : []),
  ].join(" ");

/** Doctors may book with colleagues, whose appointments no list shows them. */
export const isWithColleague = (KIV: Kiv, { requests }: Pick<AvailabilitiesState, "requests">): boolean =>
  KIV.isResourceLoggedIn() &&
  Object.values(requests ?? {}).some(({ resourceid }) => String(resourceid) !== String(KIV.getLoggedUserId()));

type Requests = Record<string, ReservationRequest>;

/** Longest wait for another window, in milliseconds. */
const PATIENCE = 10_000;

const lockOf = (requests: Requests) => `booking/${patientOfSent({ requests })}`;

/** Sends a booking. Other windows look for it only when that is over. */
export const sendAlone = <Answer>(requests: Requests, send: () => Promise<Answer>): Promise<Answer> =>
  inOneWindow(lockOf(requests), send, PATIENCE);

/** Whether no other window is sending a booking for this patient any more. */
const isSent = (requests: Requests): Promise<boolean> =>
  Promise.race([inOneWindow(lockOf(requests), async () => true), pause(PATIENCE).then(() => false)]);

/** Whether nobody has heard of it, once no other window is sending for this patient any more. */
export async function staysUnanswered(KIV: Kiv, { requests }: SentBooking): Promise<boolean> {
  await isSent(requests);
  return isSentBefore(KIV, { requests });
}

/** The appointments that the requests have led to; empty unless each has, nothing when the platform cannot be asked. */
export async function findBooked(
  KIV: Kiv,
  requests: Requests,
): Promise<[slotId: string, BookedReservation][] | undefined> {
  const isOver = await isSent(requests);
  const found: [string, BookedReservation][] = [];
  for (const [slotId, request] of Object.entries(requests)) {
    const list = await findReservations(KIV, request.userid as Id, String(request.start_date));
    if (!list) return undefined;
    const booked = list.find((one) => isBookedAs(KIV, request, one));
    if (!booked) return isOver ? [] : undefined;
    found.push([slotId, booked]);
  }
  return found;
}

export type Booked = Awaited<ReturnType<typeof findBooked>>;

/** "unseen": with a colleague, whose list this doctor cannot look at. */
type Ending = "unknown" | "unseen" | "booked" | "refused" | "missing";

/** What has become of a booking without a certain answer, by what the list of appointments holds of it. */
export function endingOf(found: Booked, isRefused: boolean, isWithColleague: boolean): Ending {
  if (!found) return "unknown";
  if (found.length > 0) return "booked";
  if (isRefused) return "refused";
  return isWithColleague ? "unseen" : "missing";
}

/** Whoever leaves a kiosk hears of it nowhere else. */
export const unansweredText = (KIV: Kiv, booking: Parameters<typeof isWithColleague>[1]): string => {
  if (isWithColleague(KIV, booking)) return t("Kiv Booking With Colleague");
  return t(KIV.isKioskKiv() ? "Kiosk Booking Unanswered" : "Kiv Booking Unanswered");
};

/** For the ledger of changes, which finds out about a booking whose summary was left, or loaded anew. */
export const sentBooking: ChangeKind<SentBooking, Booked> = {
  name: "sentBooking",
  touches: "appointments",
  isNew: true,
  async look(KIV, { requests }) {
    const now = await findBooked(KIV, requests);
    if (!now) return undefined;
    return now.length === 0 && isWithColleague(KIV, { requests }) ? {} : { isMade: now.length > 0, now };
  },
  words: (KIV, { requests, hasFiles }, { state }) =>
    ({
      unknown: { msg: unansweredText(KIV, { requests }) },
      made: { msg: foundText(requests, hasFiles), ...(hasFiles && { type: "warning" as const }) },
      notMade: { msg: t("Kiv Booking Not Made") },
    })[state as "made"] ?? {},
  onMade: noteTold,
};
