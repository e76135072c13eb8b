import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";

/** Whoever closes the question has answered nothing, and stays where they are. */
export function askForRequest(KIV: Kiv, onYes: () => void, onNo: () => void): void {
  const button = (id: string, phrase: string, look: string) =>
    `<button type="button" class="qv-button qv-button--${look} qv-button--wide" id="${id}">${t(phrase)}</button>`;
  const footer = `${button("other-visit", "Kiv Request Is Other", "secondary")}${button("request-visit", "Kiv Request Is This", "primary")}`;
  const answer = (begin: () => void) => () => {
    KIV.execute("KIV:dialog:destroy");
    begin();
  };
  KIV.execute("KIV:dialog:show", {
    values: {
      header: t("Kiv Request Question"),
      body: t("Kiv Request Waits"),
      footer: `<div class="qv-flexend-container">${footer}</div>`,
    },
    events: { "click #other-visit": answer(onNo), "click #request-visit": answer(onYes) },
  });
}
