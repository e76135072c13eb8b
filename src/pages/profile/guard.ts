import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { afterInvitation } from "./after-invitation.ts";

export interface ProfileVisit {
  route: string;
  user: "nobody" | "patient" | "one-time" | "back-office";
  allowsRegistration: boolean;
  mayCreatePatients: boolean;
  mayUpdatePatients: boolean;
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

const REGISTRATION = ["profile", "profile/register"];

function rulingForAdminRoute({ route, ...visit }: ProfileVisit): ProfileRuling {
  if (visit.user !== "back-office") return "landing";
  if (!route.startsWith("profile/admin/profile/")) return "open";
  const isAllowed = route === "profile/admin/profile/new" ? visit.mayCreatePatients : visit.mayUpdatePatients;
  return isAllowed ? "open" : "landing";
}

/** The first rule that has something to say decides. */
export function ruleOnProfile(visit: ProfileVisit): ProfileRuling {
  const { route, user } = visit;
  if (user === "one-time") return "search";
  if (user === "nobody") {
    if (route.includes("profile/renew-password") || route.includes("profile/spid")) return "open";
    if (REGISTRATION.includes(route)) return visit.allowsRegistration ? "open" : "sign-in";
    return route === "profile/ot_registration" ? "open" : "sign-in-and-return";
  }
  if (REGISTRATION.includes(route)) return "editor";
  return route.startsWith("profile/admin/") ? rulingForAdminRoute(visit) : "open";
}

function visitOf(KIV: Kiv): ProfileVisit {
  const has = (right: Parameters<Kiv["getLoggedUserDataField"]>[0]) => !empty(KIV.getLoggedUserDataField(right));
  const signedIn = KIV.isAdminLoggedIn() ? "back-office" : KIV.isOneTimeUser() ? "one-time" : "patient";
  const maySeeData = has("is_allowed_to_access_sensitive_data");
  return {
    route: KIV.getCurrentRoute() ?? "",
    user: KIV.isLoggedIn() ? signedIn : "nobody",
    allowsRegistration: KIV.config.isAllowedGuestRegistration(),
    mayCreatePatients: maySeeData && has("is_allowed_to_create_patient"),
    mayUpdatePatients: maySeeData && has("is_allowed_to_update_patient"),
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
      if (visit.route.startsWith("profile/invitation")) {
        const alert = { type: "info" as const, msg: t("Kiv Invitation Expired") };
        KIV.changePage("login", null, { anchor: afterInvitation(KIV, visit.route), alert });
      } else {
        KIV.changePage("login", null, { anchor });
      }
      return false;
    }
  }
}
