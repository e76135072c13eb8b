/*
 * Puts the choice between losing unsent or unsaved words and going back to them, as a promise:
 * true lets the sign-out go on, false comes once their page has been opened.
 */
import { t } from "../../phrases/translator.ts";
import type { Kiv } from "../kiv.ts";
import type { Words } from "../memory/drafts.ts";
import { askQuestion } from "./question.ts";

/** Signing out takes along what somebody has neither saved nor sent. Answers whether to go on. */
export function mayLoseWords(KIV: Kiv, { kind, route }: Words): Promise<boolean> {
  const [header, button] = {
    note: [t("Note Unsaved"), t("Note Open")],
    answer: [t("Answer Unsent"), t("Answer Open")],
    message: [t("Message Unsent"), t("Message Open")],
  }[kind] as [string, string];
  return new Promise((resolve) => {
    const open = () => {
      // The first segment names the page: "reservations/print/5" would open "reservations" with
      // the whole route.
      KIV.changePage(route.split("/")[0] ?? "", route);
      resolve(false);
    };
    askQuestion(KIV, {
      header,
      body: t("Note Lost"),
      answers: [
        { id: "lose-note", text: t("Log Out"), give: () => resolve(true) },
        { id: "open-note", text: button, give: open },
      ],
    });
  });
}
