import type { Kiv } from "../core/kiv.ts";
import { askQuestion } from "../core/page/question.ts";
import { t } from "../phrases/translator.ts";

export const askForRequest = (KIV: Kiv, onYes: () => void, onNo: () => void): void =>
  askQuestion(KIV, {
    header: t("Kiv Request Question"),
    body: t("Kiv Request Waits"),
    answers: [
      { id: "other-visit", text: t("Kiv Request Is Other"), give: onNo },
      { id: "request-visit", text: t("Kiv Request Is This"), give: onYes },
    ],
    isWide: true,
  });
