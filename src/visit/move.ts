/*
 * Describes moving an appointment as a kind of change: what is noted of it, how to find out
 * whether it has happened, and what to tell about it. `movedVisit` makes the note from the old
 * appointment and the new place; `look` compares that place with the appointment as it stands, and
 * `words` chooses the message from the state, the answer and what was found.
 */
import type { ResponseEnvelope } from "../core/envelope.ts";
import type { WindowValues } from "../core/memory/remembered.ts";
import type { ChangeKind } from "../core/page/ledger.ts";
import { t } from "../phrases/translator.ts";
import { visitName } from "../records/about-visit.ts";
import { type Place, standsAt, toldWithNewTime, whyNotMoved } from "../records/moved-visit.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { lookAt, type Visit } from "../records/visit-changes.ts";
import { pickKeys } from "../utilities/record-keys.ts";
import { SLOT_IS_GONE } from "./slot.ts";

export interface Moved extends Visit {
  /** The appointment as it was, for its name. */
  from: ReservationFields;
  to: Place;
}

export interface MovedAnswer extends ResponseEnvelope {
  additional_return?: {
    reservations?: Record<string, (ReservationFields & { msg?: string }) | undefined>;
    checkin?: WindowValues["last_reservation_modified_checkin_configs"];
    kiv_configurations?: WindowValues["last_reservation_modified_kiv_configurations"];
  };
}

const named = ["typologyTitle", "activity_web_title", "activityTitle", "memberid", "portal_memberid"] as const;
const whose = ["social_name", "fname", "lname", "lname2", "lname_2", "birthday"] as const;
const where = ["start_date", "startTime", "resourceid"] as const;

/**
 * Only the listed fields of the old appointment are kept, enough to name it and tell its former
 * time.
 */
export const movedVisit = (from: ReservationFields, to: Place): Moved => ({
  resid: from.resid ?? "",
  from: pickKeys(from, [...named, ...whose, ...where]),
  to,
});

export const move: ChangeKind<Moved, ReservationFields> = {
  name: "move",
  touches: "appointments",
  look: (KIV, visit) => lookAt(KIV, visit, (now) => standsAt(now, visit.to)),
  words(KIV, { resid, from, to }, { state, answer, now }, isHere) {
    // This comes first: where the appointment itself is known, it explains more than the answer's
    // exception.
    if (state === "notMade" && now) return { msg: whyNotMoved(KIV, now, from) };
    if (SLOT_IS_GONE.includes(answer?.exception)) return { type: "warning", msg: t("Kiv Slot Already Taken") };
    if (state !== "made") return {};
    // The answer lists reservations by id, and this one may be missing from it.
    const moved = (answer as MovedAnswer | undefined)?.additional_return?.reservations?.[resid];
    // Later sources win: the old data, then the chosen place, then what was found, then the
    // platform's answer.
    const visit = { ...from, ...to, ...now, ...moved };
    const own = t(KIV.isAdminLoggedIn() ? "Kiv Admin Move Arrived" : "Kiv Move Arrived");
    // The reservation's own message goes before the general one, and the translated phrase is used
    // when both are empty.
    const msg = moved?.msg || answer?.msg || own;
    // Staff come back to a list of many.
    const isSeen = isHere && !KIV.isAdminLoggedIn();
    return { msg: isSeen ? msg : toldWithNewTime(KIV, visit, msg), name: visitName(KIV, visit) };
  },
};
