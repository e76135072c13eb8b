import type { Kiv } from "../../core/kiv.ts";
import { isUnverified } from "../../core/session/pending-verification.ts";
import { filterMessagesByChannel, getReadNotificationCount, getUserMessages } from "../../records/messages.ts";

/**
 * Fetches and saves the number of unread push messages. Returns undefined if the messages could not be fetched. Returns
 * 0 without a request while the user may not see messages, for example before the contact is confirmed.
 */
export async function fetchUnreadMessageCount(KIV: Kiv): Promise<number | undefined> {
  const userid = KIV.getLoggedUserId();
  const isNotValidated = KIV.isValidationEnabled() && !KIV.isLoggedUserValidated();
  if (userid === undefined || KIV.isAuthModeEnabled() || isNotValidated || isUnverified(KIV)) return 0;
  const messages = await getUserMessages(KIV, userid, true).catch(() => undefined);
  // Ignores the response if another user has signed in before it arrived.
  if (!messages || KIV.getLoggedUserId() !== userid) return undefined;
  const count = filterMessagesByChannel(messages, "push").length - getReadNotificationCount(KIV);
  KIV.localStorage.set("unreadNotifications", count);
  return count;
}
