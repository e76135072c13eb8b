import type { appConstants } from "../core/app-constants.ts";
import { assertApp } from "../core/assert-app.ts";
import type { constants } from "../core/constants.ts";
import type { Kiv, PendingLink } from "../core/kiv.ts";
import { empty } from "../utilities/emptiness.ts";
import { decodeFormValue, parseQueryString } from "../utilities/query.ts";

// Copies of two constants, because this code loads before the constants. Their types ensure that the values are equal.
const PAYMENT_AUTH_MODE: typeof constants.AUTH_MODE_FROM_PAYMENT = "from_payment";
const DIGITAL_IDENTITY_AUTH_MODE: typeof appConstants.AUTH_MODE_SPID = "from_spid";

export type LinkQuery = Record<string, string | undefined>;

/**
 * Finds the message in a link from the payment page. The link is not encoded, so the message may contain "&" and "=".
 * The end of the message is found by the parameters after it, which always have this order.
 */
const PAYMENT_MESSAGE_PATTERN =
  /(^|&)alertMsg=(.*)(?=&(?:resid=[^&]*|episodeid=[^&]*&downloadid=[^&]*)&userid=[^&]*&type=[^&]*$)/s;

function parseLinkQuery(query: string): LinkQuery {
  const message = query.startsWith(`auth_mode=${PAYMENT_AUTH_MODE}&`) && PAYMENT_MESSAGE_PATTERN.exec(query);
  if (!message) return parseQueryString(query);
  return { ...parseQueryString(query.replace(message[0], "")), alertMsg: decodeFormValue(message[2] ?? "") };
}

/** Whether the app is still starting. The start code then signs in with the link and opens the link's page. */
const isAppStarting = (KIV: Kiv): boolean => !KIV.config || Boolean(KIV.isStartHandlingLinks);

export const createSchemaUrl = (_KIV: Kiv, scheme: string, query?: string | null): string =>
  `${scheme}://${query ? `?${query}` : ""}`;

function signInAndOpenLinkPage(KIV: Kiv, link: LinkQuery, pendingLink: PendingLink): void {
  if (isAppStarting(KIV)) {
    pendingLink.doLoginForSchemaUrl = true;
    return;
  }
  const { forcePage, forceRoute } = link;
  const login = import("../core/start/link-login.ts").then(({ loginByLinkWhileRunning }) =>
    loginByLinkWhileRunning(KIV, pendingLink),
  );
  // Opens the page even if the sign-in fails. The route guard then decides whether a visitor may see the page.
  const openPage = () => {
    if (!empty(forcePage)) KIV.changePage(forcePage, forceRoute);
  };
  login.then(openPage, openPage);
}

/**
 * Handles a link with the app's own URL scheme. Signs in with the link's session and opens the link's page, or handles
 * the return from a payment or from the sign-in with a digital identity. If the app is still starting, the start code
 * signs in and opens the page.
 */
export function handleSchemaUrl(KIV: Kiv, url: string): void {
  assertApp(KIV);
  const scheme = window.KIV_globals?.customerConfig?.schemaUrl;
  if (scheme && url.split("://")[0] !== scheme) return;

  const link = parseLinkQuery(url.slice(url.indexOf("?") + 1));
  const pendingLink: PendingLink = { ...link };
  KIV.queryStringSchemaUrl = pendingLink;
  const hasPage = !empty(link.forcePage);

  if (!empty(link.sessionid) || !empty(link.ots_token)) {
    pendingLink.automatic_login = true;
    pendingLink.hidden_login = hasPage;
    signInAndOpenLinkPage(KIV, link, pendingLink);
  }
  if (hasPage && isAppStarting(KIV)) pendingLink.doChangePageForSchemaUrl = true;
  if (link.auth_mode !== PAYMENT_AUTH_MODE && link.auth_mode !== DIGITAL_IDENTITY_AUTH_MODE) return;
  const appStart = isAppStarting(KIV) ? new Promise<void>((resolve) => void KIV.once("start", resolve)) : undefined;
  import("./link-returns.ts").then((linkReturns) => {
    if (link.auth_mode === PAYMENT_AUTH_MODE) linkReturns.handlePaymentReturn(KIV, link, appStart);
    else linkReturns.handleDigitalIdentityReturn(KIV, link, appStart);
  }, KIV.log);
}
