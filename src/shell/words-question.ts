import type { Kiv } from "../core/kiv.ts";
import type { Words } from "../core/memory/drafts.ts";
import { t } from "../phrases/translator.ts";
import { askQuestion } from "./question.ts";

/** Signing out takes along what somebody has neither saved nor sent. Answers whether to go on. */
export async function mayLoseWords(KIV: Kiv, { kind, route }: Words): Promise<boolean> {
  const [what, open] = {
    note: [t("Note Unsaved"), t("Note Open")],
    answer: [t("Answer Unsent"), t("Answer Open")],
    message: [t("Message Unsent"), t("Message Open")],
  }[kind] as [string, string];
  const answer = await askQuestion(KIV, `<strong>${what}</strong><br>${t("Note Lost")}`, [
    { action: "lose", label: t("Log Out") },
    { action: "open", label: open },
  ]);
  if (answer === "open") KIV.changePage(route.split("/")[0] ?? "", route);
  return answer === "lose";
}
