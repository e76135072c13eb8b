import { t } from "../../phrases/translator.ts";
import type { Kiv } from "../kiv.ts";
import type { PageRoute } from "../navigation/page-route.ts";

/** Signing out takes along a note that its doctor has not saved, or an answer not sent. Answers whether to go on. */
export function mayLoseWords(KIV: Kiv, { page, route }: PageRoute): Promise<boolean> {
  const button = (id: string, phrase: string, look: string) =>
    `<button type="button" class="qv-button qv-button--${look}" id="${id}">${t(phrase)}</button>`;
  const isNote = page === "agenda";
  const header = isNote ? t("Note Unsaved") : t("Answer Unsent");
  const footer = `<div class="qv-flexend-container">${button("lose-note", "Log Out", "secondary")}${button("open-note", isNote ? "Note Open" : "Answer Open", "primary")}</div>`;
  return new Promise((resolve) => {
    const answer = (isLost: boolean) => () => {
      KIV.execute("KIV:dialog:destroy");
      if (!isLost) KIV.changePage(page, route);
      resolve(isLost);
    };
    KIV.execute("KIV:dialog:show", {
      values: { header, body: t("Note Lost"), footer },
      events: { "click #lose-note": answer(true), "click #open-note": answer(false) },
    });
  });
}
