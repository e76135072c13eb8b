/*
 * Shows a dialog with two buttons and turns the one pressed into the promise's answer: true lets
 * the caller go on with signing out, false comes after the page has changed to the summary route
 * of `resid`.
 */
import { t } from "../../phrases/translator.ts";
import type { Id } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

/** Signing out takes along a note that its doctor has not saved. Answers whether to go on. */
export function mayLoseNote(KIV: Kiv, resid: Id): Promise<boolean> {
  const button = (id: string, phrase: string, look: string) =>
    `<button type="button" class="qv-button qv-button--${look}" id="${id}">${t(phrase)}</button>`;
  const header = t("Note Unsaved");
  const footer = `<div class="qv-flexend-container">${button("lose-note", "Log Out", "secondary")}${button("open-note", "Note Open", "primary")}</div>`;
  return new Promise((resolve) => {
    // Runs once per button while the dialog is set up; the function it returns waits for the
    // click.
    const answer = (isLost: boolean) => () => {
      KIV.execute("KIV:dialog:destroy");
      if (!isLost) KIV.changePage("agenda", `agenda/${resid}/summary`);
      resolve(isLost);
    };
    KIV.execute("KIV:dialog:show", {
      values: { header, body: t("Note Lost"), footer },
      events: { "click #lose-note": answer(true), "click #open-note": answer(false) },
    });
  });
}
