import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { announceChange, awaitOutcome, type Outcome } from "../core/page/outcome.ts";
import { t } from "../phrases/translator.ts";
import { escapeMarkup } from "../utilities/text.ts";
import type { ShareAnswer } from "./requests.ts";

/** Takes the outcome of a step into somebody's record. */
export function awaitAccess(KIV: Kiv, userid: Id | null): Outcome {
  const relatives = String(userid) === String(KIV.getLoggedUserId()) ? [] : KIV.getLoggedUser()._getDossierUsers();
  const { fname, lname } = relatives.find(({ id }) => String(id) === String(userid)) ?? {};
  const about = [t("Dossier Page Dossier"), [fname, lname].filter(Boolean).join(" ")].filter(Boolean).join(", ");
  return awaitOutcome(KIV, { about });
}

/** To whoever has gone on while something was done with a document. */
export function tellDone(KIV: Kiv, outcome: Outcome, msg = t("Your request was processed successfully.")): void {
  outcome.tell({ type: "success", msg });
  announceChange(KIV, "documents");
}

/** To whoever has gone on while a document was being shared; a link is lost unless it is told here. */
export function tellShared(KIV: Kiv, outcome: Outcome, { msg, download_sharing_link: link }: ShareAnswer): void {
  // Once the person has signed out, others may see the screen.
  const isForEyes = link && KIV.isLoggedIn();
  tellDone(KIV, outcome, isForEyes ? t("Dossier Link Made", [escapeMarkup(link)]) : msg || undefined);
}
