import type { Kiv } from "../core/kiv.ts";
import { waitingRelative } from "../core/memory/waiting-relative.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { t } from "../phrases/translator.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { escapeMarkup } from "../utilities/text.ts";
import type { LinkQuery } from "./deep-links.ts";
import { endUnderWay, latestDocument } from "./payments-under-way.ts";

/** Anybody can write a link: its text is shown as text, and its type chooses among the known looks only. */
function alertOf({ alertType, alertMsg }: LinkQuery): AlertOptions | null {
  if (!alertMsg) return null;
  const known = (["success", "info", "warning", "danger"] as const).find((type) => type === alertType);
  // The way back from a provider's page calls it an error.
  if (alertType === "error") return { type: "danger", msg: escapeMarkup(alertMsg) };
  return { type: known ?? "info", msg: escapeMarkup(alertMsg) };
}

/** Opens the page that a payment ends on; nothing for what the app does not know. */
function paymentLanding(KIV: Kiv, link: LinkQuery, alert: AlertOptions | null): (() => void) | undefined {
  const { resid = "", userid = "" } = link;
  const [user, success] = [pathSegment(userid), link.response === "success"];
  const to = (page: string, route: string) => () => KIV.changePage(page, route, { alert, force: true });
  switch (link.type) {
    case "reservation":
      return success || link.alertType === "warning"
        ? () => KIV.goToPrintReservation(resid, userid, alert, true)
        : () => KIV.goToMyReservations(userid, alert, true, true);
    case "document":
      return to(
        "dossier",
        success
          ? `dossier/user/${user}/documents/${pathSegment(link.downloadid)}/forced`
          : `dossier/user/${user}/episodes/${pathSegment(link.episodeid)}`,
      );
    case "request":
      return to(
        "payment",
        `payment/request/${pathSegment(link.requestid)}/userid/${user}/${success ? "success" : "failed"}`,
      );
    default:
      return undefined;
  }
}

function endPayment(KIV: Kiv, { response, type, resid, requestid, downloadid }: LinkQuery): void {
  const isPaid = response === "success";
  const key = type === "document" && !isPaid ? latestDocument(KIV) : `${type}/${resid ?? requestid ?? downloadid}`;
  if (key) endUnderWay(KIV, key, isPaid);
}

/** `started` is there while the app starts: the phone may have ended it during the payment. */
export function returnFromPayment(KIV: Kiv, link: LinkQuery, started?: Promise<void>): void {
  KIV.bridge.browserView.hide();
  const alert = alertOf(link);
  const land = paymentLanding(KIV, link, alert);
  if (!land) return;
  const open = () => {
    endPayment(KIV, link);
    // Who has to sign in first has seen the message, but not yet what it is about.
    if (!KIV.isLoggedIn()) KIV.vent.once("session:set", () => void KIV.localStorage.set("alert", alert ?? undefined));
    // Otherwise the app's return to the front would lead on to the list, away from the outcome.
    KIV.localStorage?.unset("paymentAnchor");
    land();
  };
  if (started) started.then(open);
  else setTimeout(open);
}

async function signInWithDigitalIdentity(KIV: Kiv, tokenid: string): Promise<void> {
  try {
    const answer = await KIV.ajaxRest<{ entity_data?: { sessionid?: string } }>({
      searchPath: `token/29/${pathSegment(tokenid)}`,
      ajax: { options: { method: "GET" } },
      preventThrowException: true,
    });
    const sessionid = answer?.return?.entity_data?.sessionid;
    if (!sessionid) throw new Error("The sign-on gave no session");
    await KIV.LM.doLogin({ sessionid }, null, waitingRelative(KIV));
  } catch (failure) {
    KIV.TM.unblockLoading();
    // Without one, the request layer has already told the person.
    const alert: AlertOptions = { type: "danger", msg: t("Sign On Failed") };
    if (!failure) return;
    // The first page, which is still on its way, would take it away.
    if (KIV.currentApp) KIV.execute("KIV:alert", alert);
    else KIV.localStorage.set("alert", alert);
  }
}

export function returnFromDigitalIdentity(KIV: Kiv, link: LinkQuery, started?: Promise<void>): void {
  const { tokenid, forcePage, forceRoute } = link;
  const signIn = () => {
    KIV.TM.blockLoading();
    if (tokenid) signInWithDigitalIdentity(KIV, tokenid);
    else setTimeout(() => KIV.changePage(forcePage, forceRoute, { force: true }));
  };
  KIV.bridge.browserView.hide();
  if (!started) signIn();
  else if (tokenid) started.then(signIn);
}
