/*
 * Gathers the unsaved note texts of one visit into a single block that can be copied or deleted,
 * and renders nothing if there are none. The texts are read from the device's drafts on each
 * render, not held in state. The line that says whose visit it is comes from the first draft.
 */
import { useState } from "react";
import { UiButton, UiNotice, useKiv } from "../../../../kit/index.ts";
import { t } from "../../../../phrases/translator.ts";
import { copyText } from "../../../../utilities/copy-text.ts";
import { useSummary } from "../store.ts";
import { DeleteNoteQuestion } from "./delete-question.tsx";
import { noteDrafts } from "./drafts.ts";

/** What a doctor has begun to write about a visit that does not open any more, since a colleague has it now. */
export function LeftNotes() {
  const KIV = useKiv();
  const drafts = noteDrafts(
    KIV,
    useSummary((state) => state.reservationid),
  );
  const [isCopied, setCopied] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  // Leaves out drafts with an empty text, such as that of a note whose words were all erased.
  const begun = drafts.all().filter(({ text }) => text);
  if (begun.length === 0) return null;
  const words = begun.map(({ text }) => text).join("\n\n");
  const remove = () => {
    // Drafts are no React state, so it is the `setDeleting` below that renders again, finds
    // nothing left and makes the section disappear.
    drafts.forgetAll();
    setDeleting(false);
  };
  return (
    <section className="qv-agenda-visit__box">
      <h2 className="qv-agenda-visit__title">{t("KIV Note Left Title")}</h2>
      <p className="qv-agenda-visit__hint">{t("KIV Note Left Text")}</p>
      <p className="qv-agenda-visit__whom">{begun[0]?.about}</p>
      <p className="qv-agenda-visit__left-note">{words}</p>
      <div role="status">{isCopied && <UiNotice type="success">{t("KIV Note Copied")}</UiNotice>}</div>
      <div className="qv-agenda-visit__buttons">
        <UiButton onClick={() => void copyText(words, t("KIV Copy Note")).then(setCopied)}>
          {t("KIV Copy Note")}
        </UiButton>
        <UiButton type="light" danger onClick={() => setDeleting(true)}>
          {t("KIV Delete Note Dialog Confirm Label")}
        </UiButton>
      </div>
      <DeleteNoteQuestion open={isDeleting} onDelete={remove} onKeep={() => setDeleting(false)} />
    </section>
  );
}
