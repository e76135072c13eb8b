/*
 * Builds the search page and takes it down again, keeping its state on the shared KIV object.
 * Building starts with fresh state, takes up appointments that were put together earlier if the
 * address still fits them, shows the layout and then creates a widget for each question that the
 * clinic's settings call for. Taking down destroys the layout and the widgets before their
 * references are cleared.
 */
import type { Kiv } from "../../core/kiv.ts";
import { SearchObject } from "../../records/search-object.ts";
import { SearchObjectList } from "../../records/search-object-list.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { questions } from "../../visit/answers.ts";
import { withOfferedInsurance } from "../../visit/payer.ts";
import { readVisit } from "../../visit/visit.ts";
import { SearchRun } from "./engine/run.ts";
import { SearchAvailabilitiesLayout } from "./layout/layout.ts";
import { MultipleSearchContainer } from "./layout/multiple-search.ts";
import { dropSearchList, nameAnew } from "./multiple-booking.ts";
import type { SearchEntity } from "./page-state.ts";
import { type QuestionName, questionsOf, type SearchPlan, type Wanted } from "./questions.ts";
import { type WidgetKinds, widgetKinds } from "./widgets/index.ts";

/**
 * Both ways of asking for the place share areaRegion; createWidgets() switches one of them off.
 * The satisfies clause makes a question without a region a type error.
 */
const regions = {
  Insurance: "insuranceRegion",
  Province: "provinceRegion",
  TypologyActivity: "typologyActivityRegion",
  Area: "areaRegion",
  AreaLocalization: "areaRegion",
  Resource: "resourceRegion",
  Date: "dateRegion",
  Time: "timeRegion",
} as const satisfies Record<QuestionName, keyof SearchAvailabilitiesLayout>;

/** What the clinic's settings say about the questions. */
function planOf({ config }: Kiv, entity: SearchEntity, nearBy: boolean): SearchPlan {
  // A question that is not enabled is "off", even if it is set as compulsory.
  const wanted = (type: string): Wanted => {
    if (!config.isSearchWidgetEnabled(type)) return "off";
    return config.isSearchWidgetCompulsory(type) ? "compulsory" : "optional";
  };
  return {
    entity,
    nearBy,
    province: config.isProvinceWidgetEnabled(),
    insurances: wanted("insurances"),
    areas: wanted("areas"),
    resources: wanted("resources"),
    dates: config.isSearchWidgetEnabled("dates"),
    times: config.isSearchWidgetEnabled("times"),
  };
}

function createWidgets(KIV: Kiv, layout: SearchAvailabilitiesLayout, entity: SearchEntity, kinds: WidgetKinds): void {
  // Patients may search near by. While an administrator is logged in, it depends on a field of the
  // logged user.
  const mayUseNearBy =
    !KIV.isAdminLoggedIn() || !empty(KIV.getLoggedUser()?.get("is_operator_use_localization_research"));
  const startsNearBy = entity === "activity" && mayUseNearBy && KIV.config.isActivateLocalizationResearch();
  for (const question of questionsOf(planOf(KIV, entity, mayUseNearBy))) {
    const { name } = question;
    const Kind = kinds[name];
    // A question without a widget kind is skipped.
    if (!Kind) continue;
    // At most one of the two starts switched on: if the search starts near by, Area is off and
    // AreaLocalization is on, otherwise the reverse.
    const is_off = (name === "Area" && startsNearBy) || (name === "AreaLocalization" && !startsNearBy);
    const switch_enabled = entity === "activity" && mayUseNearBy;
    const region = layout[regions[name]];
    KIV.widgets[name] = new Kind(KIV, { question, region, is_off, switch_enabled }).initialize();
  }
}

/**
 * Makes a field that is missing from the address equal to an empty one.
 */
const textOf = (value: unknown) => (realEmpty(value) ? "" : String(value));

/** What the address says of all appointments together may have been chosen, or filled in, since the first was added. */
const ofAddress: readonly string[] = [...questions.patient, ...questions.insurance];

/** Whether the address goes on with the appointments that were put together, and is no link or new search. */
function belongsTo(several: SearchObjectList, criteria: Record<string, unknown>): boolean {
  // Names that begin with init_ or end in date or title are not compared, in whatever case, and
  // neither are patient and insurance answers. So activityTitle is passed over, while activityid
  // has to match.
  const shared = Object.entries(several.getQuerystringParams()).filter(
    ([name]) => !/^init_|date$|title$/i.test(name) && !ofAddress.includes(name),
  );
  // An address without criteria never belongs, which has to be tested apart, since every() is true
  // for an empty list.
  return !empty(criteria) && shared.every(([name, value]) => textOf(value) === textOf(criteria[name]));
}

/** The appointments that have been put together are part of the visit, until another one is begun. */
function takeUpSeveral(KIV: Kiv, criteria: Record<string, unknown>): void {
  const several = new SearchObjectList();
  several.load(readVisit(KIV, "several") ?? []);
  // Nothing stored and an address that does not fit end the same way: the list is dropped.
  if (several.length === 0 || !belongsTo(several, criteria)) {
    dropSearchList(KIV);
    return;
  }
  KIV.searchObjects = several;
  const asked: Record<string, unknown> = withOfferedInsurance(KIV, criteria);
  // Each name gets a value, "" if the address lacks it, so that an older answer does not linger in
  // the appointments.
  const answers = Object.fromEntries(ofAddress.map((name) => [name, textOf(asked[name])]));
  for (const search of several) {
    search.set(answers);
    // Not waited for, so the page is built without a pause for the names.
    void nameAnew(KIV, search);
  }
}

/** Builds the page for a search that begins with the given criterion. */
export function initWidgetFlow(
  KIV: Kiv,
  entity: SearchEntity,
  kinds: WidgetKinds = widgetKinds,
  criteria: Record<string, unknown> = {},
): void {
  KIV.widgets = {};
  KIV.insuranceDeferredSelected = null;
  KIV.searchRun = new SearchRun(KIV);
  KIV.searchObject = new SearchObject();
  // Comes before the widgets are created, because they read searchObjects, for example to leave
  // out booked services.
  takeUpSeveral(KIV, criteria);

  const layout = new SearchAvailabilitiesLayout(KIV);
  KIV.searchAppLayout = layout;
  // Another page may take the place of this one before the search itself is told to stop.
  layout.on("destroy", () => KIV.searchRun.stop());
  KIV.mainRegion.show(layout, "never ages");
  if (KIV.config.isAllowMultipleReservationsEnabled()) {
    layout.multipleSearchRegion.show(new MultipleSearchContainer(KIV));
  }
  // Comes after the layout, as each widget is handed one of its regions.
  createWidgets(KIV, layout, entity, kinds);
}

export function resetWidgetsFlow(KIV: Kiv, dropsPreselection = false): void {
  // Goes first: the destroy listener set in initWidgetFlow() stops the search run before the
  // widgets are taken down.
  KIV.searchAppLayout?.destroy();
  KIV.searchAppLayout = null;
  for (const widget of Object.values(KIV.widgets)) widget.destroy();
  KIV.searchObject = null;
  KIV.searchObjects = null;
  KIV.widgets = {};
  KIV.insuranceDeferredSelected = null;
  // The preselection outlives a reset unless the caller asks for it to be dropped.
  if (dropsPreselection) KIV.preselectionObject = null;
}
