import type { Kiv } from "../../core/kiv.ts";
import { wayBack } from "../../core/navigation/way-back.ts";
import { isOpenByLink } from "../../core/session/link-session.ts";
import { empty } from "../../utilities/emptiness.ts";

/** Pages for someone who is signed in but still owes a code. */
const CODE_ROUTES = ["login/vcode", "login/otp"];

/** From an e-mail to a person who may well be signed in on that phone: the address wants confirming all the same. */
const CONTACT_LINK = "login/email-validation-code/";

/**
 * Leads past a sign-in page in the history. Whoever has gone back over it comes to it again from the other side, and
 * wants to go forward.
 */
function passSignIn({ history } = window): void {
  const { isAhead } = history.state;
  history.replaceState({ ...history.state, isAhead: !isAhead }, "");
  if (isAhead) history.forward();
  else history.back();
}

/** Keeps people who are signed in off the sign-in pages, and visitors where the clinic has a sign-in of its own. */
export function loginGuard(KIV: Kiv): boolean {
  const route = KIV.getCurrentRoute() ?? "";
  const isCode = CODE_ROUTES.includes(route);
  const { linkSession } = KIV;
  const { page, route: behind } = wayBack(KIV);
  // Whom a link has signed in has yet to prove who they are before they see anything else.
  const isAskedForPassword = linkSession && !isCode && !(page && isOpenByLink(KIV, page, behind));
  if (KIV.isLoggedIn() && !isAskedForPassword) {
    if ((isCode && !linkSession) || route.startsWith(CONTACT_LINK)) return true;
    if (route === "login/deferred") KIV.changePage("availabilities", "deferred");
    // Another window has signed them in, while a chosen time waits behind this one's sign-in.
    else if (page && !KIV.isUserHeld()) KIV.goToAnchorPage();
    // Whoever has registered from here goes back to where they were before, not to another page.
    else if (window.history.state?.isSignIn && KIV.currentApp && KIV.currentApp.page !== "login") passSignIn();
    else if (linkSession) {
      const first = KIV.getFirstActivePage();
      KIV.changePage(first.page, first.route);
    } else KIV.changePage("profile");
    return false;
  }
  if (isCode) {
    // The session has ended meanwhile: there is nobody left to whom the code would belong.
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
