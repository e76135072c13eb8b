/*
 * Builds the search page and takes it down again. `initWidgetFlow` resets the state on `KIV`,
 * restores the appointments already added to a booking, shows the layout and then creates the
 * widgets in its regions. The widgets, the layout and the updater share this state through `KIV`,
 * so it has to exist before they do. `resetWidgetsFlow` destroys the layout and widgets and clears
 * the state.
 */
import type { Kiv } from "../../core/kiv.ts";
import { SearchObject } from "../../records/search-object.ts";
import { SearchObjectList } from "../../records/search-object-list.ts";
import { getBookingDraft } from "../../scheduling/booking-draft.ts";
import { CRITERIA_GROUPS } from "../../scheduling/criteria.ts";
import { addLastInsuranceUnlessPrescribed } from "../../scheduling/search-insurance.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { WidgetUpdater } from "./engine/widget-updater.ts";
import { MultipleSearchContainer } from "./layout/multiple-search.ts";
import { SearchAvailabilitiesLayout } from "./layout/search-layout.ts";
import { clearAddedAppointments, refreshServiceTitle } from "./multiple-booking.ts";
import type { StartEntity } from "./page-state.ts";
import { createWidgetRules, type SearchWidgetSettings, type WidgetMode, type WidgetName } from "./widget-rules.ts";
import { WIDGET_CLASSES, type WidgetClasses } from "./widgets/index.ts";

/**
 * `Area` and `AreaLocalization` share a region, because they are alternatives and only one of them
 * starts switched on.
 */
const REGION_NAMES_BY_WIDGET = {
  Insurance: "insuranceRegion",
  Province: "provinceRegion",
  TypologyActivity: "typologyActivityRegion",
  Area: "areaRegion",
  AreaLocalization: "areaRegion",
  Resource: "resourceRegion",
  Date: "dateRegion",
  Time: "timeRegion",
} as const satisfies Record<WidgetName, keyof SearchAvailabilitiesLayout>;

function getSearchWidgetSettings({ config }: Kiv, entity: StartEntity, hasNearbySearch: boolean): SearchWidgetSettings {
  // The compulsory setting has no effect on a widget that is not enabled.
  const getWidgetMode = (type: string): WidgetMode => {
    if (!config.isSearchWidgetEnabled(type)) return "off";
    return config.isSearchWidgetCompulsory(type) ? "compulsory" : "optional";
  };
  return {
    entity,
    hasNearbySearch,
    province: config.isProvinceWidgetEnabled(),
    insurances: getWidgetMode("insurances"),
    areas: getWidgetMode("areas"),
    resources: getWidgetMode("resources"),
    dates: config.isSearchWidgetEnabled("dates"),
    times: config.isSearchWidgetEnabled("times"),
  };
}

function createWidgets(
  KIV: Kiv,
  layout: SearchAvailabilitiesLayout,
  entity: StartEntity,
  widgetClasses: WidgetClasses,
): void {
  // An administrator needs the operator permission for the nearby search. Everyone else has it
  // without a check.
  const canSearchNearby =
    !KIV.isAdminLoggedIn() || !empty(KIV.getLoggedUser()?.get("is_operator_use_localization_research"));
  const startsWithNearby = entity === "activity" && canSearchNearby && KIV.config.isActivateLocalizationResearch();
  for (const rules of createWidgetRules(getSearchWidgetSettings(KIV, entity, canSearchNearby))) {
    const { name } = rules;
    const WidgetClass = widgetClasses[name];
    if (!WidgetClass) continue;
    // Exactly one of the two location widgets starts switched off. In a search that starts with
    // locations or doctors, it is always the nearby one, and `switch_enabled` is false as well.
    const is_off = (name === "Area" && startsWithNearby) || (name === "AreaLocalization" && !startsWithNearby);
    const switch_enabled = entity === "activity" && canSearchNearby;
    const region = layout[REGION_NAMES_BY_WIDGET[name]];
    KIV.widgets[name] = new WidgetClass(KIV, { rules, region, is_off, switch_enabled }).initialize();
  }
}

/**
 * Makes missing and empty values equal, and also the number 2 and the text "2".
 */
const toText = (value: unknown) => (realEmpty(value) ? "" : String(value));

/**
 * Fields of the patient and the insurance. The URL sets them for all appointments of a booking, and they may have
 * changed since the first appointment was added.
 */
const URL_FIELDS_FOR_ALL_APPOINTMENTS: readonly string[] = [...CRITERIA_GROUPS.patient, ...CRITERIA_GROUPS.insurance];

/** True if the URL continues the current booking of several appointments. False for a link or a new search. */
function isContinuingBooking(searchList: SearchObjectList, criteria: Record<string, unknown>): boolean {
  // Leaves out days and titles, and the patient and insurance fields, which may differ without
  // ending the booking.
  const commonFields = Object.entries(searchList.getQuerystringParams()).filter(
    ([name]) => !/^init_|date$|title$/i.test(name) && !URL_FIELDS_FOR_ALL_APPOINTMENTS.includes(name),
  );
  // If the appointments share `areaid=2`, a route with `areaid=2` continues the booking. A route
  // with only `activityid=301` does not, because "2" is compared with an empty text.
  return !empty(criteria) && commonFields.every(([name, value]) => toText(value) === toText(criteria[name]));
}

/** Restores the appointments that the user has added to this booking, unless a new search was started. */
function restoreAddedAppointments(KIV: Kiv, criteria: Record<string, unknown>): void {
  const searchList = new SearchObjectList();
  searchList.load(getBookingDraft(KIV, "appointmentCriteria") ?? []);
  if (searchList.length === 0 || !isContinuingBooking(searchList, criteria)) {
    // Also runs if the draft has no appointments, so no old list remains.
    clearAddedAppointments(KIV);
    return;
  }
  KIV.searchObjects = searchList;
  const criteriaWithInsurance: Record<string, unknown> = addLastInsuranceUnlessPrescribed(KIV, criteria);
  // Contains every field, with an empty text for those that are missing. An insurance or relative
  // that is no longer in the route is therefore removed from the appointments too.
  const sharedFields = Object.fromEntries(
    URL_FIELDS_FOR_ALL_APPOINTMENTS.map((name) => [name, toText(criteriaWithInsurance[name])]),
  );
  for (const search of searchList) {
    search.set(sharedFields);
    // Not awaited, so the page appears without waiting for the titles.
    void refreshServiceTitle(KIV, search);
  }
}

/** Creates and shows the page for a search that starts with the given entity. */
export function initWidgetFlow(
  KIV: Kiv,
  entity: StartEntity,
  widgetClasses: WidgetClasses = WIDGET_CLASSES,
  criteria: Record<string, unknown> = {},
): void {
  KIV.widgets = {};
  KIV.insuranceDeferredSelected = null;
  KIV.widgetUpdater = new WidgetUpdater(KIV);
  KIV.searchObject = new SearchObject();
  // Runs before the layout and `MultipleSearchContainer` are created, so both start with the
  // restored list.
  restoreAddedAppointments(KIV, criteria);

  const layout = new SearchAvailabilitiesLayout(KIV);
  KIV.searchAppLayout = layout;
  // Stops the search as soon as another page replaces this one, because `resetWidgetsFlow` may run later.
  layout.on("destroy", () => KIV.widgetUpdater.stop());
  KIV.mainRegion.show(layout, "never ages");
  if (KIV.config.isAllowMultipleReservationsEnabled()) {
    layout.multipleSearchRegion.show(new MultipleSearchContainer(KIV));
  }
  createWidgets(KIV, layout, entity, widgetClasses);
}

/**
 * Can be called without an open page, because a missing layout is skipped. The preselection is
 * kept unless `clearsPreselection` is set.
 */
export function resetWidgetsFlow(KIV: Kiv, clearsPreselection = false): void {
  KIV.searchAppLayout?.destroy();
  KIV.searchAppLayout = null;
  // Has to run before `KIV.widgets` is replaced, because the widgets could not be reached
  // afterwards.
  for (const widget of Object.values(KIV.widgets)) widget.destroy();
  KIV.searchObject = null;
  KIV.searchObjects = null;
  KIV.widgets = {};
  KIV.insuranceDeferredSelected = null;
  if (clearsPreselection) KIV.preselectionObject = null;
}
