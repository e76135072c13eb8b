import type { Kiv } from "../../../../core/kiv.ts";
import type { Id } from "../../../../core/platform-data.ts";
import { deleteDraft, getDraftNames, loadDraft, saveDraft } from "../../../../core/storage/drafts.ts";
import { getDoctorAppointmentRoute } from "../../../../staff/ongoing-appointment.ts";
import { isSameText, type ResourceNote } from "../note.ts";

const getNoteDraftName = (resid: Id, note?: Pick<ResourceNote, "id">) => `note-${resid}-${note?.id ?? "new"}`;

const getNoteDraftNames = (KIV: Kiv, resid: Id): string[] =>
  getDraftNames(KIV).filter((name) => name.startsWith(`note-${resid}-`));

/**
 * Creates functions that save and load the drafts of an appointment's notes. Each draft also contains the patient and
 * time (`getSubjectName`), because the page may not be able to fetch them later.
 */
export const createNoteDraftStorage = (KIV: Kiv, resid: Id, getSubjectName = () => "") => ({
  loadAll: () =>
    getNoteDraftNames(KIV, resid).map((name) => loadDraft(KIV, name) as { text?: string; subjectName?: string }),
  deleteAll(): void {
    for (const name of getNoteDraftNames(KIV, resid)) deleteDraft(KIV, name);
  },
  load: (note?: ResourceNote): string | undefined =>
    loadDraft(KIV, getNoteDraftName(resid, note)).text as string | undefined,
  /**
   * Deletes drafts whose text the clinic has already saved. The user may have left the page before the response
   * arrived.
   */
  deleteSaved(notes: ResourceNote[]): void {
    for (const savedNote of notes) {
      for (const note of [undefined, savedNote]) {
        const text = this.load(note);
        if (text !== undefined && isSameText(text, savedNote.body)) this.delete(note);
      }
    }
  },
  /** Adds the draft of a deleted note to the draft of a new note, so that the text is not lost. */
  moveDraftsOfDeletedNotes(notes: ResourceNote[]): void {
    const currentNames = [undefined, ...notes].map((note) => getNoteDraftName(resid, note));
    for (const name of getNoteDraftNames(KIV, resid)) {
      const { text } = loadDraft(KIV, name);
      if (currentNames.includes(name) || !text) continue;
      this.save([this.load(), text].filter(Boolean).join("\n"));
      deleteDraft(KIV, name);
    }
  },
  save(text: string, note?: ResourceNote): void {
    if (text === (note?.body ?? "")) deleteDraft(KIV, getNoteDraftName(resid, note));
    else {
      const draft = { text, before: this.before(note), subjectName: getSubjectName() };
      saveDraft(KIV, getNoteDraftName(resid, note), draft, undefined, {
        kind: "note",
        route: getDoctorAppointmentRoute(resid),
      });
    }
  },
  /** Returns the note's text from before the user started to edit. */
  before: (note?: ResourceNote): string =>
    (loadDraft(KIV, getNoteDraftName(resid, note)).before as string | undefined) ?? note?.body ?? "",
  delete: (note?: ResourceNote): void => deleteDraft(KIV, getNoteDraftName(resid, note)),
});

export type NoteDraftStorage = ReturnType<typeof createNoteDraftStorage>;
