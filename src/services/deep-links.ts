import { requireApp } from "../core/app-argument.ts";
import type { constants } from "../core/constants.ts";
import type { Kiv, PendingLink } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import type { secondaryConstants } from "../core/secondary-constants.ts";
import { t } from "../phrases/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { decodeFormValue, parseQueryString } from "../utilities/query.ts";
import { escapeMarkup } from "../utilities/text.ts";

// Written out, since the helpers load before the core; the types keep both spellings the same.
const FROM_PAYMENT: typeof constants.AUTH_MODE_FROM_PAYMENT = "from_payment";
const FROM_DIGITAL_IDENTITY: typeof secondaryConstants.AUTH_MODE_SPID = "from_spid";

type LinkQuery = Record<string, string | undefined>;

/**
 * The payment page writes its link unencoded and always in this order, so a message may hold "&" and "=" itself. What
 * follows it is read from the end of the link.
 */
const PAYMENT_MESSAGE =
  /(^|&)alertMsg=(.*)(?=&(?:resid=[^&]*|episodeid=[^&]*&downloadid=[^&]*)&userid=[^&]*&type=[^&]*$)/s;

function readLink(query: string): LinkQuery {
  const message = query.startsWith(`auth_mode=${FROM_PAYMENT}&`) && PAYMENT_MESSAGE.exec(query);
  if (!message) return parseQueryString(query);
  return { ...parseQueryString(query.replace(message[0], "")), alertMsg: decodeFormValue(message[2] ?? "") };
}

/** The start does what such a link asks for, since it also settles who is signed in. */
const isStarting = (KIV: Kiv): boolean => !KIV.config || Boolean(KIV.takesLinks);

export const createSchemaUrl = (_KIV: Kiv, scheme: string, query?: string | null): string =>
  `${scheme}://${query ? `?${query}` : ""}`;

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

function returnFromPayment(KIV: Kiv, link: LinkQuery): void {
  KIV.bridge.browserView.hide();
  const land = paymentLanding(KIV, link, alertOf(link));
  if (!land) return;
  const open = () => {
    // Otherwise the app's return to the front would lead on to the list, away from the outcome.
    KIV.localStorage?.unset("paymentAnchor");
    land();
  };
  // The phone may have ended the app during the payment.
  if (isStarting(KIV)) KIV.once("start", open);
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
    await KIV.LM.doLogin({ sessionid });
  } catch (failure) {
    KIV.TM.unblockLoading();
    // Without one, the request layer has already told the person.
    if (failure) KIV.execute("KIV:alert:danger", { msg: t("Sign On Failed") });
  }
}

function returnFromDigitalIdentity(KIV: Kiv, link: LinkQuery): void {
  const { tokenid, forcePage, forceRoute } = link;
  const signIn = () => {
    KIV.TM.blockLoading();
    if (tokenid) signInWithDigitalIdentity(KIV, tokenid);
    else setTimeout(() => KIV.changePage(forcePage, forceRoute, { force: true }));
  };
  KIV.bridge.browserView.hide();
  if (!isStarting(KIV)) signIn();
  else if (tokenid) KIV.once("start", signIn);
}

function signIn(KIV: Kiv, link: LinkQuery, pending: PendingLink): void {
  if (isStarting(KIV)) {
    pending.doLoginForSchemaUrl = true;
    return;
  }
  const { ots_token, sessionid, forcePage, forceRoute } = link;
  const data = empty(ots_token) ? { sessionid } : { ots_token };
  const login = KIV.LM.doLogin(data, null, null, pending.automatic_login, pending.hidden_login);
  // A refused login leads to the page as well: the route guard knows what to do with a visitor.
  const goOn = () => {
    if (!empty(forcePage)) KIV.changePage(forcePage, forceRoute);
  };
  login.then(goOn, goOn);
}

/** Does what a link in the app's own scheme asks for, or leaves it to the start of the app. */
export function handleSchemaUrl(KIV: Kiv, address: string): void {
  requireApp(KIV);
  const scheme = window.KIV_globals?.customerConfig?.schemaUrl;
  if (scheme && address.split("://")[0] !== scheme) return;

  const link = readLink(address.slice(address.indexOf("?") + 1));
  const pending: PendingLink = { ...link };
  KIV.queryStringSchemaUrl = pending;
  const hasPage = !empty(link.forcePage);

  if (!empty(link.sessionid) || !empty(link.ots_token)) {
    pending.automatic_login = true;
    pending.hidden_login = hasPage;
    signIn(KIV, link, pending);
  }
  if (hasPage && isStarting(KIV)) pending.doChangePageForSchemaUrl = true;
  if (link.auth_mode === FROM_PAYMENT) returnFromPayment(KIV, link);
  if (link.auth_mode === FROM_DIGITAL_IDENTITY) returnFromDigitalIdentity(KIV, link);
}
