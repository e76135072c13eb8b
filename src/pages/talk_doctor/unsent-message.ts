import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { unsentWords } from "../../shell/unsent.ts";
import { pathSegment } from "../../utilities/path-segment.ts";

/** What somebody has begun to write in a conversation. */
export const unsentMessage = (KIV: Kiv, issueid: Id) =>
  unsentWords<{ text: string }>(KIV, `talk-${issueid}`, {
    kind: KIV.isAdminLoggedIn() ? "answer" : "message",
    route: `talk_doctor/issue/${pathSegment(issueid)}`,
  });
