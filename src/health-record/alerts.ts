import type { Kiv } from "../core/kiv.ts";
import { createRequestContext, invalidateData, type RequestContext } from "../core/page/request-context.ts";
import type { Id } from "../core/platform-data.ts";
import { getLoggedHealthRecordUser } from "../records/health-record-user.ts";
import { getFullName } from "../records/user-fields.ts";
import { t } from "../translations/translator.ts";
import { escapeHtml } from "../utilities/text.ts";
import { copyLink } from "./copy-link.ts";
import type { ShareResponse } from "./requests.ts";

/** Returns the name of the family member to whom the record belongs, or an empty text for the user's own record. */
export function getFamilyMemberName(KIV: Kiv, userid: Id | null): string {
  if (String(userid) === String(KIV.getLoggedUserId())) return "";
  const relative = getLoggedHealthRecordUser(KIV)
    ._getDossierUsers()
    .find(({ id }) => String(id) === String(userid));
  return relative ? getFullName(relative) : "";
}

/**
 * Returns the name of a document or page with the family member's name, because documents of two children often have
 * the same name.
 */
export const formatSubjectWithFamilyMember = (KIV: Kiv, userid: Id | null, subjectName: string): string =>
  [subjectName, getFamilyMemberName(KIV, userid)].filter(Boolean).join(", ");

/**
 * Returns the text for an error that means that the clinic lacks the data to verify the patient's identity. Only the
 * clinic can add this data. Returns undefined for other errors.
 */
export function getMissingIdentityDataText(KIV: Kiv, userid: Id | null, refusal: unknown): string | undefined {
  const { specific_error } = (refusal ?? {}) as { specific_error?: string };
  if (specific_error !== "VELQUIN_DOSSIER_MISSING_USER_REQUIRED_DATA") return undefined;
  const name = getFamilyMemberName(KIV, userid);
  return name ? t("Dossier Missing Patient Datum: of relative", [name]) : t("Dossier Missing Patient Datum");
}

export const createHealthRecordRequestContext = (KIV: Kiv, userid: Id | null): RequestContext =>
  createRequestContext(KIV, { subjectName: formatSubjectWithFamilyMember(KIV, userid, t("Dossier Page Dossier")) });

/**
 * Notifies the user, also on another page, that something was done with a document. Pages that show documents are then
 * refreshed.
 */
export function notifyDocumentSuccess(
  KIV: Kiv,
  requestContext: RequestContext,
  msg = t("Your request was processed successfully."),
): void {
  requestContext.notify({ type: "success", msg });
  invalidateData(KIV, "documents");
}

/**
 * Notifies the user, also on another page, that a document was shared. The notification contains the new link, which
 * would otherwise be lost, and stays until it is closed.
 */
export function notifyDocumentShared(
  KIV: Kiv,
  requestContext: RequestContext,
  { msg, download_sharing_link: link }: ShareResponse,
): void {
  // After a sign-out, the notification does not contain the link, because other people may see the screen.
  if (!link || !KIV.isLoggedIn()) {
    notifyDocumentSuccess(KIV, requestContext, msg || undefined);
    return;
  }
  const copy = async () => {
    const msg = t("Link Copied To Clipboard");
    if (await copyLink(link)) KIV.execute("KIV:alert", { type: "success", msg, isFromPreviousPage: true });
  };
  requestContext.notify({
    type: "info",
    msg: t("Dossier Link Made", [escapeHtml(link)]),
    action: { label: t("Dossier Document Copy Link"), run: copy },
  });
  invalidateData(KIV, "documents");
}
