import { constants } from "../../../core/constants.ts";
import { formatDateTimeFromPlatform } from "../../../core/formats/platform-date-time.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import type { ChangeState } from "../../../core/page/pending-changes.ts";
import { invalidateData } from "../../../core/page/request-context.ts";
import type { Id } from "../../../core/platform-data.ts";
import { makeRandomID } from "../../../utilities/text.ts";
import { hashText, hasSameWriterAndText, newMessageChange } from "../changes.ts";
import { type Conversation, sendNote, type TalkNote } from "../requests.ts";

const { TALK_DOCTOR_STATUS_MESSAGE_OK, TALK_DOCTOR_STATUS_MESSAGE_LOADING, TALK_DOCTOR_STATUS_MESSAGE_ERROR } =
  constants;

export interface MessageWithStatus extends TalkNote {
  /** 0: delivered, 1: being sent, 2: failed. */
  status: number;
  /** Id on this page, which finds the message again when its response arrives. */
  fake_id: string;
  loggedUserId: Id;
  issueid: Id;
  error: null;
  /** True if it is not known whether the message has arrived. */
  isUnsure?: boolean;
}

/** Manages the messages of a conversation, in their order. Calls `onChange` whenever the state of a message changes. */
export function createMessageController(KIV: Kiv, issue: Conversation, onChange: () => void) {
  const loggedUserId = KIV.getLoggedUserId() ?? "";
  const createMessage = (note: TalkNote, status: number): MessageWithStatus => ({
    ...note,
    status,
    fake_id: makeRandomID(),
    loggedUserId,
    issueid: issue.id,
    error: null,
  });
  const createDeliveredMessage = (note: TalkNote) =>
    createMessage({ ...note, created: formatDateTimeFromPlatform(KIV, note.created) }, TALK_DOCTOR_STATUS_MESSAGE_OK);
  const notes = issue.notes.map(createDeliveredMessage);
  const getNoteIdentity = ({ text }: TalkNote) => ({ writerId: loggedUserId, textHash: hashText(text) });
  const isOwn = ({ senderid }: TalkNote) => String(senderid) === String(loggedUserId);
  const isOther = (note: TalkNote) => !isOwn(note);
  const isFailed = ({ status }: MessageWithStatus) => status === TALK_DOCTOR_STATUS_MESSAGE_ERROR;
  const getDeliveredNotes = () => notes.filter((note) => !isFailed(note));

  const setStatus = (note: MessageWithStatus, status: number) => {
    note.status = status;
    onChange();
  };

  const applyResult = (note: MessageWithStatus, state: ChangeState) => {
    note.isUnsure = state === "unknown";
    setStatus(note, state === "made" ? TALK_DOCTOR_STATUS_MESSAGE_OK : TALK_DOCTOR_STATUS_MESSAGE_ERROR);
  };

  const submitNote = async (note: MessageWithStatus) => {
    const identity = getNoteIdentity(note);
    const isEqualDelivered = (other: MessageWithStatus) => !isFailed(other) && hasSameWriterAndText(other, identity);
    const earlierEqualCount = notes.slice(0, notes.indexOf(note)).filter(isEqualDelivered).length;
    const { state } = await submitChange(KIV, newMessageChange, {
      subject: `message:${issue.id}:${identity.textHash}:${earlierEqualCount}`,
      subjectName: issue.patient || issue.resource_name,
      data: { issueid: issue.id, ...identity, earlierEqualCount },
      send: async (requestContext, existingRecord) =>
        existingRecord ? { result: "OK" } : sendNote(KIV, note.issueid, note.text, requestContext),
      onOutcomeKnown: (result) => applyResult(note, result.state),
      show({ state, response }, alert, requestContext) {
        if (state !== "refused" || !response) return;
        // Shows the reason for the refusal, for example that the doctor has closed the conversation. Otherwise the user
        // would retry again and again.
        requestContext.notify(alert);
        invalidateData(KIV, "messages");
      },
    });
    applyResult(note, state);
  };

  return {
    notes,

    getFailedTexts: () => notes.filter(isFailed).map(({ text }) => text),

    /** Returns the messages that are not on the page yet. `allNotes` is the whole conversation. */
    getNewNotes: (allNotes: readonly TalkNote[]): TalkNote[] =>
      [isOwn, isOther].flatMap((isFromWriter) =>
        allNotes.filter(isFromWriter).slice(getDeliveredNotes().filter(isFromWriter).length),
      ),

    /**
     * Replaces the delivered messages with those from the platform, and keeps the failed ones below them. If the latest
     * message was sent from this page, it keeps the label "sent".
     */
    updateNotes(allNotes: readonly TalkNote[]): void {
      const [latestShown, latestStored] = [getDeliveredNotes().at(-1), allNotes.at(-1)];
      const messages = allNotes.map(createDeliveredMessage);
      const isSentFromHere =
        latestShown?.created === null &&
        latestStored &&
        hasSameWriterAndText(latestStored, getNoteIdentity(latestShown));
      if (isSentFromHere) messages.splice(-1, 1, latestShown);
      notes.splice(0, notes.length, ...messages, ...notes.filter(isFailed));
    },

    async send(text: string): Promise<void> {
      const note = createMessage({ text, senderid: loggedUserId, created: null }, TALK_DOCTOR_STATUS_MESSAGE_LOADING);
      notes.push(note);
      onChange();
      await submitNote(note);
    },

    async resend(fakeId: string | null): Promise<void> {
      const note = notes.find(({ fake_id }) => fake_id === fakeId);
      if (!note || !isFailed(note)) return;
      setStatus(note, TALK_DOCTOR_STATUS_MESSAGE_LOADING);
      await submitNote(note);
    },
  };
}
