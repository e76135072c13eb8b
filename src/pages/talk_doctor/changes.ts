import type { ChangeKind } from "../../core/page/change-tracker.ts";
import type { Id } from "../../core/platform-data.ts";
import { t } from "../../translations/translator.ts";
import { fetchDoctorIssues, isIssueClosed } from "./doctor-contacts.ts";
import { createQuestionDraft } from "./message-draft.ts";
import { fetchConversation, silentRequestContext, type TalkIssue, type TalkNote } from "./requests.ts";

/**
 * Returns a hash of a text, so that texts can be compared without saving them. What patients write to doctors must not
 * stay in browser storage.
 */
export const hashText = (text: string): number =>
  [...text.trim()].reduce((hash, character) => (Math.imul(hash, 31) + (character.codePointAt(0) ?? 0)) | 0, 0);

const getResultAlert: ChangeKind<object>["getAlert"] = (_KIV, _data, { state, response }) => {
  if (state === "made") return { msg: t("Talk Doctor Sent") };
  // `msg` may be a text or a translation key.
  return response?.msg ? { msg: t(response.msg) } : {};
};

interface NewQuestionChangeData {
  resourceid: Id;
  subjectHash: number;
  noteHash: number;
  /** Ids of the conversations that existed before the question was sent. */
  knownIssueIds: string[];
}

export const newQuestionChange: ChangeKind<NewQuestionChangeData, TalkIssue> = {
  name: "newQuestionChange",
  invalidates: "messages",
  createsRecord: true,
  isEasilyConfused: (previous, next) => String(previous.resourceid) === String(next.resourceid),
  // The change tracker only compares changes with the same `subject`. These always contain the same question, because
  // `subject` contains the hashes of its texts.
  isSameChange: () => true,
  async check(KIV, { resourceid, subjectHash, knownIssueIds }) {
    const result = await fetchDoctorIssues(KIV, resourceid, silentRequestContext);
    if (!("value" in result)) return undefined;
    const createdIssue = result.value.find(
      (issue) => hashText(issue.subject) === subjectHash && !knownIssueIds.includes(String(issue.id)),
    );
    return { isMade: createdIssue !== undefined, currentRecord: createdIssue };
  },
  // Deletes the draft only if it is still this question, because the patient may have started another one meanwhile.
  onMade(KIV, { resourceid, subjectHash, noteHash }) {
    const questionDraft = createQuestionDraft(KIV);
    const draft = questionDraft.load();
    const isSentQuestion =
      draft?.resourceid === String(resourceid) &&
      hashText(draft.subject) === subjectHash &&
      hashText(draft.note) === noteHash;
    if (isSentQuestion) questionDraft.save(undefined, undefined);
  },
  getAlert: getResultAlert,
};

interface NewMessageChangeData {
  issueid: Id;
  writerId: Id;
  textHash: number;
  /**
   * Number of earlier messages with the same text from this person in the conversation. It distinguishes the new
   * message from these.
   */
  earlierEqualCount: number;
}

export const hasSameWriterAndText = (
  note: TalkNote,
  { writerId, textHash }: Pick<NewMessageChangeData, "writerId" | "textHash">,
): boolean => String(note.senderid) === String(writerId) && hashText(note.text) === textHash;

export const newMessageChange: ChangeKind<NewMessageChangeData, TalkNote> = {
  name: "newMessageChange",
  invalidates: "messages",
  createsRecord: true,
  // Checks an earlier message of the same conversation before the next one is sent, if its result is unknown. Otherwise
  // messages could arrive in the wrong order.
  isEasilyConfused: (previous, next) => String(previous.issueid) === String(next.issueid),
  async check(KIV, message) {
    const response = await fetchConversation(KIV, message.issueid, silentRequestContext);
    if (response?.result !== "OK" || !response.return) return undefined;
    const createdNote = response.return.notes.filter((note) => hasSameWriterAndText(note, message))[
      message.earlierEqualCount
    ];
    return { isMade: createdNote !== undefined, currentRecord: createdNote };
  },
  getAlert: getResultAlert,
};

export const closedIssueChange: ChangeKind<{ resourceid: Id; id: Id }> = {
  name: "closedIssueChange",
  invalidates: "messages",
  async check(KIV, { resourceid, id }) {
    const result = await fetchDoctorIssues(KIV, resourceid, silentRequestContext);
    if (!("value" in result)) return undefined;
    return { isMade: result.value.some((issue) => String(issue.id) === String(id) && isIssueClosed(issue)) };
  },
  getAlert: (KIV, data, result, isStillOnPage) =>
    result.state === "made"
      ? { msg: t("Talk Doctor Closed Chat") }
      : (getResultAlert(KIV, data, result, isStillOnPage) ?? {}),
};
