import { t } from "../../phrases/translator.ts";
import { empty, wholeNumber } from "../../utilities/index.ts";
import { type Flag, isOn } from "../envelope.ts";
import { postalCodeExample } from "../formats/postal-codes.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { homeOfLink, isOpenByLink } from "../session/link-session.ts";
import { contactCode, isPasswordDue, owedInvitation, owedProof } from "../session/owed-proof.ts";
import { isSignInStep } from "./navigation.ts";
import { kivPageUrl } from "./page-address.ts";
import { formatPageRoute, type PageRoute } from "./page-route.ts";
import {
  firstActivePage,
  isOpenBeforeSignIn,
  isRoute,
  mayNavigate,
  menuEntries,
  type PageEntry,
} from "./page-table.ts";
import { profileGaps } from "./profile-check.ts";
import { ruleOn, type Visit } from "./route-rules.ts";

export type QueryParameters = Record<string, unknown>;

export interface GuardMembers {
  getPageConfigMapping(): Record<string, PageEntry[]>;
  getFirstActivePage(): PageRoute;
  canNavigateToPage(page: string, route?: string): boolean;
  checkLoginFirstWhiteListPages(page: string, route?: string): boolean;
  getProfileFieldToUpdate(user?: Partial<UserFields>): string[];
  checkIfProfileIsComplete(route?: string): boolean;
  checkIfPrivacyUpdated(route?: string): boolean;
  /** True while the signed-in person owes something first, such as a new password, and is led back to it from anywhere. */
  isUserHeld(): boolean;
  /** Whether the guard will let somebody who is not signed in see the page, without a word or a detour. */
  isOpenToVisitor(page: string, route: string): boolean;
  /** True lets the page's action run; false means that the guard has led the user elsewhere. */
  routeGuard(page?: string, route?: string): boolean;
  getKivPageUrl(
    target: { page?: string; route?: string },
    parameters?: QueryParameters,
    leftOut?: readonly string[],
    external?: boolean,
    freshQuery?: boolean,
  ): string;
}

type PrivacyDeadline = { enabled?: number | string; minDate?: number | string };

export interface SingleSignOnSettings {
  privacyPolicyConfigurations?: {
    keepPrivacyUpToDate?: PrivacyDeadline;
    generalPrivacyCommunicationType?: number | string;
    privacyUrl?: string;
  };
}

declare module "../config/instance-settings.ts" {
  interface InstanceSettings {
    keepPrivacyUpToDate: PrivacyDeadline;
    singleSignOn: SingleSignOnSettings;
    viewOptions: { isLoginRequired?: Flag; shareView?: Flag; saveOnCloud?: Flag };
    letKivIframeBecomeParentOnMobile: Flag;
    forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: Flag;
  }
}

function describeVisit(KIV: Kiv, page: string, route: string): Visit {
  const { config } = KIV;
  const user = KIV.isAdminLoggedIn() ? "back-office" : "patient";
  const owes = owedProof(KIV);
  return {
    page,
    route,
    user: KIV.isLoggedIn() ? user : "nobody",
    owes,
    invitation: owes === "invitation" ? owedInvitation(KIV) : undefined,
    isPasswordExpired: isPasswordDue(KIV),
    hasPhone: !empty(KIV.getLoggedUserDataField("phone")),
    backOfficeCodes: !empty(config.getInstanceConfig("backofficeUsersVcodeEnabled")),
    contactCode: contactCode(KIV),
    mustSignIn:
      (isOn(KIV.querystring.loginFirst) || config.isSettingOn("loginFirst")) &&
      !isOpenBeforeSignIn(KIV.pages, page, route),
    registersOneTimeUsersFirst: !empty(KIV.querystring.otufirst),
  };
}

/** Whether the clinic's privacy policy has changed since the patient accepted it. */
export function isPrivacyOutdated(KIV: Kiv): boolean {
  const deadline = KIV.isSSOUser()
    ? KIV.config.getInstanceConfig("singleSignOn")?.privacyPolicyConfigurations?.keepPrivacyUpToDate
    : KIV.config.getInstanceConfig("keepPrivacyUpToDate");
  if (!deadline || !isOn(deadline.enabled)) return false;
  const accepted = KIV.getPrivacyHistoryPrivacyModified();
  // What cannot be read as a moment is no acceptance.
  return empty(accepted) || !(wholeNumber(accepted) >= (wholeNumber(deadline.minDate) || 0));
}

function profileMembers(KIV: Kiv) {
  const isPatient = () => KIV.isLoggedIn() && !KIV.isAdminLoggedIn() && !KIV.isOneTimeUser();

  return {
    getProfileFieldToUpdate(user) {
      const own = KIV.getLoggedUserData() ?? {};
      const record = empty(user) || !user ? own : user;
      const setting = (name: string): unknown => KIV.config.getInstanceConfig(name);
      const { fields, postalCode } = profileGaps(record, setting, String(record.id) === String(own.id));
      if (postalCode === "missing") KIV.execute("KIV:alert:danger", { msg: t("Cp is required") });
      if (postalCode === "malformed") {
        const example = postalCodeExample(KIV.config.getInstanceConfig("defaultPrefix"));
        KIV.execute("KIV:alert:danger", { msg: t("KIV Invalid Zip Code Format", [example]) });
      }
      return fields;
    },

    checkIfProfileIsComplete(route = "") {
      const isChecked = KIV.config.isSettingOn("forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven");
      if (!isChecked || !isPatient() || KIV.isAuthModeEnabled()) return true;
      if (!KIV.getProfileFieldToUpdate().length || isRoute(KIV.pages, "undisturbed", route)) return true;
      KIV.changePage("profile", "profile/complete");
      return false;
    },

    checkIfPrivacyUpdated(route = "") {
      if (!isPatient() || !isPrivacyOutdated(KIV) || route.includes("profile/update_privacy")) return true;
      KIV.changePage("profile", "profile/update_privacy");
      return false;
    },
  } satisfies Partial<GuardMembers>;
}

export function guardMembers(KIV: Kiv): GuardMembers {
  const isVisible = (menuKey: string) => KIV.TM.isMenuPageVisibileForUserRole(menuKey);

  function goToFirstActivePage(): void {
    const { page, route } = KIV.getFirstActivePage();
    KIV.changePage(page, route);
  }

  function goToLanding(): void {
    if (KIV.isAdminLoggedIn()) KIV.notUserLandingPageAfterLogin();
    else goToFirstActivePage();
  }

  /** True when a deep link leads away from here. */
  function followsLink(page: string, route: string): boolean {
    const link = KIV.queryStringSchemaUrl;
    if (!link.doChangePageForSchemaUrl) return false;
    link.doChangePageForSchemaUrl = false;
    const target = formatPageRoute(KIV, link.forcePage, link.forceRoute);
    if (target.page === page && target.route === route) return false;
    KIV.changePage(link.forcePage, link.forceRoute);
    return true;
  }

  function staysOnAllowedPage(page: string, route: string): boolean {
    if (page === "index" || KIV.canNavigateToPage(page, route)) return true;
    // Whose page it is shows only once they have signed in.
    if (page === "patients" && !KIV.isLoggedIn()) KIV.changePage("login", null, { anchor: { page, route } });
    // An operator's landing page may be the very one that the clinic hides; a doctor's is the agenda.
    else if (page === "patients" && !KIV.isBaseResourceLoggedIn()) goToFirstActivePage();
    // An appointment's own page cancels it, too.
    else if (route.startsWith("reservations/cancel") && KIV.canNavigateToPage(page, page)) KIV.changePage(page);
    else goToLanding();
    return false;
  }

  return {
    ...profileMembers(KIV),
    getPageConfigMapping: () => menuEntries(KIV.pages),
    getFirstActivePage: () => homeOfLink(KIV) ?? firstActivePage(KIV.pages, isVisible),
    canNavigateToPage: (page, route = "") => mayNavigate(KIV.pages, page, route, isVisible),
    checkLoginFirstWhiteListPages: (page, route = "") => isOpenBeforeSignIn(KIV.pages, page, route),
    getKivPageUrl: kivPageUrl(KIV),
    isUserHeld: () => KIV.isLoggedIn() && ruleOn(describeVisit(KIV, "search", "search")).kind === "detour",

    isOpenToVisitor: (page, route) =>
      !KIV.isLoggedIn() &&
      !KIV.queryStringSchemaUrl.doChangePageForSchemaUrl &&
      ruleOn(describeVisit(KIV, page, route)).kind === "open" &&
      KIV.canNavigateToPage(page, route),

    routeGuard(page = KIV.getCurrentPage() ?? "", route = KIV.getCurrentRoute() ?? "") {
      if (!isOpenByLink(KIV, page, route)) {
        KIV.changePage("login", null, { anchor: { page, route } });
        return false;
      }
      const ruling = ruleOn(describeVisit(KIV, page, route));
      switch (ruling.kind) {
        case "settled":
          return true;
        case "landing":
          goToLanding();
          return false;
        case "detour": {
          const { detour } = ruling;
          // A step of the sign-in, done again, would lead nowhere.
          const returns = detour.returns && !isSignInStep(page, route);
          KIV.changePage(detour.page, detour.route, returns ? { anchor: { page, route } } : undefined);
          return false;
        }
      }
      if (ruling.remindsOfContactCode) {
        const msg = t("Vcode Pending Validation");
        KIV.execute("KIV:alert", { type: "warning", msg, showVcodeLink: true, reminder: "contact" });
      }
      return (
        KIV.checkIfPrivacyUpdated(route) &&
        KIV.checkIfProfileIsComplete(route) &&
        !followsLink(page, route) &&
        staysOnAllowedPage(page, route)
      );
    },
  };
}
