import { empty } from "../../utilities/emptiness.ts";
import { decodeFormValue } from "../../utilities/query.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { type AlertOptions, infoForNext } from "../page/commands.ts";
import { formatPageRoute, type PageRoute } from "./page-route.ts";
import { wayBack } from "./way-back.ts";

/** A link of the clinic's, as the session that it has opened remembers it. */
export interface ClinicsLink {
  kind: string | undefined;
  /** The page that it has named. */
  route: string;
}

/** Nothing of anybody's stands there, or the page asks by itself who has come. */
const openToAll =
  /^(contactus|find_location|delay|maintenance|dossier\/sharedDocuments|profile\/(renew-password|spid|update_privacy))/;

const booking = /^(search|prescriptions|find_doctor|first_availability|availabilities|reservations|payment\/pay)/;

/** A link for a payment names one, and opens nothing else that somebody has written into its address beforehand. */
const payment = /^payment\/(pay|document|request)\/[^/]/;

/**
 * What each kind of link opens besides, in the name of the patient for whom it was made: it may have been sent on, to a
 * relative, say, who pays. All else asks for the ordinary sign-in.
 */
const opens: Record<string, (route: string, link: ClinicsLink, KIV: Kiv) => boolean> = {
  /** A booking page of the clinic's own, with what a booking still needs to know. */
  [constants.AUTH_MODE_KEZ111]: (route, _, KIV) =>
    booking.test(route) ||
    (/^profile\/(family\/new|complete|payment_method)/.test(route) && booking.test(wayBack(KIV).page)),
  /** A single payment, and the visit that it is for. */
  [constants.AUTH_MODE_FROM_PAYMENT]: (route, link) =>
    payment.test(link.route) && matterOf(route) === matterOf(link.route),
};

/** The same for a visit's own page as for its payment. */
const matterOf = (route: string): string =>
  decodeFormValue(route)
    .replace(/^reservations(\/userid\/[^/]+)?\/print\//, "payment/pay/")
    .split("/", 3)
    .join("/");

/** Noted as the link's first page opens: an address that is typed later makes it no other link. */
function ownLink(KIV: Kiv): ClinicsLink {
  const { permanentLocalStorage: ofSession, querystring } = KIV;
  const { auth_mode, forcePage, forceRoute } = querystring;
  const known = ofSession.get("link");
  if (known) return known;
  // The query outlives a reload, also in a frame whose stores the browser refuses.
  const route = (forcePage ? formatPageRoute(KIV, forcePage, forceRoute).route : KIV.getCurrentRoute()) ?? "";
  const link = { kind: auth_mode, route };
  ofSession.set("link", link);
  return link;
}

export interface LinkRules {
  isOpen(page: string, route?: string): boolean;
  /** Where whoever pays by a link comes back to: the visit, or what else there is to pay. */
  home(): PageRoute | undefined;
  /** Said once the session is over to whoever may have no account to sign in with. */
  end(): AlertOptions | undefined;
}

/** For whom a link has signed in; they come with its code. */
export const linkRules = (KIV: Kiv): LinkRules => ({
  isOpen(page, route) {
    const link = ownLink(KIV);
    const asked = formatPageRoute(KIV, page, route).route;
    return openToAll.test(asked) || Boolean(opens[link.kind ?? ""]?.(asked, link, KIV));
  },
  home() {
    const { kind, route } = ownLink(KIV);
    if (kind !== constants.AUTH_MODE_FROM_PAYMENT || !payment.test(route)) return undefined;
    const own = route.replace(/^payment\/pay\/([^/]+)(\/userid\/[^/]+)?.*/, "reservations$2/print/$1");
    return { page: own.split("/")[0] ?? "", route: own };
  },
  end() {
    const { auth_mode, schemaUrl } = KIV.querystring;
    // The phone app opens the same page for its own person.
    const isSentOn = auth_mode === constants.AUTH_MODE_FROM_PAYMENT && empty(schemaUrl);
    return isSentOn ? infoForNext("Kiv Payment Link Open Again") : undefined;
  },
});
