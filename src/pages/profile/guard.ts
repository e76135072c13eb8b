import type { Kiv } from "../../core/kiv.ts";
import { isInvitation } from "../../core/session/owed-proof.ts";
import { t } from "../../phrases/translator.ts";
import { canOperatorCreatePatient, canOperatorUpdatePatient } from "../../staff/rights.ts";
import { readVisit } from "../../visit/visit.ts";
import { afterInvitation } from "./after-invitation.ts";

export interface ProfileVisit {
  route: string;
  user: "nobody" | "patient" | "one-time" | "back-office";
  allowsRegistration: boolean;
  allowsFamilies: boolean;
  mayCreatePatients: boolean;
  mayUpdatePatients: boolean;
  /** A booking waits, which may take a stored card. */
  isBooking?: boolean;
}

export type ProfileRuling =
  | "open"
  | "search"
  /** The first page of this person's menu. */
  | "landing"
  /** The signed-in user has no use for the registration. */
  | "editor"
  /** To the sign-in, which leads on to the profile. */
  | "sign-in"
  /** To the sign-in, which leads back here. */
  | "sign-in-and-return";

const BACK = "sign-in-and-return";

/**
 * Who may open which route. The first that fits counts; what somebody signed in needs a right for stands in words.
 * Relatives, their missing data and the removal of an account are a patient's own affair: staff have pages of their own
 * for patients.
 */
const access: readonly [
  route: RegExp,
  access: {
    visitor: ProfileRuling | "if allowed";
    patient: ProfileRuling | "if allowed";
    staff: ProfileRuling | "creates" | "updates";
  },
][] = [
  [/^profile(\/register)?$/, { visitor: "if allowed", patient: "editor", staff: "editor" }],
  [/^profile\/ot_registration$/, { visitor: "open", patient: "editor", staff: "editor" }],
  [/^profile\/(renew-password|spid)/, { visitor: "open", patient: "open", staff: "open" }],
  [/^profile\/admin\/profile\/new$/, { visitor: BACK, patient: "landing", staff: "creates" }],
  [/^profile\/admin\/profile/, { visitor: BACK, patient: "landing", staff: "updates" }],
  [/^profile\/admin/, { visitor: BACK, patient: "landing", staff: "open" }],
  // Without relatives the first opens the form of a new one, too.
  [/^profile\/family(\/new)?$/, { visitor: BACK, patient: "if allowed", staff: "landing" }],
  [/^profile\/(family|complete|advanced_options)/, { visitor: BACK, patient: "open", staff: "landing" }],
  [/^profile/, { visitor: BACK, patient: "open", staff: "open" }],
];

export function ruleOnProfile(visit: ProfileVisit): ProfileRuling {
  const { route, user } = visit;
  // A code that has signed them in gives way to a password, as everybody's.
  if (user === "one-time") {
    const isNeeded = visit.isBooking && route === "profile/payment_method";
    return isNeeded || /^profile\/(expired|renew-password)/.test(route) ? "open" : "search";
  }
  const rules = access.find(([pattern]) => pattern.test(route))?.[1];
  if (!rules) return "landing";
  if (user === "patient") {
    if (rules.patient !== "if allowed") return rules.patient;
    return visit.allowsFamilies ? "open" : "landing";
  }
  if (user === "nobody") {
    if (rules.visitor !== "if allowed") return rules.visitor;
    return visit.allowsRegistration ? "open" : "sign-in";
  }
  if (rules.staff === "creates") return visit.mayCreatePatients ? "open" : "landing";
  if (rules.staff === "updates") return visit.mayUpdatePatients ? "open" : "landing";
  return rules.staff;
}

function visitOf(KIV: Kiv): ProfileVisit {
  const signedIn = KIV.isAdminLoggedIn() ? "back-office" : KIV.isOneTimeUser() ? "one-time" : "patient";
  return {
    route: KIV.getCurrentRoute() ?? "",
    user: KIV.isLoggedIn() ? signedIn : "nobody",
    allowsRegistration: KIV.config.isAllowedGuestRegistration(),
    allowsFamilies: KIV.config.allowFamilies(),
    mayCreatePatients: canOperatorCreatePatient(KIV),
    mayUpdatePatients: canOperatorUpdatePatient(KIV),
    isBooking: readVisit(KIV, "selected") !== undefined,
  };
}

/** Runs after the app's own route guard. */
export function profileGuard(KIV: Kiv): boolean {
  const visit = visitOf(KIV);
  switch (ruleOnProfile(visit)) {
    case "open":
      return true;
    case "search":
      KIV.changePage("search");
      return false;
    case "landing": {
      if (KIV.isAdminLoggedIn()) {
        KIV.notUserLandingPageAfterLogin();
        return false;
      }
      const { page, route } = KIV.getFirstActivePage();
      KIV.changePage(page, route);
      return false;
    }
    case "editor":
      // In the place of the registration, which would send whoever goes back here again.
      KIV.navigate("profile/edit", { trigger: true, replace: true });
      return false;
    case "sign-in":
      KIV.changePage("login", null, { anchor: { page: "profile", route: "profile/edit" } });
      return false;
    case "sign-in-and-return": {
      const anchor = { page: "profile", route: visit.route };
      if (isInvitation(visit.route)) {
        const alert = { type: "info" as const, msg: t("Kiv Invitation Expired") };
        KIV.changePage("login", null, { anchor: afterInvitation(visit.route), alert });
      } else {
        KIV.changePage("login", null, { anchor });
      }
      return false;
    }
  }
}
