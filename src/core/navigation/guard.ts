import { t } from "../../translations/translator.ts";
import { empty, toInteger } from "../../utilities/index.ts";
import { getPostalCodeExample } from "../formats/postal-codes.ts";
import type { Kiv, UserFields } from "../kiv.ts";
import { type Flag, isFlagOn } from "../platform-data.ts";
import { getLinkHome, isPageAllowedForLink } from "../session/link-session.ts";
import {
  getContactVerificationState,
  getPendingInvitationRoute,
  getPendingVerification,
  isPasswordExpired,
} from "../session/pending-verification.ts";
import { isSignInStep } from "./navigation.ts";
import { formatPageRoute, type PageRoute } from "./page-route.ts";
import {
  canOpenBeforeSignIn,
  findFirstVisiblePage,
  getMenuAccessRules,
  isAllowedByMenu,
  isRouteInExceptionList,
  type MenuAccessRule,
} from "./page-table.ts";
import { createPageUrlBuilder } from "./page-url.ts";
import { findProfileGaps } from "./profile-check.ts";
import { decideRoute, type RouteDecisionInput } from "./route-rules.ts";

export type QueryParameters = Record<string, unknown>;

export interface GuardMembers {
  getPageConfigMapping(): Record<string, MenuAccessRule[]>;
  getFirstActivePage(): PageRoute;
  canNavigateToPage(page: string, route?: string): boolean;
  checkLoginFirstWhiteListPages(page: string, route?: string): boolean;
  getProfileFieldToUpdate(user?: Partial<UserFields>): string[];
  checkIfProfileIsComplete(route?: string): boolean;
  checkIfPrivacyUpdated(route?: string): boolean;
  /**
   * True while a signed-in user must first complete a step, such as a new password. Most pages then redirect to that
   * step.
   */
  isNavigationBlocked(): boolean;
  /** Whether a visitor who is not signed in can open the page without a redirect or an alert. */
  canVisitorOpen(page: string, route: string): boolean;
  /** Returns true if the page may be shown. Otherwise redirects the user and returns false. */
  routeGuard(page?: string, route?: string): boolean;
  getKivPageUrl(
    target: { page?: string; route?: string },
    parameters?: QueryParameters,
    removedParameters?: readonly string[],
    external?: boolean,
    clearsQuery?: boolean,
  ): string;
}

type PrivacyUpdateSettings = { enabled?: number | string; minDate?: number | string };

export interface SingleSignOnSettings {
  privacyPolicyConfigurations?: {
    keepPrivacyUpToDate?: PrivacyUpdateSettings;
    generalPrivacyCommunicationType?: number | string;
    privacyUrl?: string;
  };
}

declare module "../config/instance-settings.ts" {
  interface InstanceSettings {
    keepPrivacyUpToDate: PrivacyUpdateSettings;
    singleSignOn: SingleSignOnSettings;
    viewOptions: { isLoginRequired?: Flag; shareView?: Flag; saveOnCloud?: Flag };
    letKivIframeBecomeParentOnMobile: Flag;
    forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: Flag;
  }
}

function getRouteDecisionInput(KIV: Kiv, page: string, route: string): RouteDecisionInput {
  const { config } = KIV;
  const user = KIV.isAdminLoggedIn() ? "back-office" : "patient";
  const pendingVerification = getPendingVerification(KIV);
  return {
    page,
    route,
    user: KIV.isLoggedIn() ? user : "nobody",
    pendingVerification,
    invitation: pendingVerification === "invitation" ? getPendingInvitationRoute(KIV) : undefined,
    isPasswordExpired: isPasswordExpired(KIV),
    hasPhone: !empty(KIV.getLoggedUserDataField("phone")),
    requiresStaffCode: !empty(config.getInstanceConfig("backofficeUsersVcodeEnabled")),
    contactVerification: getContactVerificationState(KIV),
    requiresSignIn:
      (isFlagOn(KIV.querystring.loginFirst) || config.isSettingOn("loginFirst")) &&
      !canOpenBeforeSignIn(KIV.pages, page, route),
    requiresOneTimeRegistration: !empty(KIV.querystring.otufirst),
  };
}

/**
 * Whether the patient must accept the clinic's privacy policy, because it has changed or was never accepted. False if
 * the clinic does not check this.
 */
export function isPrivacyOutdated(KIV: Kiv): boolean {
  const updateSettings = KIV.isSSOUser()
    ? KIV.config.getInstanceConfig("singleSignOn")?.privacyPolicyConfigurations?.keepPrivacyUpToDate
    : KIV.config.getInstanceConfig("keepPrivacyUpToDate");
  if (!updateSettings || !isFlagOn(updateSettings.enabled)) return false;
  const acceptedAt = KIV.permanentLocalStorage.get("privacyAcceptedAt") ?? KIV.getPrivacyHistoryPrivacyModified();
  // A value that is not a timestamp means that the patient has not accepted the policy.
  return empty(acceptedAt) || !(toInteger(acceptedAt) >= (toInteger(updateSettings.minDate) || 0));
}

function createProfileCheckMembers(KIV: Kiv) {
  const isPatient = () => KIV.isLoggedIn() && !KIV.isAdminLoggedIn() && !KIV.isOneTimeUser();

  return {
    getProfileFieldToUpdate(user) {
      const loggedUser = KIV.getLoggedUserData() ?? {};
      const record = empty(user) || !user ? loggedUser : user;
      const getSetting = (name: string): unknown => KIV.config.getInstanceConfig(name);
      const { fields, postalCode } = findProfileGaps(record, getSetting, String(record.id) === String(loggedUser.id));
      if (postalCode === "missing") KIV.execute("KIV:alert:danger", { msg: t("Cp is required") });
      if (postalCode === "malformed") {
        const example = getPostalCodeExample(KIV.config.getInstanceConfig("defaultPrefix"));
        KIV.execute("KIV:alert:danger", { msg: t("KIV Invalid Zip Code Format", [example]) });
      }
      return fields;
    },

    checkIfProfileIsComplete(route = "") {
      const isCheckEnabled = KIV.config.isSettingOn("forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven");
      if (!isCheckEnabled || !isPatient() || KIV.isAuthModeEnabled()) return true;
      if (
        !KIV.getProfileFieldToUpdate().length ||
        isRouteInExceptionList(KIV.pages, "routesWithoutProfileCheck", route)
      )
        return true;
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

export function createGuardMembers(KIV: Kiv): GuardMembers {
  const isVisible = (menuKey: string) => KIV.TM.isMenuPageVisibileForUserRole(menuKey);

  function goToFirstActivePage(): void {
    const { page, route } = KIV.getFirstActivePage();
    KIV.changePage(page, route);
  }

  function goToLanding(): void {
    if (KIV.isAdminLoggedIn()) KIV.notUserLandingPageAfterLogin();
    else goToFirstActivePage();
  }

  /** Redirects to the page of a deep link. Returns false if there is none, or if this is already the page. */
  function redirectToDeepLink(page: string, route: string): boolean {
    const link = KIV.queryStringSchemaUrl;
    if (!link.doChangePageForSchemaUrl) return false;
    link.doChangePageForSchemaUrl = false;
    const target = formatPageRoute(KIV, link.forcePage, link.forceRoute);
    if (target.page === page && target.route === route) return false;
    KIV.changePage(link.forcePage, link.forceRoute);
    return true;
  }

  function ensurePageIsAllowed(page: string, route: string): boolean {
    if (page === "index" || KIV.canNavigateToPage(page, route)) return true;
    // Asks for the sign-in first, because only then the app knows whether this user may see patients.
    if (page === "patients" && !KIV.isLoggedIn()) KIV.changePage("login", null, { anchor: { page, route } });
    // Opens the first visible page for operators, because the clinic has hidden the patients page, which is their
    // landing page. A doctor's landing page is the agenda.
    else if (page === "patients" && !KIV.isBaseResourceLoggedIn()) goToFirstActivePage();
    // Opens the list of appointments instead, because an appointment can also be cancelled on its own page.
    else if (route.startsWith("reservations/cancel") && KIV.canNavigateToPage(page, page)) KIV.changePage(page);
    else goToLanding();
    return false;
  }

  return {
    ...createProfileCheckMembers(KIV),
    getPageConfigMapping: () => getMenuAccessRules(KIV.pages),
    getFirstActivePage: () =>
      getLinkHome(KIV) ??
      findFirstVisiblePage(
        KIV.pages,
        // Skips the list for cancelling appointments if staff are signed in, because it redirects them to other pages.
        (menuKey) => isVisible(menuKey) && !(menuKey === "cancelReservations" && KIV.isAdminLoggedIn()),
      ),
    canNavigateToPage: (page, route = "") => isAllowedByMenu(KIV.pages, page, route, isVisible),
    checkLoginFirstWhiteListPages: (page, route = "") => canOpenBeforeSignIn(KIV.pages, page, route),
    getKivPageUrl: createPageUrlBuilder(KIV),
    isNavigationBlocked: () =>
      KIV.isLoggedIn() && decideRoute(getRouteDecisionInput(KIV, "search", "search")).kind === "redirect",

    canVisitorOpen: (page, route) =>
      !KIV.isLoggedIn() &&
      !KIV.queryStringSchemaUrl.doChangePageForSchemaUrl &&
      decideRoute(getRouteDecisionInput(KIV, page, route)).kind === "open" &&
      KIV.canNavigateToPage(page, route),

    routeGuard(page = KIV.getCurrentPage() ?? "", route = KIV.getCurrentRoute() ?? "") {
      if (!isPageAllowedForLink(KIV, page, route)) {
        KIV.changePage("login", null, { anchor: { page, route } });
        return false;
      }
      const decision = decideRoute(getRouteDecisionInput(KIV, page, route));
      switch (decision.kind) {
        case "settled":
          return true;
        case "landing":
          goToLanding();
          return false;
        case "redirect": {
          const { redirect } = decision;
          // Does not return to a step of the sign-in, because it is already done when the detour ends.
          const shouldReturn = redirect.shouldReturn && !isSignInStep(page, route);
          KIV.changePage(redirect.page, redirect.route, shouldReturn ? { anchor: { page, route } } : undefined);
          return false;
        }
      }
      if (decision.shouldRemindOfContact) {
        const msg = t("Vcode Pending Validation");
        KIV.execute("KIV:alert", { type: "warning", msg, showVcodeLink: true, secondaryAlertName: "contact" });
      }
      return (
        KIV.checkIfPrivacyUpdated(route) &&
        KIV.checkIfProfileIsComplete(route) &&
        !redirectToDeepLink(page, route) &&
        ensurePageIsAllowed(page, route)
      );
    },
  };
}
