/*
 * Maps page names to what the rest of the app needs before a page's code has arrived: a function
 * that imports the code, the menu keys and links that lead there, the back titles and the routes
 * exempt from certain checks. The imports stand inside functions, so the browser requests a page's
 * code only when its `load` runs. Link conditions receive `KIV` at call time, so they answer for
 * the current session. Pages that staff work with share one `prepare`, which swaps its own
 * implementation after the first load. `widgets` offers parts of pages through the same kind of
 * loader.
 */
import { usesNewerPage } from "../core/config/newer-pages.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Page, PageTable } from "../core/navigation/page-table.ts";
import type { WidgetImports } from "../core/page/widgets.ts";
import { canOpenAgenda } from "../core/session/staff-rights.ts";
import { getPageGlobals } from "../core/start/globals.ts";
import { loadPageTranslations } from "../translations/translator.ts";
import { empty } from "../utilities/index.ts";
import {
  canManagePrivacy,
  canSeeProfile,
  createDownloadsOpener,
  getExternalBlogOpener,
  hasClinicContactDetails,
  hasFamilyMembers,
  isHealthRecordEnabled,
  isProfileHidden,
  shouldOfferSignIn,
} from "./menu-links.ts";

/** Loads the newer search page with its own translations. */
async function loadNewerSearchPage() {
  // Both requests start before the wait, so the delay is that of the slower one, not the sum. If
  // either fails, the whole load rejects. Only the module is kept from the results; the
  // translations are needed just for being loaded.
  const [code] = await Promise.all([import("./new-search/index.ts"), loadPageTranslations("new-search")]);
  return code;
}

/**
 * Shared by the two `myReservations` links, in `reservations` and in `agenda`, so a kiosk or a
 * one-time user gets neither of them.
 */
const canOpenOwnAppointments = (KIV: Kiv) => !KIV.isKioskKiv() && !KIV.isOneTimeUser();

/** Loads the older or the newer health record. Both use the same translations. */
async function loadHealthRecord(KIV: Kiv) {
  // No `await` here: the chosen import is already under way while the next line requests the
  // translations. The other version is not downloaded.
  const page = usesNewerPage(KIV, "dossier") ? import("./new-dossier/index.ts") : import("./dossier/index.ts");
  const [code] = await Promise.all([page, loadPageTranslations("health-record")]);
  return code;
}

/** Waits for the page's code, and loads the translations that all staff pages share. */
async function loadWithStaffTranslations<Code>(codeImport: Promise<Code>): Promise<Code> {
  // The caller's `import()` runs while the argument is evaluated, so the code is already on its
  // way when the translations are requested.
  const [code] = await Promise.all([codeImport, loadPageTranslations("staff")]);
  return code;
}

/**
 * Prepares a page if staff are signed in. The first call for staff loads the code and replaces this function. Later
 * calls run at once, so that staff can start typing immediately.
 */
let currentPrepareStaffPage: Page["prepare"] = (KIV) =>
  KIV.isAdminLoggedIn()
    ? loadWithStaffTranslations(import("../staff/phone-calls.ts")).then((code) => {
        // The replacement happens only after a successful import. Until then, or after a failure,
        // the next staff call takes the loading path again. Calls that overlap do no harm, because
        // they all assign the same function of the same module. For anyone but staff nothing is
        // replaced, so a later staff sign-in still triggers the load.
        currentPrepareStaffPage = code.prepareStaffPage;
        return currentPrepareStaffPage(KIV);
      })
    : undefined;
/**
 * The page table must hold this wrapper and not `currentPrepareStaffPage` itself. The wrapper
 * reads the variable on each call, whereas a direct reference would keep the first function in
 * every entry and miss the replacement.
 */
const preparePageForStaff: Page["prepare"] = (KIV) => currentPrepareStaffPage?.(KIV);

/**
 * All pages, with everything that the rest of the app needs to know about them. The start page is the first one in this
 * order that the clinic's menu shows.
 */
export const pages: PageTable = {
  search: {
    // The choice between the two versions is made on each call, because it depends on the `KIV`
    // passed in. Only the newer page has its translations requested here.
    load: (KIV) => (usesNewerPage(KIV, "search") ? loadNewerSearchPage() : import("./search/index.ts")),
    prepare: preparePageForStaff,
    menu: { search: "" },
    links: [
      {
        config: "search",
        menus: ["main"],
        position: 20,
        label: "Make a Reservation",
        icon: "qv-icon-calendar",
        marker: "goto-search",
      },
    ],
  },
  reservations: {
    // Back title patterns can overlap: a route with `print` and `fromPage/home` fits both
    // `*print*fromPage/home*` and `*print*`. The narrower patterns stand first.
    load: () => import("./reservations/index.ts"),
    menu: { myReservations: "reservations", cancelReservations: "reservations/cancel" },
    links: [
      {
        config: "myReservations",
        // Opposite of the condition in `agenda`, which has the same `config`, position and label.
        // For a patient without agenda rights this link shows, and for staff who have them the
        // other one does. Change both conditions together, or the menu gets two entries for
        // appointments or none.
        isLinkShown: (KIV) => canOpenOwnAppointments(KIV) && !canOpenAgenda(KIV),
        menus: ["main"],
        position: 30,
        label: "Appointments",
        icon: "qv-icon-list qv-customer-icon-reservations",
        marker: "goto-myReservations",
      },
      {
        config: "cancelReservations",
        menus: ["main"],
        position: 50,
        label: "Menu cancelReservations",
        icon: "qv-icon-trash-alt qv-customer-icon-cancel-reservations",
        marker: "goto-cancel",
        route: "cancel",
        hasOwnActiveState: true,
      },
    ],
    backTitle: "Kiv Appointments",
    backTitles: {
      "*cancel*": "Kiv Appointments",
      "*print*fromPage/home*": "Kiv Back To Home",
      "*print*fromPage/first*": "Go Back",
      "*print*": { signedIn: "Kiv Back To Reservations", visitor: "Onetime Kill Session" },
    },
    routesWithoutProfileCheck: ["reservations*/print*"],
    routesBeforeSignIn: ["reservations*/print*"],
  },
  agenda: {
    // This entry has no `menu` key of its own. Its link relies on `myReservations`, which the
    // `reservations` entry maps to a route.
    load: () => loadWithStaffTranslations(import("./agenda/index.ts")),
    prepare: preparePageForStaff,
    links: [
      {
        config: "myReservations",
        isLinkShown: (KIV) => canOpenOwnAppointments(KIV) && canOpenAgenda(KIV),
        menus: ["main"],
        position: 30,
        label: "Appointments",
        icon: "qv-icon-list",
        marker: "goto-myReservations",
      },
    ],
    backTitle: "Kiv Appointments",
  },
  patients: {
    load: () => loadWithStaffTranslations(import("./patients/index.ts")),
    prepare: preparePageForStaff,
    menu: { patients: "patients" },
    links: [
      {
        config: "patients",
        menus: ["main"],
        position: 40,
        label: "Menu patients",
        ignoresClinicLabel: true,
        resetsPage: true,
        icon: "qv-icon-list",
      },
    ],
    backTitle: "Menu patients",
  },
  dossier: {
    load: loadHealthRecord,
    menu: { dossier: "" },
    links: [
      {
        config: "dossier",
        isLinkShown: isHealthRecordEnabled,
        menus: ["main"],
        position: 60,
        label: "Dossier Page Dossier",
        icon: "qv-icon-folder-open",
        marker: "goto-dossier",
      },
    ],
    backTitle: "Go Back",
    backTitles: {
      "*episodes/*/documents/*": "Kiv Dossier Back To Episode",
      "*episodes/*": "Kiv Dossier Back To Episodes",
      "*viewer*": "Kiv Dossier Back To Document",
      "*sendByEmail*": "Kiv Dossier Back To Document",
      "*sharedDocuments*": "Kiv Dossier Back To Document",
      "*documents*": "Kiv Dossier Back To Episode",
    },
    routesBeforeSignIn: ["dossier/sharedDocuments*"],
    alwaysAllowedRoutes: ["dossier/sharedDocuments*"],
  },
  downloads: {
    load: () => import("./downloads/index.ts"),
    menu: { downloads: "" },
    links: [
      {
        config: "downloads",
        // The `dossier` link has the same position, 60, and shows only if the health record is
        // enabled. The negation here means that the two never appear together. Without a downloads
        // path in the settings, this link stays hidden as well.
        isLinkShown: (KIV) =>
          !isHealthRecordEnabled(KIV) && !empty(KIV.config.getInstanceConfig("defaultDownloadsPath")),
        menus: ["main"],
        position: 60,
        label: "Medical Results",
        icon: "qv-icon-arrow-circle-down",
        marker: "goto-downloads",
        open: createDownloadsOpener,
      },
    ],
    backTitle: "Medical Results",
  },
  find_doctor: {
    // `talkToDoctor` is mapped here to a route of this page, although the links that use it as
    // their `config` belong to `talk_doctor`.
    load: () => import("./find_doctor/index.ts"),
    menu: { findDoctor: "find_doctor/*", talkToDoctor: "find_doctor/preferred" },
    links: [
      {
        config: "findDoctor",
        // The link follows the search settings: it goes away if the clinic has no search by
        // `resources`. `find_location` does the same with `areas`.
        isLinkShown: (KIV) => KIV.config.isSearchWidgetEnabled("resources"),
        menus: ["main"],
        position: 80,
        label: "Find Doctors",
        icon: "qv-icon-stethoscope",
      },
    ],
    backTitle: "Go Back",
  },
  find_location: {
    load: () => import("./find_location/index.ts"),
    menu: { findLocation: "" },
    links: [
      {
        config: "findLocation",
        isLinkShown: (KIV) => KIV.config.isSearchWidgetEnabled("areas"),
        menus: ["main"],
        position: 90,
        label: "Find Locations",
        icon: "qv-icon-map qv-customer-icon-findlocation",
      },
    ],
    backTitle: "Find Locations",
    backTitles: { "*area/*fromPage/*": "Go Back", "*area/*": "KIV Find Location Back To Locations" },
  },
  home: {
    load: () => import("./home/index.ts"),
    menu: { home: "" },
    links: [
      {
        config: "home",
        // Outside the mobile app, a non-empty `forceHomeBottomBar` in the query string makes the
        // link appear too.
        isLinkShown: (KIV) => KIV.config.isMobileApp() || !empty(KIV.querystring.forceHomeBottomBar),
        menus: ["main"],
        position: 10,
        label: "App Menu Home",
        icon: "qv-icon-home",
      },
    ],
    routesBeforeSignIn: ["home", "home/first_access"],
  },
  prices: {
    // `prices`, `blog` and `community` are exports of one module, so once one of them has loaded,
    // the others need no further download. The parentheses make `await` apply to the import before
    // the export is read. The page is called `prices`, but its menu key is `price`.
    load: async () => (await import("./information/index.ts")).prices,
    menu: { price: "" },
    links: [
      {
        config: "price",
        menus: ["information"],
        position: 73,
        label: "App Menu Prices",
        icon: "qv-icon-money-bill-wave qv-customer-icon-prices",
        isExternalPage: true,
      },
    ],
    backTitle: "App Menu Prices",
  },
  blog: {
    // `getExternalBlogOpener` serves twice below: as a test of whether the blog opens outside the
    // app, and as the link's `open`.
    load: async () => (await import("./information/index.ts")).blog,
    menu: { blog: "" },
    links: [
      {
        config: "blog",
        menus: ["information"],
        position: 72,
        label: "App Menu Blog",
        icon: "qv-icon-comments-alt qv-customer-icon-blog",
        isExternalPage: true,
        // Hides the link on a kiosk if the blog opens in a new window, because that window would stay open for the next
        // visitor.
        isLinkShown: (KIV) => !KIV.isKioskKiv() || !getExternalBlogOpener(KIV),
        open: getExternalBlogOpener,
      },
    ],
    backTitle: "App Menu Blog",
  },
  community: {
    load: async () => (await import("./information/index.ts")).community,
    menu: { community: "" },
    links: [
      {
        config: "community",
        menus: ["information"],
        position: 74,
        label: "App Menu Community",
        icon: "qv-icon-users qv-customer-icon-community",
        isExternalPage: true,
      },
    ],
    backTitle: "App Menu Community",
  },
  profile: {
    load: () => import("./profile/index.ts"),
    menu: { profile: "" },
    links: [
      {
        config: "profile",
        // The first `login` link has the same `config` and position and shows exactly when
        // `shouldOfferSignIn` is true, so these two exclude each other.
        isLinkShown: (KIV) => !shouldOfferSignIn(KIV) && !KIV.isOneTimeUser(),
        menus: ["phone", "account"],
        position: 110,
        label: "Change My Profile Information/Password",
        icon: "qv-icon-user qv-customer-icon-profile",
        marker: "goto-profile",
      },
      {
        config: "profile",
        ignoresClinicMenu: true,
        // Hides the link for staff, because they have no consents, so the page would redirect them.
        isLinkShown: (KIV) => isProfileHidden(KIV) && !KIV.isAdminLoggedIn(),
        menus: ["phone"],
        position: 110,
        label: "Kiv Profile Privacy",
        ignoresClinicLabel: true,
        icon: "qv-icon-lock",
        route: "profile/advanced_options",
      },
      {
        config: "profile",
        ignoresClinicMenu: true,
        isLinkShown: hasFamilyMembers,
        menus: ["account"],
        position: 112,
        label: "Family Members",
        ignoresClinicLabel: true,
        route: "profile/family/list",
      },
      {
        config: "profile",
        ignoresClinicMenu: true,
        isLinkShown: canManagePrivacy,
        menus: ["account"],
        position: 113,
        label: "Kiv Profile Privacy",
        ignoresClinicLabel: true,
        route: "profile/advanced_options",
      },
    ],
    backTitle: "Go Back",
    backTitles: {
      "*ot_registration*": "Kiv Mobile Onetime Header",
      "*family/list*": "Back To Profile",
      "profile/details": "Back To Profile",
      "profile/password": "Back To Profile",
      "*advanced_options*": "Back To Profile",
    },
    alwaysAllowedRoutes: [
      "profile/expired*",
      "profile/renew-password*",
      "profile/admin/profile*",
      "profile/admin/phone*",
      "profile/complete*",
      "profile/update_privacy*",
      "profile/ot_registration*",
      "profile/register*",
      "profile/invitation*",
      "profile/spid*",
      "profile/family*",
      "profile/payment_method*",
      "profile/advanced_options*",
    ],
    routesWithoutProfileCheck: [
      "profile/complete*",
      "profile/expired*",
      "profile/invitation*",
      "profile/renew-password*",
      "profile/update_privacy*",
    ],
    // Visitors can open these pages even if the clinic requires a sign-in first. If one of the pages needs a sign-in,
    // the page itself says why.
    routesBeforeSignIn: [
      "profile/register",
      "profile/ot_registration",
      "profile/renew-password*",
      "profile/invitation*",
      "profile/spid*",
    ],
  },
  contactus: {
    load: () => import("./contactus/index.ts"),
    menu: { support: "contactus/support", info: "contactus/custom" },
    links: [
      {
        config: "info",
        isLinkShown: hasClinicContactDetails,
        menus: ["phone"],
        position: 100,
        label: "Menu info",
        icon: "qv-icon-phone qv-customer-icon-contactus",
        route: "custom",
        hasOwnActiveState: true,
      },
      {
        config: "support",
        menus: ["phone"],
        position: 120,
        label: "Support",
        resetsPage: true,
        icon: "qv-icon-envelope qv-customer-icon-support",
        route: "support",
        hasOwnActiveState: true,
      },
    ],
    routesBeforeSignIn: ["contactus"],
  },

  // The following pages have no `menu` keys, so the clinic's menu settings do not restrict who may open them.
  availabilities: {
    // In these encoded routes `%3D` is `=` and `%26` is `&`. So `reservationid%3D%26areaid%3D3`
    // has an empty id and gets "KIV Change Search", while `reservationid%3D42` fits only the last
    // pattern and gets "Go Back". The empty forms fit the last pattern too, which is why the
    // narrower ones stand before it.
    load: () => import("./availabilities/index.ts"),
    prepare: preparePageForStaff,
    backTitle: "KIV Change Search",
    backTitles: {
      "*summary*": "KIV Summary Back To Availabilities",
      "*/request/*": "KIV Summary Back To Availabilities",
      // An empty `reservationid` belongs to a normal search, because the URL of a search contains every field. With a
      // value, an appointment is being rescheduled.
      "*reservationid%3D": "KIV Change Search",
      "*reservationid%3D%26*": "KIV Change Search",
      "*reservationid*": "Go Back",
    },
    routesWithoutProfileCheck: ["availabilities*"],
  },
  delay: { load: () => import("./delay/index.ts"), title: "App Title Delay", backTitle: "App Title Delay" },
  find_instances: {
    load: () => import("./find_instances/index.ts"),
    links: [
      {
        // Reads the page globals instead of `KIV`, and `?.` keeps the check from throwing if they
        // contain no `customerConfig`.
        isLinkShown: () => !empty(getPageGlobals().customerConfig?.showSelectInstance),
        menus: ["phone"],
        position: 130,
        label: "Change Location",
        icon: "qv-icon-map-marker-alt",
      },
    ],
    backTitle: "App Title Home",
  },
  first_availability: { load: () => import("./first_availability/index.ts"), backTitle: "Go Back" },
  login: {
    load: () => import("./login/index.ts"),
    links: [
      {
        config: "profile",
        isLinkShown: shouldOfferSignIn,
        menus: ["phone"],
        position: 110,
        label: "Start Session",
        ignoresClinicLabel: true,
        icon: "qv-icon-user qv-customer-icon-profile",
        marker: "goto-login",
      },
      {
        config: "login",
        ignoresClinicMenu: true,
        // Covers visitors to whom the clinic's menu does not show the profile. The link above
        // depends on the `profile` entry, whereas this one ignores the clinic's menu.
        isLinkShown: (KIV) => !KIV.isLoggedIn() && !canSeeProfile(KIV),
        menus: ["phone"],
        position: 110,
        label: "Start Session",
        icon: "qv-icon-user qv-customer-icon-profile",
        marker: "goto-login",
      },
    ],
    backTitle: "Go Back",
    routesWithoutProfileCheck: ["login/otp*", "login/vcode*"],
    routesBeforeSignIn: ["login*"],
  },
  maintenance: {
    load: () => import("./maintenance/index.ts"),
    title: "App Maintenance",
    backTitle: "App Maintenance",
    routesBeforeSignIn: ["maintenance"],
  },
  notifications: {
    // People with a visible profile find their messages in the account menu. For those whose
    // profile is hidden, the second link puts them in the phone menu, and it has no `config` that
    // would tie it to the clinic's `profile` entry.
    load: () => import("./notifications/index.ts"),
    links: [
      { config: "profile", menus: ["account"], position: 111, label: "Messages", ignoresClinicLabel: true },
      { isLinkShown: isProfileHidden, menus: ["phone"], position: 111, label: "Messages", icon: "qv-icon-envelope" },
    ],
    backTitle: "Go Back",
  },
  payment: {
    load: () => import("./payment/index.ts"),
    title: "KIV Prefs Payment",
    backTitle: "KIV Prefs Payment",
    routesWithoutProfileCheck: ["payment/pay*"],
  },
  prescriptions: {
    load: () => import("./prescriptions/index.ts"),
    prepare: preparePageForStaff,
    backTitle: "App Title Searching",
  },
  talk_doctor: {
    load: () => import("./talk_doctor/index.ts"),
    links: [
      {
        config: "talkToDoctor",
        menus: ["information"],
        position: 71,
        label: "App Talk Doctor",
        icon: "qv-icon-user-md-chat",
        // Together with the condition of the next link, this shows exactly one of the two texts at
        // position 71: doctors who are signed in read about messages from patients, everyone else
        // about talking to a doctor.
        isLinkShown: (KIV) => !KIV.isResourceLoggedIn(),
      },
      {
        config: "talkToDoctor",
        menus: ["information"],
        position: 71,
        label: "Messages From Patients",
        ignoresClinicLabel: true,
        icon: "qv-icon-user-md-chat",
        isLinkShown: (KIV) => KIV.isResourceLoggedIn(),
      },
    ],
    backTitle: "KIV Back To Talk Doctor",
  },
};

/** Parts of pages that other pages show too, by the name of the `KIV` member that loads the part. */
export const widgets: WidgetImports = {
  loadVoipWidget: () => loadWithStaffTranslations(import("./voip-widget/index.ts")),
  loadPolicySelect: () => import("./booking/policy-select/index.ts"),
  // The templates use the texts of the `availabilities` page. They are requested here because
  // another page can show the templates without that page having been opened.
  loadTemplatePages: async () => {
    const [code] = await Promise.all([
      import("./availabilities/templates/index.ts"),
      loadPageTranslations("availabilities"),
    ]);
    // `Promise.all` keeps the order of its array whichever request ends first, so `code` is the
    // module.
    return code;
  },
};
