import { phraseKeys, t } from "../../phrases/translator.ts";
import type { MenuItem } from "./menu-item.ts";

/** Where the person is, as far as the menus and the back bar tell it. */
export interface ActivePage {
  page: string | null;
  /** Set only where a menu has several entries of one page. */
  route: string | null;
  title: string | null;
}

export const noPage: ActivePage = { page: null, route: null, title: null };

/** What the back bar says on a page unless one of its routes says more. */
const titles: Record<string, string | undefined> = phraseKeys({
  profile: "Go Back",
  login: "Go Back",
  availabilities: "KIV Change Search",
  reservations: "Kiv Appointments",
  agenda: "Kiv Appointments",
  patients: "Menu patients",
  blog: "App Menu Blog",
  community: "App Menu Community",
  downloads: "Medical Results",
  find_doctor: "Go Back",
  find_location: "Find Locations",
  first_availability: "First Availability",
  notifications: "App Title Inbox",
  payment: "KIV Prefs Payment",
  prices: "App Menu Prices",
  dossier: "Go Back",
  find_instances: "App Title Home",
  delay: "App Title Delay",
  talk_doctor: "KIV Back To Talk Doctor",
  prescriptions: "App Title Searching",
  maintenance: "App Maintenance",
});

function markedRoute(page: string, route: string): string | null {
  if (route === "login/otp") return "otp";
  if (page.includes("reservations") && route.includes("cancel")) return "cancel";
  if (page !== "contactus") return null;
  return ["custom", "support"].find((name) => route.includes(name)) ?? null;
}

function routeTitle(page: string, route: string, isSignedIn: boolean): string | undefined {
  const has = (...parts: string[]) => parts.some((part) => route.includes(part));
  if (page.includes("reservations") && !has("cancel") && has("print")) {
    if (has("fromPage/home")) return t("Kiv Back To Home");
    return isSignedIn ? t("Kiv Back To Reservations") : t("Onetime Kill Session");
  }
  if (page.includes("availabilities") && has("summary", "/request/")) return t("KIV Summary Back To Availabilities");
  if (page.includes("availabilities") && has("reservationid")) return t("Go Back");
  if (page.includes("profile")) {
    if (has("ot_registration")) return t("Kiv Mobile Onetime Header", [], true);
    if (has("payment_method", "family/list", "advanced_options")) return t("Back To Profile");
  }
  if (page.includes("find_location") && has("area/")) return t("KIV Find Location Back To Locations");
  if (page === "dossier") {
    if (has("episodes/")) return t("Kiv Dossier Back To Episodes");
    if (has("viewer", "sendByEmail", "sharedDocuments")) return t("Kiv Dossier Back To Document");
    if (has("documents")) return t("Kiv Dossier Back To Episode");
  }
  return undefined;
}

export function describePage(page: string | undefined, route: string, isSignedIn: boolean): ActivePage {
  if (!page) return noPage;
  const general = titles[page];
  const title = routeTitle(page, route, isSignedIn) ?? (general ? t(general) : null);
  return { page, route: markedRoute(page, route), title };
}

export const isActive = (item: Pick<MenuItem, "page" | "route">, active: ActivePage): boolean =>
  item.page !== null && item.page === active.page && (item.route || null) === (active.route || null);
