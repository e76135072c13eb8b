import { usesNewerPage } from "../core/config/front-ends.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Page, PageTable } from "../core/navigation/page-table.ts";
import type { WidgetTable } from "../core/page/widgets.ts";
import { pageGlobals } from "../core/start/globals.ts";
import { loadPagePhrases } from "../phrases/translator.ts";
import { empty } from "../utilities/index.ts";
import {
  hasHealthRecord,
  hasRelatives,
  managesPrivacyHere,
  missesProfile,
  offersSignIn,
  openBlog,
  openDownloads,
  opensAgenda,
  saysHowToReach,
  seesProfile,
} from "./link-conditions.ts";

/** The newer search has texts of its own. */
async function loadNewSearch() {
  const [code] = await Promise.all([import("./new-search/index.ts"), loadPagePhrases("new-search")]);
  return code;
}

const hasOwnAppointments = (KIV: Kiv) => !KIV.isKioskKiv() && !KIV.isOneTimeUser();

/** Both front ends of the health record speak in the same texts. */
async function loadHealthRecord(KIV: Kiv) {
  const page = usesNewerPage(KIV, "dossier") ? import("./new-dossier/index.ts") : import("./dossier/index.ts");
  const [code] = await Promise.all([page, loadPagePhrases("health-record")]);
  return code;
}

/** The pages of the clinic's staff share theirs. */
async function withStaffTexts<Code>(loading: Promise<Code>): Promise<Code> {
  const [code] = await Promise.all([loading, loadPagePhrases("staff")]);
  return code;
}

/** The first time, its code has to come. Later no page waits: a name is typed as soon as the page is asked for. */
let prepare: Page["prepare"] = (KIV) =>
  KIV.isAdminLoggedIn()
    ? withStaffTexts(import("../staff/calls.ts")).then((code) => {
        prepare = code.prepareForStaff;
        return prepare(KIV);
      })
    : undefined;
const prepareForStaff: Page["prepare"] = (KIV) => prepare?.(KIV);

/**
 * Every page, with all that the rest of the app must know of it. A person's first page is the first one in this order
 * that the clinic's menu shows them.
 */
export const pages: PageTable = {
  search: {
    load: (KIV) => (usesNewerPage(KIV, "search") ? loadNewSearch() : import("./search/index.ts")),
    prepare: prepareForStaff,
    menu: { search: "" },
    links: [
      {
        config: "search",
        menus: ["main"],
        place: 20,
        label: "Make a Reservation",
        icon: "qv-icon-calendar",
        marker: "goto-search",
      },
    ],
  },
  reservations: {
    load: () => import("./reservations/index.ts"),
    menu: { myReservations: "reservations", cancelReservations: "reservations/cancel" },
    links: [
      {
        config: "myReservations",
        isDue: (KIV) => hasOwnAppointments(KIV) && !opensAgenda(KIV),
        menus: ["main"],
        place: 30,
        label: "Appointments",
        icon: "qv-icon-list qv-customer-icon-reservations",
        marker: "goto-myReservations",
      },
      {
        config: "cancelReservations",
        menus: ["main"],
        place: 50,
        label: "Menu cancelReservations",
        icon: "qv-icon-trash-alt qv-customer-icon-cancel-reservations",
        marker: "goto-cancel",
        route: "cancel",
        isOwnPlace: true,
      },
    ],
    backTitle: "Kiv Appointments",
    backTitles: {
      "*cancel*": "Kiv Appointments",
      "*print*fromPage/home*": "Kiv Back To Home",
      "*print*fromPage/first*": "Go Back",
      "*print*": { signedIn: "Kiv Back To Reservations", visitor: "Onetime Kill Session" },
    },
    undisturbed: ["reservations*/print*"],
    beforeSignIn: ["reservations*/print*"],
  },
  agenda: {
    load: () => withStaffTexts(import("./agenda/index.ts")),
    prepare: prepareForStaff,
    links: [
      {
        config: "myReservations",
        isDue: (KIV) => hasOwnAppointments(KIV) && opensAgenda(KIV),
        menus: ["main"],
        place: 30,
        label: "Appointments",
        icon: "qv-icon-list",
        marker: "goto-myReservations",
      },
    ],
    backTitle: "Kiv Appointments",
  },
  patients: {
    load: () => withStaffTexts(import("./patients/index.ts")),
    prepare: prepareForStaff,
    menu: { patients: "patients" },
    links: [
      {
        config: "patients",
        menus: ["main"],
        place: 40,
        label: "Menu patients",
        keepsLabel: true,
        beginsAnew: true,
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
        isDue: hasHealthRecord,
        menus: ["main"],
        place: 60,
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
    beforeSignIn: ["dossier/sharedDocuments*"],
    demanded: ["dossier/sharedDocuments*"],
  },
  downloads: {
    load: () => import("./downloads/index.ts"),
    menu: { downloads: "" },
    links: [
      {
        config: "downloads",
        isDue: (KIV) => !hasHealthRecord(KIV) && !empty(KIV.config.getInstanceConfig("defaultDownloadsPath")),
        menus: ["main"],
        place: 60,
        label: "Medical Results",
        icon: "qv-icon-arrow-circle-down",
        marker: "goto-downloads",
        open: openDownloads,
      },
    ],
    backTitle: "Medical Results",
  },
  find_doctor: {
    load: () => import("./find_doctor/index.ts"),
    menu: { findDoctor: "find_doctor/*", talkToDoctor: "find_doctor/preferred" },
    links: [
      {
        config: "findDoctor",
        isDue: (KIV) => KIV.config.isSearchWidgetEnabled("resources"),
        menus: ["main"],
        place: 80,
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
        isDue: (KIV) => KIV.config.isSearchWidgetEnabled("areas"),
        menus: ["main"],
        place: 90,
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
        isDue: (KIV) => KIV.config.isMobileApp() || !empty(KIV.querystring.forceHomeBottomBar),
        menus: ["main"],
        place: 10,
        label: "App Menu Home",
        icon: "qv-icon-home",
      },
    ],
    beforeSignIn: ["home", "home/first_access"],
  },
  prices: {
    load: async () => (await import("./information/index.ts")).prices,
    menu: { price: "" },
    links: [
      {
        config: "price",
        menus: ["information"],
        place: 73,
        label: "App Menu Prices",
        icon: "qv-icon-money-bill-wave qv-customer-icon-prices",
        isOutside: true,
      },
    ],
    backTitle: "App Menu Prices",
  },
  blog: {
    load: async () => (await import("./information/index.ts")).blog,
    menu: { blog: "" },
    links: [
      {
        config: "blog",
        menus: ["information"],
        place: 72,
        label: "App Menu Blog",
        icon: "qv-icon-comments-alt qv-customer-icon-blog",
        isOutside: true,
        // The next person would stand before another site.
        isDue: (KIV) => !KIV.isKioskKiv() || !openBlog(KIV),
        open: openBlog,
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
        place: 74,
        label: "App Menu Community",
        icon: "qv-icon-users qv-customer-icon-community",
        isOutside: true,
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
        isDue: (KIV) => !offersSignIn(KIV) && !KIV.isOneTimeUser(),
        menus: ["phone", "account"],
        place: 110,
        label: "Change My Profile Information/Password",
        icon: "qv-icon-user qv-customer-icon-profile",
        marker: "goto-profile",
      },
      {
        config: "profile",
        isAlwaysOffered: true,
        // Staff have no consents of their own, and the page sends them away.
        isDue: (KIV) => missesProfile(KIV) && !KIV.isAdminLoggedIn(),
        menus: ["phone"],
        place: 110,
        label: "Kiv Profile Privacy",
        keepsLabel: true,
        icon: "qv-icon-lock",
        route: "profile/advanced_options",
      },
      {
        config: "profile",
        isAlwaysOffered: true,
        isDue: hasRelatives,
        menus: ["account"],
        place: 112,
        label: "Family Members",
        keepsLabel: true,
        route: "profile/family/list",
      },
      {
        config: "profile",
        isAlwaysOffered: true,
        isDue: managesPrivacyHere,
        menus: ["account"],
        place: 113,
        label: "Kiv Profile Privacy",
        keepsLabel: true,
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
    demanded: [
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
    undisturbed: [
      "profile/complete*",
      "profile/expired*",
      "profile/invitation*",
      "profile/renew-password*",
      "profile/update_privacy*",
    ],
    // The page itself says why an invitation or a public sign-on leads to the sign-in.
    beforeSignIn: [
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
        isDue: saysHowToReach,
        menus: ["phone"],
        place: 100,
        label: "Menu info",
        icon: "qv-icon-phone qv-customer-icon-contactus",
        route: "custom",
        isOwnPlace: true,
      },
      {
        config: "support",
        menus: ["phone"],
        place: 120,
        label: "Support",
        beginsAnew: true,
        icon: "qv-icon-envelope qv-customer-icon-support",
        route: "support",
        isOwnPlace: true,
      },
    ],
    beforeSignIn: ["contactus"],
  },

  // The clinic's menu does not say who may open these.
  availabilities: {
    load: () => import("./availabilities/index.ts"),
    prepare: prepareForStaff,
    backTitle: "KIV Change Search",
    backTitles: {
      "*summary*": "KIV Summary Back To Availabilities",
      "*/request/*": "KIV Summary Back To Availabilities",
      // A search names every field, also without a value.
      "*reservationid%3D": "KIV Change Search",
      "*reservationid%3D%26*": "KIV Change Search",
      "*reservationid*": "Go Back",
    },
    undisturbed: ["availabilities*"],
  },
  delay: { load: () => import("./delay/index.ts"), title: "App Title Delay", backTitle: "App Title Delay" },
  find_instances: {
    load: () => import("./find_instances/index.ts"),
    links: [
      {
        isDue: () => !empty(pageGlobals().customerConfig?.showSelectInstance),
        menus: ["phone"],
        place: 130,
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
        isDue: offersSignIn,
        menus: ["phone"],
        place: 110,
        label: "Start Session",
        keepsLabel: true,
        icon: "qv-icon-user qv-customer-icon-profile",
        marker: "goto-login",
      },
      {
        config: "login",
        isAlwaysOffered: true,
        isDue: (KIV) => !KIV.isLoggedIn() && !seesProfile(KIV),
        menus: ["phone"],
        place: 110,
        label: "Start Session",
        icon: "qv-icon-user qv-customer-icon-profile",
        marker: "goto-login",
      },
    ],
    backTitle: "Go Back",
    undisturbed: ["login/otp*", "login/vcode*"],
    beforeSignIn: ["login*"],
  },
  maintenance: {
    load: () => import("./maintenance/index.ts"),
    title: "App Maintenance",
    backTitle: "App Maintenance",
    beforeSignIn: ["maintenance"],
  },
  notifications: {
    load: () => import("./notifications/index.ts"),
    links: [
      { config: "profile", menus: ["account"], place: 111, label: "Messages", keepsLabel: true },
      { isDue: missesProfile, menus: ["phone"], place: 111, label: "Messages", icon: "qv-icon-envelope" },
    ],
    backTitle: "Go Back",
  },
  payment: {
    load: () => import("./payment/index.ts"),
    title: "KIV Prefs Payment",
    backTitle: "KIV Prefs Payment",
    undisturbed: ["payment/pay*"],
  },
  prescriptions: {
    load: () => import("./prescriptions/index.ts"),
    prepare: prepareForStaff,
    backTitle: "App Title Searching",
  },
  talk_doctor: {
    load: () => import("./talk_doctor/index.ts"),
    links: [
      {
        config: "talkToDoctor",
        menus: ["information"],
        place: 71,
        label: "App Talk Doctor",
        icon: "qv-icon-user-md-chat",
        isDue: (KIV) => !KIV.isResourceLoggedIn(),
      },
      {
        config: "talkToDoctor",
        menus: ["information"],
        place: 71,
        label: "Messages From Patients",
        keepsLabel: true,
        icon: "qv-icon-user-md-chat",
        isDue: (KIV) => KIV.isResourceLoggedIn(),
      },
    ],
    backTitle: "KIV Back To Talk Doctor",
  },
};

/** Pieces of pages that other pages show too, by the member of the application object that opens them. */
export const widgets: WidgetTable = {
  loadVoipWidget: () => withStaffTexts(import("./voip-widget/index.ts")),
  loadPolicySelect: () => import("./booking/policy-select/index.ts"),
  loadTemplatePages: async () => {
    const [code] = await Promise.all([
      import("./availabilities/templates/index.ts"),
      loadPagePhrases("availabilities"),
    ]);
    return code;
  },
};
