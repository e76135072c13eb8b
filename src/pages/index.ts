import { usesNewerPage } from "../core/config/front-ends.ts";
import type { PageTable } from "../core/navigation/page-table.ts";
import type { WidgetTable } from "../core/page/widgets.ts";
import { loadPagePhrases } from "../phrases/translator.ts";

/** The newer search has texts of its own. */
async function loadNewSearch() {
  const [code] = await Promise.all([import("./new-search/index.ts"), loadPagePhrases("new-search")]);
  return code;
}

/**
 * Every page, with all that the rest of the app must know of it. A person's first page is the first one in this order
 * that the clinic's menu shows them.
 */
export const pages: PageTable = {
  search: {
    load: (KIV) => (usesNewerPage(KIV, "search") ? loadNewSearch() : import("./search/index.ts")),
    menu: { search: "" },
  },
  reservations: {
    load: () => import("./reservations/index.ts"),
    menu: { myReservations: "reservations", cancelReservations: "reservations/cancel" },
    undisturbed: ["reservations*/print*"],
    beforeSignIn: ["reservations*/print*"],
  },
  patients: { menu: { patients: "patients" } },
  dossier: { menu: { dossier: "" }, beforeSignIn: ["dossier/sharedDocuments*"] },
  downloads: { menu: { downloads: "" } },
  find_doctor: { menu: { findDoctor: "find_doctor/*", talkToDoctor: "find_doctor/preferred" } },
  find_location: { menu: { findLocation: "" } },
  home: { menu: { home: "" }, beforeSignIn: ["home", "home/first_access"] },
  prices: { load: async () => (await import("./information/index.ts")).prices, menu: { price: "" } },
  blog: { load: async () => (await import("./information/index.ts")).blog, menu: { blog: "" } },
  community: { load: async () => (await import("./information/index.ts")).community, menu: { community: "" } },
  profile: {
    load: () => import("./profile/index.ts"),
    menu: { profile: "" },
    demanded: [
      "profile/expired*",
      "profile/renew-password*",
      "profile/admin/profile*",
      "profile/admin/phone*",
      "profile/complete*",
      "profile/update_privacy*",
      "profile/ot_registration*",
    ],
    undisturbed: [
      "profile/complete*",
      "profile/expired*",
      "profile/invitation*",
      "profile/renew-password*",
      "profile/update_privacy*",
    ],
    beforeSignIn: ["profile/register", "profile/ot_registration", "profile/renew-password*"],
  },
  contactus: { menu: { support: "contactus/support", info: "contactus/custom" }, beforeSignIn: ["contactus"] },

  // These stand in no menu.
  availabilities: { load: () => import("./availabilities/index.ts"), undisturbed: ["availabilities*"] },
  delay: { load: () => import("./delay/index.ts") },
  login: {
    load: () => import("./login/index.ts"),
    undisturbed: ["login/otp*", "login/vcode*"],
    beforeSignIn: ["login*"],
  },
  maintenance: { load: () => import("./maintenance/index.ts"), beforeSignIn: ["maintenance"] },
  payment: { load: () => import("./payment/index.ts"), undisturbed: ["payment/pay*"] },
};

/** Pieces of pages that other pages show too, by the member of the application object that opens them. */
export const widgets: WidgetTable = {
  loadPolicySelect: () => import("./booking/policy-select/index.ts"),
};
