import type { Kiv } from "../core/kiv.ts";
import { announceChange } from "../core/page/outcome.ts";
import { askForSession } from "../core/session/phone-session.ts";
import { lookUpOwner } from "../records/user-requests.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { pickKeys } from "../utilities/record-keys.ts";

/** What may be changed on another device, or by the clinic. What the session rests on stays as the sign-in has said it. */
const DETAILS = [
  "fname",
  "social_name",
  "lname",
  "lname2",
  "lname_2",
  "birthday",
  "phone",
  "email",
  "address",
  "street_number",
  "cp",
  "city",
  "province",
  "parents",
  "parents_info",
] as const;

/** The own details, with the family, belong to no page: every page finds them with the signed-in person. */
export async function rereadOwnDetails(KIV: Kiv): Promise<boolean> {
  if (!KIV.isLoggedIn() || KIV.isAdminLoggedIn() || KIV.isOneTimeUser()) return true;
  const known = () => JSON.stringify(pickKeys(KIV.getLoggedUserData(), DETAILS));
  const before = known();
  const own = await lookUpOwner(KIV);
  // The phone keeps the app for days, and nobody should wait for a new session once they do something.
  if (!own && isMobileApp()) await askForSession(KIV);
  // What was saved meanwhile is newer.
  if (!own || known() !== before) return false;
  KIV.updateLoggedUserData(pickKeys(own, DETAILS));
  if (known() !== before) announceChange(KIV, "family");
  return true;
}
