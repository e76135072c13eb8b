import type { Id } from "../../../../core/envelope.ts";
import type { Kiv } from "../../../../core/kiv.ts";
import { forgetDraft, keepDraft, NOTE, readDraft } from "../../../../core/memory/drafts.ts";
import { type ResourceNote, sameText } from "../note.ts";

const nameOf = (resid: Id, note?: ResourceNote) => `${NOTE}${resid}-${note?.id ?? "new"}`;

/** What stands in the editor of a note and not yet at the clinic, by the appointment and the note that it changes. */
export const noteDrafts = (KIV: Kiv, resid: Id) => ({
  read: (note?: ResourceNote): string | undefined => readDraft(KIV, nameOf(resid, note)).text as string | undefined,
  /** Whoever left the page while a note was being saved did not hear that the clinic has it. */
  forgetStored(notes: ResourceNote[]): void {
    for (const stored of notes) {
      for (const note of [undefined, stored]) {
        const text = this.read(note);
        if (text !== undefined && sameText(text, stored.body)) this.forget(note);
      }
    }
  },
  /** What was to change a note that somebody has deleted meanwhile goes on as a new one. */
  keepOfDeleted(notes: ResourceNote[]): void {
    const known = ["new", ...notes.map(({ id }) => String(id))].map((id) => `${NOTE}${resid}-${id}`);
    for (const name of Object.keys(KIV.localStorage.get("drafts") ?? {})) {
      const { text } = readDraft(KIV, name);
      if (!name.startsWith(`${NOTE}${resid}-`) || known.includes(name) || !text) continue;
      this.keep([this.read(), text].filter(Boolean).join("\n"));
      forgetDraft(KIV, name);
    }
  },
  keep(text: string, note?: ResourceNote): void {
    if (text === (note?.body ?? "")) forgetDraft(KIV, nameOf(resid, note));
    else keepDraft(KIV, nameOf(resid, note), { text, before: this.before(note) });
  },
  /** What stood in the note when somebody began to change it. */
  before: (note?: ResourceNote): string =>
    (readDraft(KIV, nameOf(resid, note)).before as string | undefined) ?? note?.body ?? "",
  forget: (note?: ResourceNote): void => forgetDraft(KIV, nameOf(resid, note)),
});

export type NoteDrafts = ReturnType<typeof noteDrafts>;
