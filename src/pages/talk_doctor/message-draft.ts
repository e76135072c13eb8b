import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { createFreeTextDraft } from "../../shell/free-text-draft.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";

export type QuestionDraft = Record<"resourceid" | "resourceName" | "subject" | "note", string>;

/** Returns functions that load, save and delete the draft of a new question to a doctor. */
export const createQuestionDraft = (KIV: Kiv) =>
  createFreeTextDraft<QuestionDraft>(KIV, "first-message", { kind: "message", route: "talk_doctor/start" });

/** Returns functions that load, save and delete the draft of the next message in a conversation. */
export const createMessageDraft = (KIV: Kiv, issueid: Id) =>
  createFreeTextDraft<{ text: string }>(KIV, `talk-${issueid}`, {
    kind: KIV.isAdminLoggedIn() ? "answer" : "message",
    route: `talk_doctor/issue/${encodePathSegment(issueid)}`,
  });
