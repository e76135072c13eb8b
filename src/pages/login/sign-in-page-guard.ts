import type { Kiv } from "../../core/kiv.ts";
import { getReturnRoute } from "../../core/navigation/return-route.ts";
import { isPageAllowedForLink } from "../../core/session/link-session.ts";
import { empty } from "../../utilities/emptiness.ts";

/** Pages for users who are signed in but still have to enter a code. */
const VERIFICATION_ROUTES = ["login/vcode", "login/otp"];

/** Start of the route of the link that confirms an email address. The link works for signed-in users too. */
const EMAIL_VALIDATION_ROUTE_PREFIX = "login/email-validation-code/";

/**
 * Skips a sign-in page that a signed-in user reaches with the browser's Back or Forward button. `isAhead` stores the
 * direction: after the page was skipped backwards, the user can only reach it by going forward, so the next skip goes
 * forward.
 */
function skipSignInHistoryEntry({ history } = window): void {
  const { isAhead } = history.state;
  history.replaceState({ ...history.state, isAhead: !isAhead }, "");
  if (isAhead) history.forward();
  else history.back();
}

/**
 * Checks whether a sign-in page may open. Redirects signed-in users to another page, and visitors to the clinic's own
 * sign-in page if it has one.
 */
export function signInPageGuard(KIV: Kiv): boolean {
  const route = KIV.getCurrentRoute() ?? "";
  const isVerificationRoute = VERIFICATION_ROUTES.includes(route);
  const { linkSession } = KIV;
  const { page, route: returnRoute } = getReturnRoute(KIV);
  // A user who was signed in by a link must enter the password before opening pages that the link does not cover.
  const needsPassword = linkSession && !isVerificationRoute && !(page && isPageAllowedForLink(KIV, page, returnRoute));
  if (KIV.isLoggedIn() && !needsPassword) {
    if ((isVerificationRoute && !linkSession) || route.startsWith(EMAIL_VALIDATION_ROUTE_PREFIX)) return true;
    if (route === "login/deferred") KIV.changePage("availabilities", "deferred");
    // Opens the page that required the sign-in. The user has signed in in another window meanwhile.
    else if (page && !KIV.isNavigationBlocked()) KIV.goToAnchorPage();
    // Skips the sign-in page if the user has reached it with the browser's Back or Forward button, for example after a
    // registration.
    else if (window.history.state?.isSignIn && KIV.currentApp && KIV.currentApp.page !== "login")
      skipSignInHistoryEntry();
    else if (linkSession) {
      const firstPage = KIV.getFirstActivePage();
      KIV.changePage(firstPage.page, firstPage.route);
    } else KIV.changePage("profile");
    return false;
  }
  if (isVerificationRoute) {
    // Opens the sign-in page, because the session has ended, so there is no user whose code could be checked.
    KIV.changePage("login");
    return false;
  }
  const landingPage = KIV.config.getInstanceConfig("kivLoginLandingPage");
  if (!landingPage || empty(landingPage)) {
    window.history.replaceState({ ...window.history.state, isSignIn: true, isAhead: false }, "");
    return true;
  }
  window.location.assign(landingPage);
  return false;
}
