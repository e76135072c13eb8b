import type { Kiv } from "../core/kiv.ts";
import { askQuestion } from "../core/page/question.ts";
import { t } from "../phrases/translator.ts";

/** Whoever closes the question begins nothing, and it stays without an answer. */
export const askForRequest = (KIV: Kiv): Promise<boolean> =>
  new Promise((answer) =>
    askQuestion(KIV, {
      header: t("Kiv Request Question"),
      body: t("Kiv Request Waits"),
      answers: [
        { id: "other-visit", text: t("Kiv Request Is Other"), give: () => answer(false) },
        { id: "request-visit", text: t("Kiv Request Is This"), give: () => answer(true) },
      ],
      isWide: true,
    }),
  );
