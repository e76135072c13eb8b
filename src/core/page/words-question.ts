import { t } from "../../phrases/translator.ts";
import type { Kiv } from "../kiv.ts";
import type { PageRoute } from "../navigation/page-route.ts";
import { askQuestion } from "./question.ts";

/** Signing out takes along a note that its doctor has not saved, or an answer not sent. Answers whether to go on. */
export function mayLoseWords(KIV: Kiv, { page, route }: PageRoute): Promise<boolean> {
  const isNote = page === "agenda";
  return new Promise((resolve) => {
    const open = () => {
      KIV.changePage(page, route);
      resolve(false);
    };
    askQuestion(KIV, {
      header: isNote ? t("Note Unsaved") : t("Answer Unsent"),
      body: t("Note Lost"),
      answers: [
        { id: "lose-note", text: t("Log Out"), give: () => resolve(true) },
        { id: "open-note", text: isNote ? t("Note Open") : t("Answer Open"), give: open },
      ],
    });
  });
}
