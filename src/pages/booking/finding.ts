import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { ChangeKind } from "../../core/page/ledger.ts";
import { t } from "../../phrases/translator.ts";
import { patientOf } from "../../records/reservation-patient.ts";
import { isReservationActive } from "../../records/reservation-status.ts";
import { startsWith } from "../../utilities/clock.ts";
import type { AvailabilitiesState } from "../../visit/store/index.ts";
import { type BookedReservation, findReservations, type ReservationRequest } from "./requests.ts";

/** The list may hold the visits of the whole family. */
const isBookedAs = (KIV: Kiv, request: ReservationRequest, found: BookedReservation): boolean =>
  isReservationActive(found) &&
  startsWith(found, request) &&
  String(patientOf(KIV, found)) === String(request.userid) &&
  (["activityid", "resourceid"] as const).every((name) => String(found[name]) === String(request[name]));

/** Doctors may book with colleagues, whose appointments no list shows them. */
export const isWithColleague = (KIV: Kiv, { requests }: Pick<AvailabilitiesState, "requests">): boolean =>
  KIV.isResourceLoggedIn() &&
  Object.values(requests ?? {}).some(({ resourceid }) => String(resourceid) !== String(KIV.getLoggedUserId()));

/** The appointments that the requests have led to; empty unless each has, nothing when the platform cannot be asked. */
export async function findBooked(
  KIV: Kiv,
  requests: Record<string, ReservationRequest>,
): Promise<[slotId: string, BookedReservation][] | undefined> {
  const found: [string, BookedReservation][] = [];
  for (const [slotId, request] of Object.entries(requests)) {
    const list = await findReservations(KIV, request.userid as Id, String(request.start_date));
    if (!list) return undefined;
    const booked = list.find((one) => isBookedAs(KIV, request, one));
    if (!booked) return [];
    found.push([slotId, booked]);
  }
  return found;
}

type Requests = Record<string, ReservationRequest>;
export type Booked = Awaited<ReturnType<typeof findBooked>>;

/** For the ledger of changes, which finds out about a booking that its summary has been left with. */
export const sentBooking: ChangeKind<{ requests: Requests }, Booked> = {
  name: "book",
  touches: "appointments",
  isNew: true,
  async look(KIV, { requests }) {
    const now = await findBooked(KIV, requests);
    if (!now) return undefined;
    return now.length === 0 && isWithColleague(KIV, { requests }) ? {} : { isMade: now.length > 0, now };
  },
  words: (KIV, { requests }, { state }) =>
    ({
      ...(isWithColleague(KIV, { requests }) && { unknown: { msg: t("Kiv Booking With Colleague") } }),
      made: { msg: t(Object.keys(requests).length > 1 ? "Kiv Bookings Found" : "Kiv Booking Found") },
      notMade: { msg: t("Kiv Booking Not Made") },
    })[state as "made"] ?? {},
};
