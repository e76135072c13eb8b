import { requireApp } from "../core/app-argument.ts";
import type { constants } from "../core/constants.ts";
import type { Kiv, PendingLink } from "../core/kiv.ts";
import type { secondaryConstants } from "../core/secondary-constants.ts";
import { empty } from "../utilities/emptiness.ts";
import { decodeFormValue, parseQueryString } from "../utilities/query.ts";

// Written out, since the helpers load before the core; the types keep both spellings the same.
const FROM_PAYMENT: typeof constants.AUTH_MODE_FROM_PAYMENT = "from_payment";
const FROM_DIGITAL_IDENTITY: typeof secondaryConstants.AUTH_MODE_SPID = "from_spid";

export type LinkQuery = Record<string, string | undefined>;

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

function signIn(KIV: Kiv, link: LinkQuery, pending: PendingLink): void {
  if (isStarting(KIV)) {
    pending.doLoginForSchemaUrl = true;
    return;
  }
  const { forcePage, forceRoute } = link;
  const login = import("../core/start/link-login.ts").then(({ loginByAppLink }) => loginByAppLink(KIV, pending));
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
  if (link.auth_mode !== FROM_PAYMENT && link.auth_mode !== FROM_DIGITAL_IDENTITY) return;
  const started = isStarting(KIV) ? new Promise<void>((resolve) => void KIV.once("start", resolve)) : undefined;
  import("./link-returns.ts").then((returns) => {
    if (link.auth_mode === FROM_PAYMENT) returns.returnFromPayment(KIV, link, started);
    else returns.returnFromDigitalIdentity(KIV, link, started);
  }, KIV.log);
}
