import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { isUserOrFamilyMember } from "../../records/link-for-other-user.ts";
import { empty } from "../../utilities/emptiness.ts";

export const isPortalFamilySelectorVisible = (KIV: Kiv): boolean =>
  KIV.config.isPortalInstance() && !empty(KIV.getLoggedUserDataField("parents")) && !KIV.isFromKEZ111();

/**
 * Returns the id of the user whose list a URL opens. In a portal with a family selector, this is the requested family
 * member. Elsewhere it is the signed-in user, because one list contains the whole family. Ids of unrelated users are
 * ignored: a link from an email or another session may contain them. For visitors and for patients from the clinic's
 * own booking page, returns the requested id.
 */
export function getListUserId(KIV: Kiv, requestedUserId: Id | undefined): Id | undefined {
  const signedInUserId = KIV.getLoggedUserId();
  if (KIV.isFromKEZ111() || signedInUserId === undefined) return requestedUserId;
  const canSelectUser = isPortalFamilySelectorVisible(KIV) && isUserOrFamilyMember(KIV, requestedUserId);
  return canSelectUser ? requestedUserId : signedInUserId;
}
