/*
 * Reads the drafts of the appointment in the summary state, joins their texts and offers to copy
 * or delete them together. The drafts are loaded again on each render, and the component renders
 * nothing once no draft with text is left. Deletion goes through `DeleteNoteDialog` first, because
 * it removes all of the appointment's note drafts at once.
 */
import { useState } from "react";
import { UiButton, UiNotice, useKiv } from "../../../../kit/index.ts";
import { t } from "../../../../translations/translator.ts";
import { copyText } from "../../../../utilities/copy-text.ts";
import { useSummaryState } from "../store.ts";
import { DeleteNoteDialog } from "./delete-note-dialog.tsx";
import { createNoteDraftStorage } from "./note-drafts.ts";

/**
 * Shows the doctor's unsaved notes of an appointment that can no longer be opened, because a colleague has taken it
 * over.
 */
export function OrphanedNoteDrafts() {
  const KIV = useKiv();
  // No `getSubjectName` is passed, because only `save` uses it and this component only loads and
  // deletes. The name shown is the one stored in the first draft.
  const drafts = createNoteDraftStorage(
    KIV,
    useSummaryState((state) => state.reservationid),
  );
  const [isCopied, setCopied] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  const unsavedDrafts = drafts.loadAll().filter(({ text }) => text);
  // Has to stay below all hooks, because React needs the same hooks in the same order on each
  // render.
  if (unsavedDrafts.length === 0) return null;
  const combinedText = unsavedDrafts.map(({ text }) => text).join("\n\n");
  const deleteDrafts = () => {
    // Also removes the drafts with empty text that the list above leaves out.
    drafts.deleteAll();
    setDeleting(false);
  };
  return (
    <section className="qv-agenda-visit__box">
      <h2 className="qv-agenda-visit__title">{t("KIV Note Left Title")}</h2>
      <p className="qv-agenda-visit__hint">{t("KIV Note Left Text")}</p>
      <p className="qv-agenda-visit__whom">{unsavedDrafts[0]?.subjectName}</p>
      <p className="qv-agenda-visit__left-note">{combinedText}</p>
      <div role="status">{isCopied && <UiNotice type="success">{t("KIV Note Copied")}</UiNotice>}</div>
      <div className="qv-agenda-visit__buttons">
        <UiButton onClick={() => void copyText(combinedText, t("KIV Copy Note")).then(setCopied)}>
          {t("KIV Copy Note")}
        </UiButton>
        <UiButton type="light" danger onClick={() => setDeleting(true)}>
          {t("KIV Delete Note Dialog Confirm Label")}
        </UiButton>
      </div>
      <DeleteNoteDialog open={isDeleting} onDelete={deleteDrafts} onCancel={() => setDeleting(false)} />
    </section>
  );
}
