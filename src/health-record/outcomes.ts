import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { announceChange, awaitOutcome, type Outcome } from "../core/page/outcome.ts";
import { t } from "../phrases/translator.ts";
import { escapeMarkup } from "../utilities/text.ts";

/** Takes the outcome of a step into somebody's record. */
export function awaitAccess(KIV: Kiv, userid: Id | null): Outcome {
  const relatives = String(userid) === String(KIV.getLoggedUserId()) ? [] : KIV.getLoggedUser()._getDossierUsers();
  const { fname, lname } = relatives.find(({ id }) => String(id) === String(userid)) ?? {};
  const about = [t("Dossier Page Dossier"), [fname, lname].filter(Boolean).join(" ")].filter(Boolean).join(", ");
  return awaitOutcome(KIV, { about });
}

/** To whoever has gone on while something was done with a document. */
export function tellDone(KIV: Kiv, outcome: Outcome): void {
  outcome.tell({ type: "success", msg: t("Your request was processed successfully.") });
  announceChange(KIV, "documents");
}

/** To whoever has gone on while a document was being shared; a link is lost unless it is told here. */
export function tellShared(KIV: Kiv, outcome: Outcome, link?: string): void {
  if (!link || !KIV.isLoggedIn()) {
    tellDone(KIV, outcome);
    return;
  }
  outcome.tell({ type: "success", msg: t("Dossier Link Made", [escapeMarkup(link)]), ignoreTimeout: true });
  announceChange(KIV, "documents");
}
