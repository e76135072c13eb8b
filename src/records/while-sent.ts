import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { aboutVisit } from "./about-visit.ts";
import { beginAttempt } from "./latest-attempt.ts";
import type { Place } from "./moved-visit.ts";
import type { ReservationFields } from "./reservation-fields.ts";

/** The start of the app looks for it. */
export const CHANGE_UNDER_WAY = "change_under_way";

export interface Interrupted {
  resid: Id;
  ownerid: Id | undefined;
  about: string;
  from: Place;
  /** Where a move leads; nothing for a cancellation. */
  to?: Place;
  at: number;
}

/** Runs a cancellation, or a move. A page that is loaded anew meanwhile finds out what has become of it. */
export async function whileSent<Result>(
  KIV: Kiv,
  reservation: ReservationFields,
  run: (attempt: AbortSignal) => Promise<Result>,
  to?: Place,
): Promise<Result> {
  const { start_date, startTime, resourceid } = reservation;
  const kept = {
    resid: reservation.resid ?? "",
    ownerid: KIV.getLoggedUserId(),
    about: aboutVisit(KIV, reservation),
    from: { start_date, startTime, resourceid },
    to,
  };
  const keep = () => {
    // Nothing of it stays on the device of somebody who has signed out.
    if (KIV.getLoggedUserId() !== kept.ownerid) return;
    KIV.localStorage.set(CHANGE_UNDER_WAY, { ...kept, at: Date.now() } satisfies Interrupted);
    KIV.setLocalStorageDisposable(CHANGE_UNDER_WAY);
  };
  window.addEventListener("pagehide", keep);
  try {
    return await run(beginAttempt(reservation.resid));
  } finally {
    window.removeEventListener("pagehide", keep);
    KIV.localStorage.unset(CHANGE_UNDER_WAY);
  }
}
