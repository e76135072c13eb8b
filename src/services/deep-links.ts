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

interface Landing {
  page: string;
  route: string;
  /** Opens the page of a running app, where a back-office user has other routes. */
  open: () => void;
}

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

function paymentLanding(KIV: Kiv, link: LinkQuery, alert: AlertOptions | null): Landing | undefined {
  const { resid = "", userid = "" } = link;
  const [user, success] = [pathSegment(userid), link.response === "success"];
  const forced = (page: string, route: string): Landing => ({
    page,
    route,
    open: () => KIV.changePage(page, route, { alert, force: true }),
  });
  switch (link.type) {
    case "reservation":
      return success || link.alertType === "warning"
        ? {
            page: "reservations",
            route: `reservations/userid/${user}/print/${pathSegment(resid)}`,
            open: () => KIV.goToPrintReservation(resid, userid, alert, true),
          }
        : {
            page: "reservations",
            route: user ? `reservations/cancel/userid/${user}` : "reservations",
            open: () => KIV.goToMyReservations(userid, alert, true, true),
          };
    case "document":
      return forced(
        "dossier",
        success
          ? `dossier/user/${user}/documents/${pathSegment(link.downloadid)}/forced`
          : `dossier/user/${user}/episodes/${pathSegment(link.episodeid)}`,
      );
    case "request":
      return forced(
        "payment",
        `payment/request/${pathSegment(link.requestid)}/userid/${user}/${success ? "success" : "failed"}`,
      );
    default:
      return undefined;
  }
}

function returnFromPayment(KIV: Kiv, link: LinkQuery, pending: PendingLink): void {
  KIV.bridge.browserView.hide();
  const landing = paymentLanding(KIV, link, alertOf(link));
  if (!landing) return;
  // Otherwise the app's return to the front would lead on to the list, away from the outcome.
  KIV.localStorage?.unset("paymentAnchor");
  if (KIV.config) {
    setTimeout(landing.open);
    return;
  }
  // The phone may have ended the app during the payment; the start then leads to the page.
  Object.assign(pending, { forcePage: landing.page, forceRoute: landing.route, doChangePageForSchemaUrl: true });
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
  if (KIV.config) signIn();
  else if (tokenid) KIV.once("start", signIn);
}

function signIn(KIV: Kiv, link: LinkQuery, pending: PendingLink): void {
  if (!KIV.config) {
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
  if (hasPage && !KIV.config) pending.doChangePageForSchemaUrl = true;
  if (link.auth_mode === FROM_PAYMENT) returnFromPayment(KIV, link, pending);
  if (link.auth_mode === FROM_DIGITAL_IDENTITY) returnFromDigitalIdentity(KIV, link);
}
