import type { Flag } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { pageGlobals } from "../../core/start/globals.ts";
import { t } from "../../phrases/translator.ts";
import { empty, wholeNumber } from "../../utilities/index.ts";
import { informationPages } from "./information-pages.ts";
import { logoutFromMenu, type MenuItem, menuItem, present } from "./menu-item.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    personalHealthRecord: Flag;
    defaultDownloadsPath: string;
  }
}

function appointments(KIV: Kiv): MenuItem {
  const opensAgenda =
    KIV.isAdminLoggedIn() && !empty(KIV.getLoggedUserDataField("is_allowed_to_access_my_reservations_page"));
  return menuItem({
    config: "myReservations",
    page: opensAgenda ? "agenda" : "reservations",
    label: KIV.TM.getMenuPageTitle("myReservations", "Appointments"),
    icon: opensAgenda ? "qv-icon-list" : "qv-icon-list qv-customer-icon-reservations",
    e2eid: "goto-myReservations",
  });
}

function results(KIV: Kiv): MenuItem | false {
  const { TM, config } = KIV;
  if (!empty(config.getInstanceConfig("personalHealthRecord"))) {
    return (
      TM.isMenuPageVisibileForUserRole("dossier") &&
      menuItem({
        config: "dossier",
        page: "dossier",
        label: TM.getMenuPageTitle("dossier", "Dossier Page Dossier"),
        icon: "qv-icon-folder-open",
        e2eid: "goto-dossier",
      })
    );
  }
  return (
    TM.isMenuPageVisibileForUserRole("downloads") &&
    !empty(config.getInstanceConfig("defaultDownloadsPath")) &&
    menuItem({
      config: "downloads",
      page: "downloads",
      label: TM.getMenuPageTitle("downloads", "Medical Results"),
      icon: "qv-icon-arrow-circle-down",
      e2eid: "goto-downloads",
      onClick() {
        const address = TM.getMenuPageUrl("downloads");
        if (address) KIV.DM.openURLNewTab(address, config.isMobileApp());
        else KIV.changePage("downloads");
      },
    })
  );
}

function ownPages(KIV: Kiv): MenuItem | false {
  if (!KIV.isLoggedIn() && wholeNumber(KIV.config.getInstanceConfig("disableLogin")) === 0) {
    return menuItem({
      config: KIV.TM.isMenuPageVisibileForUserRole("profile") ? "profile" : "login",
      page: "login",
      label: t("Start Session"),
      icon: "qv-icon-user qv-customer-icon-profile",
      e2eid: "goto-login",
    });
  }
  if (KIV.TM.isMenuPageVisibileForUserRole("profile")) {
    return (
      !KIV.isOneTimeUser() &&
      menuItem({
        config: "profile",
        page: "profile",
        label: KIV.TM.getMenuPageTitle("profile", "Change My Profile Information/Password"),
        icon: "qv-icon-user qv-customer-icon-profile",
        e2eid: "goto-profile",
      })
    );
  }
  if (!KIV.isLoggedIn()) return menuItem({ config: "login", page: "login", label: t("Start Session") });
  return (
    !KIV.isOneTimeUser() &&
    menuItem({
      config: "profile",
      page: "profile",
      route: "profile/advanced_options",
      label: t("Kiv Profile Privacy"),
      icon: "qv-icon-lock",
    })
  );
}

function logout(KIV: Kiv): MenuItem | false {
  if (!KIV.isLoggedIn()) return false;
  if (KIV.isOneTimeUser()) {
    return menuItem({
      config: "logout",
      label: t("Onetime Kill Session"),
      icon: "qv-icon-sign-out",
      e2eid: "logout-otu-button",
      onClick: () => KIV.killOneTimeSession(),
    });
  }
  return (
    KIV.TM.isMenuPageVisibileForUserRole("logout") &&
    menuItem({
      config: "logout",
      label: KIV.TM.getMenuPageTitle("logout", "Log Out"),
      icon: "qv-icon-sign-out",
      e2eid: "logout-button",
      onClick: () => logoutFromMenu(KIV),
    })
  );
}

/** What the desktop keeps on its right side. */
function phoneEntries(KIV: Kiv): (MenuItem | false)[] {
  const { TM, config } = KIV;
  const visible = TM.isMenuPageVisibileForUserRole;
  return [
    visible("info") &&
      menuItem({
        config: "info",
        page: "contactus",
        route: "custom",
        label: TM.getMenuPageTitle("info", "Menu info"),
        icon: "qv-icon-phone qv-customer-icon-contactus",
      }),
    ownPages(KIV),
    visible("support") &&
      menuItem({
        config: "support",
        page: "contactus",
        route: "support",
        label: TM.getMenuPageTitle("support", "Support"),
        icon: "qv-icon-envelope qv-customer-icon-support",
      }),
    !empty(pageGlobals().customerConfig?.showSelectInstance) &&
      menuItem({ page: "find_instances", label: t("Change Location"), icon: "qv-icon-map-marker-alt" }),
    wholeNumber(config.getInstanceConfig("disableKivLanguageChoice")) === 0 &&
      menuItem({
        config: "languageChoice",
        label: t("KIV Select Language Menu Item"),
        icon: "qv-icon-globe-light qv-customer-icon-language",
        e2eid: "side-menu-language",
      }),
    logout(KIV),
  ];
}

/** The navbar's entries on a desktop; on a phone those of the bottom bar and the side menu together. */
export function buildMainMenu(KIV: Kiv): MenuItem[] {
  const { TM, config } = KIV;
  const visible = TM.isMenuPageVisibileForUserRole;
  return present([
    visible("home") &&
      (config.isMobileApp() || !empty(KIV.querystring.forceHomeBottomBar)) &&
      menuItem({
        config: "home",
        page: "home",
        label: TM.getMenuPageTitle("home", "App Menu Home"),
        icon: "qv-icon-home",
      }),
    visible("search") &&
      menuItem({
        config: "search",
        page: "search",
        label: TM.getMenuPageTitle("search", "Make a Reservation"),
        icon: "qv-icon-calendar",
        e2eid: "goto-search",
      }),
    visible("myReservations") && !KIV.isKioskKiv() && !KIV.isOneTimeUser() && appointments(KIV),
    visible("patients") &&
      menuItem({ config: "patients", page: "patients", label: t("Menu patients"), icon: "qv-icon-list" }),
    visible("cancelReservations") &&
      menuItem({
        config: "cancelReservations",
        page: "reservations",
        route: "cancel",
        label: TM.getMenuPageTitle("cancelReservations", "Menu cancelReservations"),
        icon: "qv-icon-trash-alt qv-customer-icon-cancel-reservations",
        e2eid: "goto-cancel",
      }),
    results(KIV),
    ...informationPages(KIV),
    visible("findDoctor") &&
      config.isSearchWidgetEnabled("resources") &&
      menuItem({
        config: "findDoctor",
        page: "find_doctor",
        label: TM.getMenuPageTitle("findDoctor", "Find Doctors"),
        icon: "qv-icon-stethoscope",
      }),
    visible("findLocation") &&
      config.isSearchWidgetEnabled("areas") &&
      menuItem({
        config: "findLocation",
        page: "find_location",
        label: TM.getMenuPageTitle("findLocation", "Find Locations"),
        icon: "qv-icon-map qv-customer-icon-findlocation",
      }),
    ...(config.isMobile() ? phoneEntries(KIV) : []),
  ]);
}
