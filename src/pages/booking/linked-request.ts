import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { empty } from "../../utilities/emptiness.ts";

/** The request that the clinic's link has opened the app with. */
const requestOf = ({ querystring: { booking_requestid, lead_id } }: Kiv): string =>
  [booking_requestid, lead_id].filter((id) => !empty(id)).join("/");

/** Answers with the patient whom it was used for until now. */
export function keepRequestFor(KIV: Kiv, userid: Id): Id | undefined {
  const before = KIV.localStorage.get("requestUsedFor")?.userid;
  KIV.localStorage.set("requestUsedFor", { request: requestOf(KIV), userid });
  return before;
}

/** The first patient whom staff choose for a request is the one who has made it, unless they say otherwise. */
export function noteRequestedFor(KIV: Kiv, patient: Id | null): void {
  if (!KIV.isAdminLoggedIn() || empty(patient) || !requestOf(KIV)) return;
  if (empty(usedFor(KIV))) keepRequestFor(KIV, patient as Id);
}

const usedFor = (KIV: Kiv): Id | undefined => {
  const first = KIV.localStorage.get("requestUsedFor");
  return first?.request === requestOf(KIV) ? first.userid : undefined;
};

/** Another patient is booked for without it. */
export function isRequestOfOther(KIV: Kiv, patient: unknown): boolean {
  const first = usedFor(KIV);
  return (
    KIV.isAdminLoggedIn() && requestOf(KIV) !== "" && ![first, patient].some(empty) && String(first) !== String(patient)
  );
}

/** An earlier caller's booking may be answered while staff are busy with the request of the next one. */
export const isRequestAnswered = (KIV: Kiv, patient: unknown): boolean =>
  !KIV.isAdminLoggedIn() || !requestOf(KIV) || String(usedFor(KIV)) === String(patient);
