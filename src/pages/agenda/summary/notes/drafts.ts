import type { Id } from "../../../../core/envelope.ts";
import type { Kiv } from "../../../../core/kiv.ts";
import { draftNames, forgetDraft, keepDraft, readDraft } from "../../../../core/memory/drafts.ts";
import { summaryRoute } from "../../../../staff/visit-under-way.ts";
import { type ResourceNote, sameText } from "../note.ts";

const nameOf = (resid: Id, note?: Pick<ResourceNote, "id">) => `note-${resid}-${note?.id ?? "new"}`;

/** All that has been begun about an appointment. */
const namesOf = (KIV: Kiv, resid: Id): string[] => draftNames(KIV).filter((name) => name.startsWith(`note-${resid}-`));

/**
 * What stands in the editor of a note and not yet at the clinic, by the appointment and the note that it changes. `about`
 * says whose visit it is, which the page may not know any more when the words are read again.
 */
export const noteDrafts = (KIV: Kiv, resid: Id, about = () => "") => ({
  all: () => namesOf(KIV, resid).map((name) => readDraft(KIV, name) as { text?: string; about?: string }),
  forgetAll(): void {
    for (const name of namesOf(KIV, resid)) forgetDraft(KIV, name);
  },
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
    const known = [undefined, ...notes].map((note) => nameOf(resid, note));
    for (const name of namesOf(KIV, resid)) {
      const { text } = readDraft(KIV, name);
      if (known.includes(name) || !text) continue;
      this.keep([this.read(), text].filter(Boolean).join("\n"));
      forgetDraft(KIV, name);
    }
  },
  keep(text: string, note?: ResourceNote): void {
    if (text === (note?.body ?? "")) forgetDraft(KIV, nameOf(resid, note));
    else {
      const draft = { text, before: this.before(note), about: about() };
      keepDraft(KIV, nameOf(resid, note), draft, undefined, { kind: "note", route: summaryRoute(resid) });
    }
  },
  /** What stood in the note when somebody began to change it. */
  before: (note?: ResourceNote): string =>
    (readDraft(KIV, nameOf(resid, note)).before as string | undefined) ?? note?.body ?? "",
  forget: (note?: ResourceNote): void => forgetDraft(KIV, nameOf(resid, note)),
});

export type NoteDrafts = ReturnType<typeof noteDrafts>;
