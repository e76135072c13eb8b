import { empty } from "../../utilities/emptiness.ts";
import { decodeFormValue } from "../../utilities/query.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { type AlertOptions, createNextPageAlert } from "../page/commands.ts";
import { formatPageRoute, type PageRoute } from "./page-route.ts";
import { getReturnRoute } from "./return-route.ts";

/** The link from the clinic that has opened the session. */
export interface SignInLink {
  kind: string | undefined;
  /** The page that the link opens. */
  route: string;
}

/**
 * The routes that every link may open, because they show no personal data or ask for the user's identity themselves.
 */
const ALWAYS_ALLOWED_ROUTE_PATTERN =
  /^(contactus|find_location|delay|maintenance|dossier\/sharedDocuments|profile\/(renew-password|spid|update_privacy))/;

const BOOKING_ROUTE_PATTERN =
  /^(search|prescriptions|find_doctor|first_availability|availabilities|reservations|payment\/pay)/;

/**
 * The route of a payment with its id. A payment link without an id is not valid, because somebody could change its URL
 * to open other pages.
 */
const PAYMENT_ROUTE_PATTERN = /^payment\/(pay|document|request)\/[^/]/;

/**
 * Decides for each kind of link which other routes it may open in the name of its patient. Further pages require the
 * normal sign-in, because the link may have been forwarded, for example to a family member who pays.
 */
const permissionsByLinkKind: Record<string, (route: string, link: SignInLink, KIV: Kiv) => boolean> = {
  /** Allows the booking pages, and the profile pages from which the user returns to a booking. */
  [constants.AUTH_MODE_KEZ111]: (route, _, KIV) =>
    BOOKING_ROUTE_PATTERN.test(route) ||
    (/^profile\/(family\/new|complete|payment_method)/.test(route) &&
      BOOKING_ROUTE_PATTERN.test(getReturnRoute(KIV).page)),
  /** Allows one payment and its appointment. */
  [constants.AUTH_MODE_FROM_PAYMENT]: (route, link) =>
    PAYMENT_ROUTE_PATTERN.test(link.route) && convertToPaymentRoute(route) === convertToPaymentRoute(link.route),
};

/**
 * Converts the route of an appointment into that of its payment, so that both can be compared. Removes everything after
 * the id.
 */
const convertToPaymentRoute = (route: string): string =>
  decodeFormValue(route)
    .replace(/^reservations(\/userid\/[^/]+)?\/print\//, "payment/pay/")
    .split("/", 3)
    .join("/");

/**
 * Returns the link of this session. The first call saves it, so that a changed URL cannot turn it into another link.
 */
function getOrSaveSignInLink(KIV: Kiv): SignInLink {
  const { permanentLocalStorage: sessionStore, querystring } = KIV;
  const { auth_mode, forcePage, forceRoute } = querystring;
  const savedLink = sessionStore.get("link");
  if (savedLink) return savedLink;
  // Reads the query, because it survives a reload even if the browser blocks the frame's storage.
  const route = (forcePage ? formatPageRoute(KIV, forcePage, forceRoute).route : KIV.getCurrentRoute()) ?? "";
  const link = { kind: auth_mode, route };
  sessionStore.set("link", link);
  return link;
}

export interface LinkSessionRules {
  isRouteAllowed(page: string, route?: string): boolean;
  /**
   * The page to which a user returns after paying by a link: the appointment, or the payment itself. Undefined for
   * other links.
   */
  getHomeRoute(): PageRoute | undefined;
  /**
   * The alert after the session of a payment link has ended, because its user may have no account. Undefined for other
   * links.
   */
  getEndAlert(): AlertOptions | undefined;
}

export const createLinkSessionRules = (KIV: Kiv): LinkSessionRules => ({
  isRouteAllowed(page, route) {
    const link = getOrSaveSignInLink(KIV);
    const requestedRoute = formatPageRoute(KIV, page, route).route;
    return (
      ALWAYS_ALLOWED_ROUTE_PATTERN.test(requestedRoute) ||
      Boolean(permissionsByLinkKind[link.kind ?? ""]?.(requestedRoute, link, KIV))
    );
  },
  getHomeRoute() {
    const { kind, route } = getOrSaveSignInLink(KIV);
    if (kind !== constants.AUTH_MODE_FROM_PAYMENT || !PAYMENT_ROUTE_PATTERN.test(route)) return undefined;
    const returnRoute = route.replace(/^payment\/pay\/([^/]+)(\/userid\/[^/]+)?.*/, "reservations$2/print/$1");
    return { page: returnRoute.split("/")[0] ?? "", route: returnRoute };
  },
  getEndAlert() {
    const { auth_mode, schemaUrl } = KIV.querystring;
    // Returns no alert if the phone app has opened the payment page (`schemaUrl`), because its user is signed in there
    // and does not need the link again.
    const mayBeForwarded = auth_mode === constants.AUTH_MODE_FROM_PAYMENT && empty(schemaUrl);
    return mayBeForwarded ? createNextPageAlert("Kiv Payment Link Open Again") : undefined;
  },
});
