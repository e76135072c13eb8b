import { constants } from "../../../core/constants.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { makeRandomID } from "../../../utilities/text.ts";
import { type Conversation, fetchConversation, sendNote, type TalkNote } from "../requests.ts";

const { TALK_DOCTOR_STATUS_MESSAGE_OK, TALK_DOCTOR_STATUS_MESSAGE_LOADING, TALK_DOCTOR_STATUS_MESSAGE_ERROR } =
  constants;

export interface PageMessage extends TalkNote {
  /** 0 delivered, 1 being sent, 2 failed. */
  status: number;
  /** Finds the message again when its answer comes. */
  fake_id: string;
  loggedUserId: Id;
  issueid: Id;
  error: null;
}

/** The messages of the open conversation, in their order. `changed` runs whenever one of them has another state. */
export function conversationMessages(KIV: Kiv, issue: Conversation, changed: () => void) {
  const loggedUserId = KIV.getLoggedUserId() ?? "";
  const message = (note: TalkNote, status: number): PageMessage => ({
    ...note,
    status,
    fake_id: makeRandomID(),
    loggedUserId,
    issueid: issue.id,
    error: null,
  });
  const notes = issue.notes.map((note) => message(note, TALK_DOCTOR_STATUS_MESSAGE_OK));

  const setStatus = (note: PageMessage, status: number) => {
    note.status = status;
    changed();
  };

  const isOwn = ({ senderid }: TalkNote) => String(senderid) === String(loggedUserId);

  /** An earlier try may have arrived although its answer got lost: then the clinic has one more than is known here. */
  const hasArrived = async ({ text }: PageMessage): Promise<boolean> => {
    const same = (note: TalkNote) => isOwn(note) && note.text.trim() === text.trim();
    const delivered = notes.filter((note) => same(note) && note.status === TALK_DOCTOR_STATUS_MESSAGE_OK);
    const answer = await fetchConversation(KIV, issue.id);
    return (answer?.return?.notes.filter(same).length ?? 0) > delivered.length;
  };

  const deliver = async (note: PageMessage) => {
    const answer = await sendNote(KIV, note.issueid, note.text);
    setStatus(note, answer?.result === "OK" ? TALK_DOCTOR_STATUS_MESSAGE_OK : TALK_DOCTOR_STATUS_MESSAGE_ERROR);
  };

  return {
    notes,

    async send(text: string): Promise<void> {
      const note = message({ text, senderid: loggedUserId, created: null }, TALK_DOCTOR_STATUS_MESSAGE_LOADING);
      notes.push(note);
      changed();
      await deliver(note);
    },

    async sendAgain(fakeId: string | null): Promise<void> {
      const note = notes.find(({ fake_id }) => fake_id === fakeId);
      if (note?.status !== TALK_DOCTOR_STATUS_MESSAGE_ERROR) return;
      setStatus(note, TALK_DOCTOR_STATUS_MESSAGE_LOADING);
      if (await hasArrived(note)) setStatus(note, TALK_DOCTOR_STATUS_MESSAGE_OK);
      else await deliver(note);
    },
  };
}
