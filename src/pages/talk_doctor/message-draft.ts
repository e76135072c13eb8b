import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { createFreeTextDraft } from "../../shell/free-text-draft.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";

/** Returns functions that load, save and delete the draft of the next message in a conversation. */
export const createMessageDraft = (KIV: Kiv, issueid: Id) =>
  createFreeTextDraft<{ text: string }>(KIV, `talk-${issueid}`, {
    kind: KIV.isAdminLoggedIn() ? "answer" : "message",
    route: `talk_doctor/issue/${encodePathSegment(issueid)}`,
  });
