import { type Id, itemsOf } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeKind, Look } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { noteText, type Observation, sameText } from "./note.ts";
import { fetchNotes } from "./requests.ts";

/** What a doctor does to the notes of an appointment, for the ledger of changes. */

interface Notes {
  resid: Id;
  memberid: Id | null;
}

/** One of them, or the new one. */
export const noteMatter = (resid: Id, id: Id = "new"): string => `note:${resid}:${id}`;

interface Note extends Notes {
  id: Id;
  text: string;
}

async function findNote(
  KIV: Kiv,
  { resid, memberid }: Notes,
  isIt: (note: Observation) => boolean,
): Promise<Look<Observation> | undefined> {
  const answer = await fetchNotes(KIV, resid, memberid, true);
  if (answer.result !== "OK") return undefined;
  const now = itemsOf(answer.return).find(isIt);
  return { isMade: now !== undefined, now };
}

const words: ChangeKind<Notes & { text?: string }>["words"] = (_KIV, { text }, { state, answer }) => {
  if (state !== "made") return {};
  // Found out about later, when the editor may hold other words by now.
  return { msg: text && !answer ? t("KIV Note Text Stored", [escapeMarkup(noteText(text))]) : t("KIV Note Stored") };
};

export const newNote: ChangeKind<Notes & { text: string; known: string[] }, Observation> = {
  name: "newNote",
  isNew: true,
  // As long as nobody can tell whether it has arrived, what is written next corrects it.
  isSame: () => true,
  look: (KIV, data) =>
    findNote(KIV, data, (note) => !data.known.includes(String(note.observationid)) && sameText(note.body, data.text)),
  words,
};

export const changedNote: ChangeKind<Note, Observation> = {
  name: "changedNote",
  look: (KIV, data) =>
    findNote(KIV, data, (note) => String(note.observationid) === String(data.id) && sameText(note.body, data.text)),
  words,
};

export const removedNote: ChangeKind<Notes & { id: Id }, Observation> = {
  name: "removedNote",
  async look(KIV, data) {
    const found = await findNote(KIV, data, ({ observationid }) => String(observationid) === String(data.id));
    return found && { isMade: !found.isMade };
  },
  words,
};
