import type { Kiv } from "../../core/kiv.ts";
import { isUnproven } from "../../core/session/owed-proof.ts";
import { countReadNotifications, filterMessagesByChannel, getUserMessages } from "../../records/messages.ts";

/** How many messages to the phone nobody has seen yet; nothing when that cannot be told. */
export async function countUnread(KIV: Kiv): Promise<number | undefined> {
  const userid = KIV.getLoggedUserId();
  const isUnvalidated = KIV.isValidationEnabled() && !KIV.isLoggedUserValidated();
  if (userid === undefined || KIV.isAuthModeEnabled() || isUnvalidated || isUnproven(KIV)) return 0;
  const messages = await getUserMessages(KIV, userid, true).catch(() => undefined);
  // The answer may come after somebody else has signed in.
  if (!messages || KIV.getLoggedUserId() !== userid) return undefined;
  const count = filterMessagesByChannel(messages, "push").length - countReadNotifications(KIV);
  KIV.localStorage.set("unreadNotifications", count);
  return count;
}
