import { constants } from "../../../core/constants.ts";
import type { Id } from "../../../core/envelope.ts";
import { formatWrittenMoment } from "../../../core/formats/written-moment.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import type { ChangeState } from "../../../core/page/open-changes.ts";
import { announceChange } from "../../../core/page/outcome.ts";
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
  const storedMessage = (note: TalkNote) =>
    message({ ...note, created: formatWrittenMoment(KIV, note.created) }, TALK_DOCTOR_STATUS_MESSAGE_OK);
  const notes = issue.notes.map(storedMessage);
  const written = ({ text }: TalkNote) => ({ writer: loggedUserId, text: markOf(text) });
  const isOwn = ({ senderid }: TalkNote) => String(senderid) === String(loggedUserId);
  const isOther = (note: TalkNote) => !isOwn(note);
  const isFailed = ({ status }: PageMessage) => status === TALK_DOCTOR_STATUS_MESSAGE_ERROR;
  const delivered = () => notes.filter((note) => !isFailed(note));

  const setStatus = (note: PageMessage, status: number) => {
    note.status = status;
    changed();
  };

  const conclude = (note: PageMessage, state: ChangeState) => {
    note.isUnsure = state === "unknown";
    setStatus(note, state === "made" ? TALK_DOCTOR_STATUS_MESSAGE_OK : TALK_DOCTOR_STATUS_MESSAGE_ERROR);
  };

  const deliver = async (note: PageMessage) => {
    const own = written(note);
    const isThere = (one: PageMessage) => !isFailed(one) && isSameNote(one, own);
    const before = notes.slice(0, notes.indexOf(note)).filter(isThere).length;
    const { state } = await makeChange(KIV, newMessage, {
      matter: `message:${issue.id}:${own.text}:${before}`,
      about: issue.patient || issue.resource_name,
      data: { issueid: issue.id, ...own, before },
      send: async (outcome, found) => (found ? { result: "OK" } : sendNote(KIV, note.issueid, note.text, outcome)),
      onKnown: (result) => conclude(note, result.state),
      show({ state, answer }, alert, outcome) {
        if (state !== "refused" || !answer) return;
        // The doctor may have closed the conversation: without the reason a person would try again and again.
        outcome.tell(alert);
        announceChange(KIV, "messages");
      },
    });
    conclude(note, state);
  };

  return {
    notes,

    failed: () => notes.filter(isFailed).map(({ text }) => text),

    /** What is new among the notes of the conversation as they are now. */
    newIn: (fresh: readonly TalkNote[]): TalkNote[] =>
      [isOwn, isOther].flatMap((byWriter) => fresh.filter(byWriter).slice(delivered().filter(byWriter).length)),

    /** Takes them over; what did not arrive stays below. The latest message, when it was sent from here, still says so. */
    receive(fresh: readonly TalkNote[]): void {
      const [latest, newest] = [delivered().at(-1), fresh.at(-1)];
      const stored = fresh.map(storedMessage);
      const isSent = latest?.created === null && newest && isSameNote(newest, written(latest));
      if (isSent) stored.splice(-1, 1, latest);
      notes.splice(0, notes.length, ...stored, ...notes.filter(isFailed));
    },

    async send(text: string): Promise<void> {
      const note = message({ text, senderid: loggedUserId, created: null }, TALK_DOCTOR_STATUS_MESSAGE_LOADING);
      notes.push(note);
      changed();
      await deliver(note);
    },

    async sendAgain(fakeId: string | null): Promise<void> {
      const note = notes.find(({ fake_id }) => fake_id === fakeId);
      if (!note || !isFailed(note)) return;
      setStatus(note, TALK_DOCTOR_STATUS_MESSAGE_LOADING);
      await deliver(note);
    },
  };
}
