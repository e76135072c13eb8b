import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { ANSWER, TALK_MESSAGE } from "../../core/memory/drafts.ts";
import { unsentWords } from "../../shell/unsent.ts";

/** What somebody has begun to write in a conversation. */
export const unsentMessage = (KIV: Kiv, issueid: Id) =>
  unsentWords<{ text: string }>(KIV, `${KIV.isAdminLoggedIn() ? ANSWER : TALK_MESSAGE}${issueid}`);
