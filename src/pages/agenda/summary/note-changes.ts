import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeCheck, ChangeKind } from "../../../core/page/change-tracker.ts";
import { getResponseItems, type Id } from "../../../core/platform-data.ts";
import { t } from "../../../translations/translator.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { getNotePlainText, isSameText, type Observation } from "./note.ts";
import { fetchNotes } from "./requests.ts";

/** Kinds of changes to the notes of an appointment, for the change tracker. */

interface AppointmentNotes {
  resid: Id;
  memberid: Id | null;
}

/** Returns the change tracker's subject of a note. Without an id, it is a new note. */
export const getNoteSubject = (resid: Id, id: Id = "new"): string => `note:${resid}:${id}`;

interface SavedNote extends AppointmentNotes {
  id: Id;
  text: string;
}

async function checkNote(
  KIV: Kiv,
  { resid, memberid }: AppointmentNotes,
  isMatch: (note: Observation) => boolean,
): Promise<ChangeCheck<Observation> | undefined> {
  const response = await fetchNotes(KIV, resid, memberid, true);
  if (response.result !== "OK") return undefined;
  const currentNote = getResponseItems(response.return).find(isMatch);
  return { isMade: currentNote !== undefined, currentRecord: currentNote };
}

const getAlert: ChangeKind<AppointmentNotes & { text?: string }>["getAlert"] = (
  _KIV,
  { text },
  { state, response },
) => {
  if (state !== "made") return {};
  // Quotes the saved text in the alert if the result arrives late, because the editor may contain another text by then.
  return {
    msg: text && !response ? t("KIV Note Text Stored", [escapeMarkup(getNotePlainText(text))]) : t("KIV Note Stored"),
  };
};

export const newNoteChange: ChangeKind<AppointmentNotes & { text: string; known: string[] }, Observation> = {
  name: "newNoteChange",
  createsRecord: true,
  // Treats the next new note as a correction while the result of the previous one is unknown.
  isSameChange: () => true,
  check: (KIV, data) =>
    checkNote(
      KIV,
      data,
      (note) => !data.known.includes(String(note.observationid)) && isSameText(note.body, data.text),
    ),
  getAlert,
};

export const editedNoteChange: ChangeKind<SavedNote, Observation> = {
  name: "editedNoteChange",
  check: (KIV, data) =>
    checkNote(KIV, data, (note) => String(note.observationid) === String(data.id) && isSameText(note.body, data.text)),
  getAlert,
};

export const removedNoteChange: ChangeKind<AppointmentNotes & { id: Id }, Observation> = {
  name: "removedNoteChange",
  async check(KIV, data) {
    const result = await checkNote(KIV, data, ({ observationid }) => String(observationid) === String(data.id));
    return result && { isMade: !result.isMade };
  },
  getAlert,
};
