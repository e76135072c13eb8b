import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeCheckResult, ChangeKind } from "../../../core/page/change-tracker.ts";
import { getResponseItems, type Id } from "../../../core/platform-data.ts";
import { t } from "../../../translations/translator.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { getNotePlainText, isSameText, type Observation } from "./note.ts";
import { fetchNotes } from "./requests.ts";

interface AppointmentAndPatientIds {
  resid: Id;
  memberid: Id | null;
}

/**
 * Returns the text that identifies a note in the change tracker. Without `id`, the text stands for the appointment's
 * new note.
 */
export const getNoteChangeSubject = (resid: Id, id: Id = "new"): string => `note:${resid}:${id}`;

interface EditedNoteChangeData extends AppointmentAndPatientIds {
  id: Id;
  text: string;
}

async function checkNoteExists(
  KIV: Kiv,
  { resid, memberid }: AppointmentAndPatientIds,
  isMatch: (note: Observation) => boolean,
): Promise<ChangeCheckResult<Observation> | undefined> {
  const response = await fetchNotes(KIV, resid, memberid, true);
  if (response.result !== "OK") return undefined;
  const currentNote = getResponseItems(response.return).find(isMatch);
  return { isMade: currentNote !== undefined, currentRecord: currentNote };
}

const getNoteChangeAlert: ChangeKind<AppointmentAndPatientIds & { text?: string }>["getAlert"] = (
  _KIV,
  { text },
  { state, response },
) => {
  if (state !== "made") return {};
  // Quotes the saved text in the alert if the result arrives late, because the editor may contain another text by then.
  return {
    msg: text && !response ? t("KIV Note Text Stored", [escapeHtml(getNotePlainText(text))]) : t("KIV Note Stored"),
  };
};

export const newNoteChange: ChangeKind<AppointmentAndPatientIds & { text: string; known: string[] }, Observation> = {
  name: "newNoteChange",
  createsRecord: true,
  // Treats every new note of an appointment as the same change while the result of the previous one is unknown, because
  // the doctor may have corrected the text before saving again.
  isSameChange: () => true,
  check: (KIV, data) =>
    checkNoteExists(
      KIV,
      data,
      (note) => !data.known.includes(String(note.observationid)) && isSameText(note.body, data.text),
    ),
  getAlert: getNoteChangeAlert,
};

export const editedNoteChange: ChangeKind<EditedNoteChangeData, Observation> = {
  name: "editedNoteChange",
  check: (KIV, data) =>
    checkNoteExists(
      KIV,
      data,
      (note) => String(note.observationid) === String(data.id) && isSameText(note.body, data.text),
    ),
  getAlert: getNoteChangeAlert,
};

export const removedNoteChange: ChangeKind<AppointmentAndPatientIds & { id: Id }, Observation> = {
  name: "removedNoteChange",
  async check(KIV, data) {
    const result = await checkNoteExists(KIV, data, ({ observationid }) => String(observationid) === String(data.id));
    return result && { isMade: !result.isMade };
  },
  getAlert: getNoteChangeAlert,
};
