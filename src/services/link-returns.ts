import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { loadPendingFamilyMember } from "../core/storage/pending-family-member.ts";
import { t } from "../translations/translator.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { escapeHtml } from "../utilities/text.ts";
import type { LinkQuery } from "./deep-links.ts";
import { findLatestDocumentPaymentKey, savePendingPaymentResult } from "./pending-payments.ts";

/**
 * Creates an alert with the message in a link. Escapes the message and only accepts known alert types, because anybody
 * can write such a link.
 */
function createAlertFromLink({ alertType, alertMsg }: LinkQuery): AlertOptions | null {
  if (!alertMsg) return null;
  const knownType = (["success", "info", "warning", "danger"] as const).find((type) => type === alertType);
  // Links from a payment provider's page use "error" instead of "danger".
  if (alertType === "error") return { type: "danger", msg: escapeHtml(alertMsg) };
  return { type: knownType ?? "info", msg: escapeHtml(alertMsg) };
}

/**
 * Returns a function that opens the page with the payment's result. Returns undefined if the link has an unknown type.
 */
function createPaymentResultOpener(KIV: Kiv, link: LinkQuery, alert: AlertOptions | null): (() => void) | undefined {
  const { resid = "", userid = "" } = link;
  const [user, success] = [encodePathSegment(userid), link.response === "success"];
  const createPageOpener = (page: string, route: string) => () => KIV.changePage(page, route, { alert, force: true });
  switch (link.type) {
    case "reservation":
      return success || link.alertType === "warning"
        ? () => KIV.goToPrintReservation(resid, userid, alert, true)
        : () => KIV.goToMyReservations(userid, alert, true, true);
    case "document":
      return createPageOpener(
        "dossier",
        success
          ? `dossier/user/${user}/documents/${encodePathSegment(link.downloadid)}/forced`
          : `dossier/user/${user}/episodes/${encodePathSegment(link.episodeid)}`,
      );
    case "request":
      return createPageOpener(
        "payment",
        `payment/request/${encodePathSegment(link.requestid)}/userid/${user}/${success ? "success" : "failed"}`,
      );
    default:
      return undefined;
  }
}

function savePaymentResultFromLink(KIV: Kiv, { response, type, resid, requestid, downloadid }: LinkQuery): void {
  const isPaid = response === "success";
  const key =
    type === "document" && !isPaid ? findLatestDocumentPaymentKey(KIV) : `${type}/${resid ?? requestid ?? downloadid}`;
  if (key) savePendingPaymentResult(KIV, key, isPaid);
}

/**
 * Shows the payment's result when the payment page returns to the app with a link. If the phone has closed the app
 * during the payment, the app is still starting, and `appStart` resolves when it has started.
 */
export function handlePaymentReturn(KIV: Kiv, link: LinkQuery, appStart?: Promise<void>): void {
  KIV.bridge.browserView.hide();
  const alert = createAlertFromLink(link);
  const openResultPage = createPaymentResultOpener(KIV, link, alert);
  if (!openResultPage) return;
  const showResult = () => {
    savePaymentResultFromLink(KIV, link);
    // If the user has to sign in first, saves the alert after the sign-in, so that it is shown together with the
    // appointment.
    if (!KIV.isLoggedIn()) KIV.vent.once("session:set", () => void KIV.localStorage.set("alert", alert ?? undefined));
    // Deletes the marker for a payment outside the app. Otherwise the app would open the list of appointments instead
    // of the payment's result.
    KIV.localStorage?.unset("paymentAnchor");
    openResultPage();
  };
  if (appStart) appStart.then(showResult);
  else setTimeout(showResult);
}

async function signInWithDigitalIdentity(KIV: Kiv, tokenid: string): Promise<void> {
  try {
    const response = await KIV.ajaxRest<{ entity_data?: { sessionid?: string } }>({
      searchPath: `token/29/${encodePathSegment(tokenid)}`,
      ajax: { options: { method: "GET" } },
      preventThrowException: true,
    });
    const sessionid = response?.return?.entity_data?.sessionid;
    if (!sessionid) throw new Error("The sign-on gave no session");
    await KIV.LM.doLogin({ sessionid }, null, loadPendingFamilyMember(KIV));
  } catch (failure) {
    KIV.TM.unblockLoading();
    // Shows no alert if `failure` is empty, because the request layer has already shown a message.
    const alert: AlertOptions = { type: "danger", msg: t("Sign On Failed") };
    if (!failure) return;
    // While the app is starting, saves the alert for the first page. An alert that is shown now would disappear when
    // that page opens.
    if (KIV.currentApp) KIV.execute("KIV:alert", alert);
    else KIV.localStorage.set("alert", alert);
  }
}

export function handleDigitalIdentityReturn(KIV: Kiv, link: LinkQuery, appStart?: Promise<void>): void {
  const { tokenid, forcePage, forceRoute } = link;
  const signIn = () => {
    KIV.TM.blockLoading();
    if (tokenid) signInWithDigitalIdentity(KIV, tokenid);
    else setTimeout(() => KIV.changePage(forcePage, forceRoute, { force: true }));
  };
  KIV.bridge.browserView.hide();
  if (!appStart) signIn();
  else if (tokenid) appStart.then(signIn);
}
