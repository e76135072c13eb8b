import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { announceChange, awaitOutcome, type Outcome } from "../core/page/outcome.ts";
import { t } from "../phrases/translator.ts";
import { healthRecordUser } from "../records/health-record-user.ts";
import { fullName } from "../records/user-fields.ts";
import { escapeMarkup } from "../utilities/text.ts";
import { copyLink } from "./copy-link.ts";
import type { ShareAnswer } from "./requests.ts";

/** Whose record it is; empty for the signed-in person's own. */
export function relativeName(KIV: Kiv, userid: Id | null): string {
  if (String(userid) === String(KIV.getLoggedUserId())) return "";
  const relative = healthRecordUser(KIV)
    ._getDossierUsers()
    .find(({ id }) => String(id) === String(userid));
  return relative ? fullName(relative) : "";
}

/** Two children's documents often have one name. */
export const aboutRecord = (KIV: Kiv, userid: Id | null, what: string): string =>
  [what, relativeName(KIV, userid)].filter(Boolean).join(", ");

/** For a datum that would prove who somebody is, and that the clinic lacks: only the clinic can take it down. */
export function missingDatumText(KIV: Kiv, userid: Id | null, refusal: unknown): string | undefined {
  const { specific_error } = (refusal ?? {}) as { specific_error?: string };
  if (specific_error !== "VELQUIN_DOSSIER_MISSING_USER_REQUIRED_DATA") return undefined;
  const name = relativeName(KIV, userid);
  return name ? t("Dossier Missing Patient Datum: of relative", [name]) : t("Dossier Missing Patient Datum");
}

/** Takes the outcome of a step into somebody's record. */
export const awaitAccess = (KIV: Kiv, userid: Id | null): Outcome =>
  awaitOutcome(KIV, { about: aboutRecord(KIV, userid, t("Dossier Page Dossier")) });

/** To whoever has gone on while something was done with a document. */
export function tellDone(KIV: Kiv, outcome: Outcome, msg = t("Your request was processed successfully.")): void {
  outcome.tell({ type: "success", msg });
  announceChange(KIV, "documents");
}

/** To whoever has gone on while a document was being shared; a link is lost unless it is told here, and stays. */
export function tellShared(KIV: Kiv, outcome: Outcome, { msg, download_sharing_link: link }: ShareAnswer): void {
  // Once the person has signed out, others may see the screen.
  if (!link || !KIV.isLoggedIn()) {
    tellDone(KIV, outcome, msg || undefined);
    return;
  }
  const copy = async () => {
    const msg = t("Link Copied To Clipboard");
    if (await copyLink(link)) KIV.execute("KIV:alert", { type: "success", msg, isOfLeftPage: true });
  };
  outcome.tell({
    type: "info",
    msg: t("Dossier Link Made", [escapeMarkup(link)]),
    action: { label: t("Dossier Document Copy Link"), run: copy },
  });
  announceChange(KIV, "documents");
}
