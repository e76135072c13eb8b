import type { Id } from "../../core/envelope.ts";
import type { ChangeKind } from "../../core/page/ledger.ts";
import { t } from "../../phrases/translator.ts";
import { isClosed, loadOwnIssues } from "./contacts.ts";
import { fetchConversation, type TalkIssue, type TalkNote, unasked } from "./requests.ts";

/** What patients and doctors write to each other, for the ledger of changes. */

/** Tells texts apart without holding them: what patients say to doctors is written to no store. */
export const markOf = (text: string): number =>
  [...text.trim()].reduce((mark, character) => (Math.imul(mark, 31) + (character.codePointAt(0) ?? 0)) | 0, 0);

const words: ChangeKind<object>["words"] = (_KIV, _data, { state, answer }) => {
  if (state === "made") return { msg: t("Talk Doctor Sent") };
  // The platform's reason may be a text or the key of one.
  return answer?.msg ? { msg: t(answer.msg) } : {};
};

interface NewQuestion {
  resourceid: Id;
  subject: number;
  /** The conversations that were there before. */
  known: string[];
}

export const newQuestion: ChangeKind<NewQuestion, TalkIssue> = {
  name: "newQuestion",
  touches: "messages",
  isNew: true,
  isBeside: (before, now) => String(before.resourceid) === String(now.resourceid),
  // Its matter is what was written.
  isSame: () => true,
  async look(KIV, { resourceid, subject, known }) {
    const read = await loadOwnIssues(KIV, resourceid, unasked);
    if (!("value" in read)) return undefined;
    const now = read.value.find((one) => markOf(one.subject) === subject && !known.includes(String(one.id)));
    return { isMade: now !== undefined, now };
  },
  words,
};

interface NewMessage {
  issueid: Id;
  writer: Id;
  text: number;
  /** How often the same was written there before. */
  before: number;
}

export const isSameNote = (note: TalkNote, { writer, text }: Pick<NewMessage, "writer" | "text">): boolean =>
  String(note.senderid) === String(writer) && markOf(note.text) === text;

export const newMessage: ChangeKind<NewMessage, TalkNote> = {
  name: "newMessage",
  touches: "messages",
  isNew: true,
  // They arrive in the order in which they were written.
  isBeside: (before, now) => String(before.issueid) === String(now.issueid),
  async look(KIV, message) {
    const answer = await fetchConversation(KIV, message.issueid, unasked);
    if (answer?.result !== "OK" || !answer.return) return undefined;
    const now = answer.return.notes.filter((note) => isSameNote(note, message))[message.before];
    return { isMade: now !== undefined, now };
  },
  words,
};

export const closedIssue: ChangeKind<{ resourceid: Id; id: Id }> = {
  name: "closedIssue",
  touches: "messages",
  async look(KIV, { resourceid, id }) {
    const read = await loadOwnIssues(KIV, resourceid, unasked);
    if (!("value" in read)) return undefined;
    return { isMade: read.value.some((issue) => String(issue.id) === String(id) && isClosed(issue)) };
  },
  words: (KIV, data, result, isHere) =>
    result.state === "made" ? { msg: t("Talk Doctor Closed Chat") } : (words(KIV, data, result, isHere) ?? {}),
};
