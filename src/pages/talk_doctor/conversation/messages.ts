import { constants } from "../../../core/constants.ts";
import type { Id } from "../../../core/envelope.ts";
import { formatWrittenMoment } from "../../../core/formats/written-moment.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { announceChange, awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { makeRandomID } from "../../../utilities/text.ts";
import { tellRefused } from "../controller.ts";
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

  const isOwn = ({ senderid }: TalkNote) => String(senderid) === String(loggedUserId);

  /** An earlier try may have arrived although its answer got lost: then the clinic has one more than is known here. Undefined when it cannot be read. */
  const hasArrived = async ({ text }: PageMessage, outcome?: Outcome): Promise<boolean | undefined> => {
    const same = (note: TalkNote) => isOwn(note) && note.text.trim() === text.trim();
    const delivered = notes.filter((note) => same(note) && note.status === TALK_DOCTOR_STATUS_MESSAGE_OK);
    const answer = await fetchConversation(KIV, issue.id, outcome);
    return answer?.return && answer.return.notes.filter(same).length > delivered.length;
  };

  const conclude = (note: PageMessage, isThere: boolean | undefined) => {
    note.isUnsure = isThere === undefined;
    setStatus(note, isThere ? TALK_DOCTOR_STATUS_MESSAGE_OK : TALK_DOCTOR_STATUS_MESSAGE_ERROR);
  };

  const deliver = async (note: PageMessage) => {
    const outcome = awaitOutcome(KIV, { about: issue.patient || issue.resource_name });
    const answer = await sendNote(KIV, note.issueid, note.text, outcome);
    const isUnanswered = answer?.exception === NO_ANSWER;
    const isSent = isUnanswered ? await hasArrived(note, outcome) : answer?.result === "OK";
    conclude(note, isSent);
    // The doctor may have closed the conversation: without the reason a person would try again and again.
    if (!isSent && !isUnanswered) tellRefused(outcome, answer);
    if (outcome.isHere()) return;
    // On the page the message itself says what has become of it.
    if (isSent) outcome.tell({ type: "success", msg: t("Talk Doctor Sent") });
    else if (isUnanswered) {
      outcome.tell({ type: "warning", msg: t(note.isUnsure ? "Talk Doctor Unknown" : "Talk Doctor Error") });
    }
    announceChange(KIV, "messages");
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
      const isThere = await hasArrived(note);
      // As long as nobody can tell, it is not sent a second time.
      if (isThere === false) await deliver(note);
      else conclude(note, isThere);
    },
  };
}
