/*
 * Opens shared documents for their recipients. Both entry points, the link without a passcode and
 * the passcode form, go through validate, which stores the released document in app.state.shared,
 * saves the link and redirects to the document's route. showSharedDocument then takes the document
 * from that state. If it is missing there, for example after a reload, the saved link leads back
 * to validation, and without a matching link an error is shown.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { validateDocument } from "../../../health-record/requests.ts";
import { t } from "../../../translations/translator.ts";
import { type DossierApp, redirectTo, routeBuilders } from "../dossier-app.ts";
import { showErrorView } from "../error-view.ts";
import { Passcode, SharedDocumentView } from "./shared-document-views.ts";

/** A shared document that the platform has released to the recipient. */
export interface SharedDocumentState {
  /**
   * Compared with the id in the route, so that a document from an earlier link is not shown under
   * another id.
   */
  downloadid: string;
  document: DossierDocumentFields;
}

/**
 * The link that the recipient has opened. It is saved, so that a reload can open it again. The passcode is never saved.
 */
export interface SharedDocumentLink {
  downloadid: string;
  sharingid: string;
  requiresPasscode: boolean;
}
const SHARED_LINK_STORAGE_KEY = "sharedDocumentReturnRoute";

const LINK_EXPIRED_EXCEPTION = "VELQUIN_DOWNLOAD_SHARING_EXPIRED";

/**
 * The result is an error response to display, or undefined when the caller must do nothing more,
 * be it after a redirect or because the user has left the route.
 */
async function validate(KIV: Kiv, app: DossierApp, link: SharedDocumentLink, passcode?: string) {
  // Remembered before the request, so that a late response neither redirects the user nor stores a
  // document once another route is open.
  const route = KIV.getCurrentRoute();
  KIV.execute("KIV:clearAlert");
  const response = await validateDocument(KIV, link.downloadid, link.sharingid, passcode);
  if (KIV.getCurrentRoute() !== route) return undefined;
  if (response.result !== "OK" || !response.return) return { ...response, msg: response.msg || t("There were errors") };
  app.state.shared = { downloadid: link.downloadid, document: response.return };
  // `link` has no passcode field. The passcode is a separate parameter, which keeps it out of the
  // storage.
  KIV.localStorage.set(SHARED_LINK_STORAGE_KEY, link);
  redirectTo(KIV, routeBuilders.shared(link.downloadid));
  return undefined;
}

/**
 * Checks a link that requires no passcode, then redirects to its document. Shows an error if the platform refuses the
 * link.
 */
export async function openSharedLinkWithoutPasscode(
  KIV: Kiv,
  app: DossierApp,
  downloadid: string,
  sharingid: string,
): Promise<void> {
  // Removes the previous page while the platform is being asked.
  KIV.mainRegion.reset();
  const errorResponse = await validate(KIV, app, { downloadid, sharingid, requiresPasscode: false });
  if (!errorResponse) return;
  const isExpired = errorResponse.exception === LINK_EXPIRED_EXCEPTION;
  showErrorView(
    KIV,
    errorResponse.msg,
    isExpired ? undefined : () => openSharedLinkWithoutPasscode(KIV, app, downloadid, sharingid),
  );
}

export function showPasscodeForm(KIV: Kiv, app: DossierApp, downloadid: string, sharingid: string): void {
  const view = new Passcode(KIV);
  // The form stays open after a refusal, so this can run several times for one view.
  view.on("checkPasscode:click", async (passcode: string) => {
    const errorResponse = await validate(KIV, app, { downloadid, sharingid, requiresPasscode: true }, passcode);
    if (!errorResponse || view.isDestroyed) return;
    KIV.execute("KIV:alert:danger", { msg: errorResponse.msg });
    // Three outcomes: an expired link disables the form, a missing response leaves the field as it
    // is, and any other refusal empties it for a new attempt.
    if (errorResponse.exception === LINK_EXPIRED_EXCEPTION) view.lock();
    // Keeps the typed passcode if there was no response, because it may be right.
    else if (errorResponse.exception !== NO_RESPONSE_EXCEPTION) view.clearPasscode();
  });
  KIV.mainRegion.show(view, "never ages");
}

export function showSharedDocument(KIV: Kiv, app: DossierApp, downloadid: string): void {
  const { shared } = app.state;
  if (shared?.downloadid === downloadid) {
    const view = new SharedDocumentView(KIV, shared.document);
    // Dropping the stored document makes the second call take the path of the saved link, which
    // validates it again. With a passcode link the recipient therefore has to enter the passcode
    // once more.
    view.on("link:old", () => {
      app.state.shared = undefined;
      showSharedDocument(KIV, app, downloadid);
    });
    KIV.mainRegion.show(view, "never ages");
    return;
  }
  // The storage holds one link. If it belongs to another document, it is of no use for this route.
  const savedLink = KIV.localStorage.get(SHARED_LINK_STORAGE_KEY);
  if (savedLink?.downloadid === downloadid)
    redirectTo(KIV, routeBuilders.sharedDocumentLink(downloadid, savedLink.sharingid, savedLink.requiresPasscode));
  else showErrorView(KIV, t("Shared Document Without Link"));
}
