import type { Kiv } from "../../core/kiv.ts";
import { wayBack } from "../../core/navigation/way-back.ts";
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
  // Whom a link has signed in has yet to prove who they are before they see the profile.
  const isAskedForPassword = linkSession && !isCode && wayBack(KIV).page === "profile";
  if (KIV.isLoggedIn() && !isAskedForPassword) {
    if ((isCode && !linkSession) || route.startsWith(CONTACT_LINK)) return true;
    if (route === "login/deferred") KIV.changePage("availabilities", "deferred");
    // Another window has signed them in, while a chosen time waits behind this one's sign-in.
    else if (wayBack(KIV).page && !KIV.isUserHeld()) KIV.goToAnchorPage();
    // Whoever has registered from here goes back to where they were before, not to another page.
    else if (window.history.state?.isSignIn && KIV.currentApp && KIV.currentApp.page !== "login") passSignIn();
    else KIV.changePage(linkSession ? KIV.getFirstActivePage().page : "profile");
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
