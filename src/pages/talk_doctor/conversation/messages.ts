import { constants } from "../../../core/constants.ts";
import type { Id } from "../../../core/envelope.ts";
import { formatWrittenMoment } from "../../../core/formats/written-moment.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import type { ChangeState } from "../../../core/page/open-changes.ts";
import { makeRandomID } from "../../../utilities/text.ts";
import { isSameNote, markOf, newMessage } from "../changes.ts";
import { type Conversation, sendNote, type TalkNote } from "../requests.ts";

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
  /** Nobody could tell whether it has arrived. */
  isUnsure?: boolean;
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
  const notes = issue.notes.map((note) =>
    message({ ...note, created: formatWrittenMoment(KIV, note.created) }, TALK_DOCTOR_STATUS_MESSAGE_OK),
  );

  const setStatus = (note: PageMessage, status: number) => {
    note.status = status;
    changed();
  };

  const conclude = (note: PageMessage, state: ChangeState) => {
    note.isUnsure = state === "unknown";
    setStatus(note, state === "made" ? TALK_DOCTOR_STATUS_MESSAGE_OK : TALK_DOCTOR_STATUS_MESSAGE_ERROR);
  };

  const deliver = async (note: PageMessage) => {
    const written = { writer: loggedUserId, text: markOf(note.text) };
    const isThere = (one: PageMessage) => one.status !== TALK_DOCTOR_STATUS_MESSAGE_ERROR && isSameNote(one, written);
    const before = notes.slice(0, notes.indexOf(note)).filter(isThere).length;
    const { state } = await makeChange(KIV, newMessage, {
      matter: `message:${issue.id}:${written.text}:${before}`,
      about: issue.patient || issue.resource_name,
      data: { issueid: issue.id, ...written, before },
      send: async (outcome, found) => (found ? { result: "OK" } : sendNote(KIV, note.issueid, note.text, outcome)),
      onKnown: (result) => conclude(note, result.state),
      show({ state, answer }, alert, outcome) {
        // The doctor may have closed the conversation: without the reason a person would try again and again.
        if (state === "refused" && answer) outcome.tell(alert);
      },
    });
    conclude(note, state);
  };

  return {
    notes,

    failed: () => notes.filter(({ status }) => status === TALK_DOCTOR_STATUS_MESSAGE_ERROR).map(({ text }) => text),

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
      await deliver(note);
    },
  };
}
