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
  if (KIV.localStorage.get("requestUsedFor")?.request !== requestOf(KIV)) keepRequestFor(KIV, patient as Id);
}

/** Another patient is booked for without it. */
export function isRequestOfOther(KIV: Kiv, patient: unknown): boolean {
  if (!KIV.isAdminLoggedIn() || empty(patient) || !requestOf(KIV)) return false;
  const first = KIV.localStorage.get("requestUsedFor");
  return first?.request === requestOf(KIV) && String(first.userid) !== String(patient);
}
