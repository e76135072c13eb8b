import type { Kiv } from "../../../core/kiv.ts";
import { getPrescriptionSearch } from "../../../records/prescription-search.ts";
import { t } from "../../../translations/translator.ts";
import { canStartSearchWith } from "../page-state.ts";

const TAB_TRANSLATION_KEYS = {
  resource: "Search the Doctor",
  area: "Search the Hospital",
  activity: "Search the Service",
  prescriptions: "Rx Search",
};

const getTabKind = (page: string): keyof typeof TAB_TRANSLATION_KEYS => {
  if (page === "search_resource") return "resource";
  if (page === "search_area") return "area";
  return page === "prescriptions" ? "prescriptions" : "activity";
};

/**
 * Returns the page of the second tab. If the URL has opened the clinic's second search page, that page has the first
 * tab, and the clinic's standard search page has the second one.
 */
function getSecondSearchPage({ config }: Kiv, first: string): string | undefined {
  const second = config.getSecondSearchPage();
  if (second !== first) return second;
  const own = config.configurationTemplateToSearchPage(config.getInstanceConfig("kivConfigurationTemplate"));
  return own === first ? undefined : own;
}

/**
 * Returns the two tabs of the search. Returns undefined if the clinic offers only one, and for staff who have not
 * opened the app from the clinic's own system.
 */
export function createSearchTabs(KIV: Kiv) {
  const { config } = KIV;
  const first = config.getDefaultSearchPage();
  const second = getSecondSearchPage(KIV, first);
  const isForeignOperator = KIV.isAdminLoggedIn() && !KIV.fromBackOffice();
  const isOffered = (page: string) => {
    const kind = getTabKind(page);
    return kind === "prescriptions" || canStartSearchWith(KIV, kind);
  };
  if (!second || isForeignOperator || !isOffered(first) || !isOffered(second)) return undefined;

  const isPrescribed = Boolean(getPrescriptionSearch(KIV)?.activityid);
  // Selects the tab for prescriptions only if the clinic has one, because a link may open the search of a prescription
  // in every clinic.
  const isFirstActive =
    isPrescribed && [first, second].includes("prescriptions")
      ? first === "prescriptions"
      : first.includes(KIV.SearchApp.entity ?? "");
  return [
    { page: first, prefix: "default_search", entity: config.getDefaultSearchEntity(), isActive: isFirstActive },
    { page: second, prefix: "second_search", entity: second.replace("search_", ""), isActive: !isFirstActive },
  ].map(({ page, prefix, entity, isActive }) => ({
    // The tab for prescriptions is active only while the patient searches for a prescribed service.
    isActive: isActive && (getTabKind(page) !== "prescriptions" || isPrescribed),
    // The tab for prescriptions opens another page.
    ...(getTabKind(page) === "prescriptions" ? { leadsTo: page, route: "" } : { leadsTo: "search", route: entity }),
    id: `${prefix}_${getTabKind(page)}`,
    label: t(TAB_TRANSLATION_KEYS[getTabKind(page)]),
  }));
}
