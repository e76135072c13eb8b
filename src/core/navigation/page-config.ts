export interface PageEntry {
  /** Key of the clinic's menu, which says who sees the page. */
  pageConfig: string;
  route: string;
}

export interface PageRoute {
  page: string;
  route: string;
}

type IsVisible = (menuKey: string) => boolean;

const entry = (pageConfig: string, route = ""): PageEntry => ({ pageConfig, route });

/** Pages with their menu entries. The first one that a person may see is where the app opens, so the order matters. */
export const pageConfigMapping: Record<string, PageEntry[]> = {
  search: [entry("search")],
  reservations: [entry("myReservations", "reservations"), entry("cancelReservations", "reservations/cancel")],
  patients: [entry("patients", "patients")],
  dossier: [entry("dossier")],
  downloads: [entry("downloads")],
  find_doctor: [entry("findDoctor", "find_doctor/*"), entry("talkToDoctor", "find_doctor/preferred")],
  find_location: [entry("findLocation")],
  home: [entry("home")],
  prices: [entry("price")],
  blog: [entry("blog")],
  community: [entry("community")],
  profile: [entry("profile")],
  contactus: [entry("support", "contactus/support"), entry("info", "contactus/custom")],
};

export function firstActivePage(isVisible: IsVisible): PageRoute {
  for (const [page, entries] of Object.entries(pageConfigMapping)) {
    const found = entries.find(({ pageConfig }) => isVisible(pageConfig));
    // The star stands for whatever follows; the page itself has no such route.
    if (found) return { page, route: found.route.replace("/*", "") };
  }
  return { page: "404", route: "" };
}

/**
 * Steps that the app itself demands of a person. A clinic that hides the profile in its menu still wants its patients to
 * renew a password there.
 */
const demandedRoutes = [
  "profile/expired",
  "profile/admin/profile",
  "profile/admin/phone",
  "profile/complete",
  "profile/update_privacy",
  "profile/ot_registration",
];

export function mayNavigate(page: string, route: string, isVisible: IsVisible): boolean {
  const entries = Object.hasOwn(pageConfigMapping, page) ? pageConfigMapping[page] : undefined;
  if (!entries || demandedRoutes.some((demanded) => route.includes(demanded))) return true;
  const found =
    entries.length === 1
      ? entries[0]
      : (entries.find((each) => each.route.includes(route)) ?? entries.find((each) => each.route.includes("*")));
  return !found || isVisible(found.pageConfig);
}

interface OpenRoute {
  page: string;
  route: string;
  /** Also allows routes that only contain this one. */
  isPart?: boolean;
}

const beforeSignIn: OpenRoute[] = [
  { page: "login", route: "" },
  { page: "login", route: "login" },
  { page: "login", route: "login/forced" },
  { page: "login", route: "login/forgot" },
  { page: "profile", route: "profile/register" },
  { page: "profile", route: "profile/ot_registration" },
  { page: "contactus", route: "contactus" },
  { page: "home", route: "home" },
  { page: "home", route: "home/first_access" },
  { page: "dossier", route: "dossier/sharedDocuments", isPart: true },
  { page: "reservations", route: "print", isPart: true },
  { page: "maintenance", route: "maintenance" },
];

/** What can be seen in a clinic that wants its patients to sign in before anything else. */
export const isOpenBeforeSignIn = (page: string, route: string): boolean =>
  beforeSignIn.some(
    (open) => open.page === page && (!route || (open.isPart ? route.includes(open.route) : route === open.route)),
  );
