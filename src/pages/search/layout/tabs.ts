import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { prescriptionSearch } from "../../../records/prescription-search.ts";
import { canBeginWith } from "../page-state.ts";

const kinds = {
  resource: "Search the Doctor",
  area: "Search the Hospital",
  activity: "Search the Service",
  prescriptions: "Rx Search",
};

const kindOf = (page: string): keyof typeof kinds => {
  if (page === "search_resource") return "resource";
  if (page === "search_area") return "area";
  return page === "prescriptions" ? "prescriptions" : "activity";
};

/** A page that is forced by the address may be the clinic's second one: its own first one is the other way then. */
function otherPage({ config }: Kiv, first: string): string | undefined {
  const second = config.getSecondSearchPage();
  if (second !== first) return second;
  const own = config.configurationTemplateToSearchPage(config.getInstanceConfig("kivConfigurationTemplate"));
  return own === first ? undefined : own;
}

/** The clinic's two ways to search; none where it offers only one. */
export function searchTabs(KIV: Kiv) {
  const { config } = KIV;
  const first = config.getDefaultSearchPage();
  const second = otherPage(KIV, first);
  const isForeignOperator = KIV.isAdminLoggedIn() && !KIV.fromBackOffice();
  const isOffered = (page: string) => {
    const kind = kindOf(page);
    return kind === "prescriptions" || canBeginWith(KIV, kind);
  };
  if (!second || isForeignOperator || !isOffered(first) || !isOffered(second)) return undefined;

  const isPrescribed = Boolean(prescriptionSearch(KIV)?.activityid);
  // A link also leads to a prescription's search where the clinic has no tab for it.
  const isFirstActive =
    isPrescribed && [first, second].includes("prescriptions")
      ? first === "prescriptions"
      : first.includes(KIV.SearchApp.entity ?? "");
  return [
    { page: first, prefix: "default_search", entity: config.getDefaultSearchEntity(), isActive: isFirstActive },
    { page: second, prefix: "second_search", entity: second.replace("search_", ""), isActive: !isFirstActive },
  ].map(({ page, prefix, entity, isActive }) => ({
    // Whoever follows a link to a doctor has no prescription that would count.
    isActive: isActive && (kindOf(page) !== "prescriptions" || isPrescribed),
    // A prescription is asked for on a page of its own.
    ...(kindOf(page) === "prescriptions" ? { leadsTo: page, route: "" } : { leadsTo: "search", route: entity }),
    id: `${prefix}_${kindOf(page)}`,
    label: t(kinds[kindOf(page)]),
  }));
}
