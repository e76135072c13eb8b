/*
 * Leads a recipient from a sharing link to the document. A link is validated with the platform,
 * with or without a passcode; on success the document goes into app.state.shared, the way is saved
 * in local storage and the route changes to the document's page. That page reads the state, and if
 * the document is not there, it uses the saved way to go back to the link's route.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import { validateDocument } from "../../../health-record/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { type DossierApp, leadTo, routes } from "../app.ts";
import { showProblem } from "../problem.ts";
import { Passcode, SharedSummary } from "./views.ts";

/** A document that the platform has just let a recipient see. */
export interface SharedDocumentState {
  downloadid: string;
  document: DossierDocumentFields;
}

/** By which share a recipient came, for a reload. Never the passcode. */
export interface Way {
  downloadid: string;
  sharingid: string;
  /**
   * Picks the route that is built when the link has to be opened again.
   */
  asksPasscode: boolean;
}
/**
 * There is one entry for all shares, so the latest validated one replaces the one before.
 */
const WAY = "sharedDocumentWay";

const EXPIRED = "VELQUIN_DOWNLOAD_SHARING_EXPIRED";

/**
 * Returns the refusal, or undefined if there is nothing left for the caller to do: either the
 * document was released or the person has moved to another route.
 */
async function validate(KIV: Kiv, app: DossierApp, way: Way, passcode?: string) {
  const route = KIV.getCurrentRoute();
  KIV.execute("KIV:clearAlert");
  const answer = await validateDocument(KIV, way.downloadid, way.sharingid, passcode);
  if (KIV.getCurrentRoute() !== route) return undefined;
  // An "OK" without a document is a refusal too. The fallback text gives callers a message to
  // show.
  if (answer.result !== "OK" || !answer.return) return { ...answer, msg: answer.msg || t("There were errors") };
  // Has to be in place before leadTo, because showSharedDocument looks for it there.
  app.state.shared = { downloadid: way.downloadid, document: answer.return };
  KIV.localStorage.set(WAY, way);
  leadTo(KIV, routes.shared(way.downloadid));
  return undefined;
}

/** A link without a passcode opens by itself. */
export async function openSharedDocument(
  KIV: Kiv,
  app: DossierApp,
  downloadid: string,
  sharingid: string,
): Promise<void> {
  KIV.mainRegion.reset();
  const refusal = await validate(KIV, app, { downloadid, sharingid, asksPasscode: false });
  if (!refusal) return;
  const isFinal = refusal.exception === EXPIRED;
  // An expired share gets no retry button, since `retry` is undefined then.
  showProblem(KIV, refusal.msg, isFinal ? undefined : () => openSharedDocument(KIV, app, downloadid, sharingid));
}

export function showPasscodeForm(KIV: Kiv, app: DossierApp, downloadid: string, sharingid: string): void {
  const view = new Passcode(KIV);
  view.on("checkPasscode:click", async (passcode: string) => {
    const refusal = await validate(KIV, app, { downloadid, sharingid, asksPasscode: true }, passcode);
    // The form may be gone by the time the answer arrives.
    if (!refusal || view.isDestroyed) return;
    KIV.execute("KIV:alert:danger", { msg: refusal.msg });
    if (refusal.exception === EXPIRED) view.lock();
    // Nobody has said that this one is wrong.
    else if (refusal.exception !== NO_ANSWER) view.tryAgain();
  });
  KIV.mainRegion.show(view, "never ages");
}

export function showSharedDocument(KIV: Kiv, app: DossierApp, downloadid: string): void {
  const { shared } = app.state;
  if (shared?.downloadid === downloadid) {
    const view = new SharedSummary(KIV, shared.document);
    view.on("link:old", () => {
      // Without this the call below would find the same document again and skip the new
      // validation.
      app.state.shared = undefined;
      showSharedDocument(KIV, app, downloadid);
    });
    KIV.mainRegion.show(view, "never ages");
    return;
  }
  const way = KIV.localStorage.get(WAY);
  if (way?.downloadid === downloadid) leadTo(KIV, routes.sharedBy(downloadid, way.sharingid, way.asksPasscode));
  else showProblem(KIV, t("Shared Document Without Link"));
}
