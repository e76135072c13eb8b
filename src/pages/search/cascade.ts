import type { Kiv } from "../../core/kiv.ts";
import { SearchObject } from "../../records/search-object.ts";
import { SearchObjectList } from "../../records/search-object-list.ts";
import { empty, realEmpty } from "../../utilities/emptiness.ts";
import { changeVisit, readVisit } from "../../visit/visit.ts";
import type { Base, WidgetOptions } from "./engine/base.ts";
import { searchProgress } from "./engine/progress.ts";
import { SearchAvailabilitiesLayout } from "./layout/layout.ts";
import { MultipleSearchContainer } from "./layout/multiple-search.ts";
import type { SearchEntity } from "./page-state.ts";
import { type WidgetKinds, type WidgetName, widgetKinds } from "./widgets/index.ts";

const afresh = { emptyBeforeFill: true } as const;
const afreshEvenIfEmpty = { emptyBeforeFill: true, fillIsEmpty: true } as const;

type Place = [type: string, region: Exclude<keyof SearchAvailabilitiesLayout & `${string}Region`, "searchAlertRegion">];

const places: Record<WidgetName, Place> = {
  Insurance: ["insurances", "insuranceRegion"],
  Province: ["areas", "provinceRegion"],
  TypologyActivity: ["activities", "typologyActivityRegion"],
  Area: ["areas", "areaRegion"],
  AreaLocalization: ["areas", "areaRegion"],
  Resource: ["resources", "resourceRegion"],
  Date: ["dates", "dateRegion"],
  Time: ["times", "timeRegion"],
};

/** What the clinic's settings say about the criteria. */
function settingsOf({ config }: Kiv) {
  const isOn = (type: string) => config.isSearchWidgetEnabled(type);
  const isCompulsory = (type: string) => config.isSearchWidgetCompulsory(type);
  return {
    insurances: isOn("insurances"),
    areas: isOn("areas"),
    resources: isOn("resources"),
    dates: isOn("dates"),
    times: isOn("times"),
    province: config.isProvinceWidgetEnabled(),
    compulsory: {
      insurances: isCompulsory("insurances"),
      areas: isCompulsory("areas"),
      resources: isCompulsory("resources"),
    },
  };
}

/** Creates the widgets in the order in which their lists depend on each other, and tells each what it depends on. */
function widgetFlows(KIV: Kiv, layout: SearchAvailabilitiesLayout, kinds: WidgetKinds) {
  const settings = settingsOf(KIV);
  const { compulsory } = settings;

  const create = (name: WidgetName, isWanted: boolean, options: Partial<WidgetOptions> = {}): Base | undefined => {
    const Kind = kinds[name];
    if (!isWanted || !Kind) return undefined;
    const [type, region] = places[name];
    const widget = new Kind(KIV, { name, type, region: layout[region], ...options }).initialize();
    KIV.widgets[name] = widget;
    return widget;
  };

  const runAfter = (widget: Base | undefined, ...others: (Base | undefined)[]) => {
    for (const other of others) if (other) widget?.toRunAfter(other);
  };

  const startWith = (widget: Base | undefined) => {
    widget?.forceToFillOnStart();
    KIV.firstWidget = widget ?? null;
  };

  const createInsurance = () => {
    const insurance = create("Insurance", settings.insurances, { is_compulsory: compulsory.insurances });
    if (insurance) startWith(insurance);
    return insurance;
  };

  const createProvince = (insurance: Base | undefined) => {
    const province = create("Province", settings.province, { is_compulsory: true });
    if (!province) return undefined;
    if (!insurance) startWith(province);
    else if (compulsory.insurances) province.toFillOrEmptyOnChange("insuranceid");
    else {
      province.toRefillOnChange("insuranceid");
      province.forceToFillOnStart();
    }
    runAfter(province, insurance);
    return province;
  };

  /** The criterion that the search begins with, below the insurance and the province. */
  const createEntry = (name: WidgetName, insurance: Base | undefined, province?: Base) => {
    const entry = create(name, true, { is_compulsory: true });
    if (province) entry?.toFillOrEmptyOnChange("province");
    else if (!insurance) startWith(entry);
    else if (compulsory.insurances) entry?.toFillOrEmptyOnChange("insuranceid", afresh);
    else {
      entry?.toRefillOnChange("insuranceid", afreshEvenIfEmpty);
      entry?.forceToFillOnStart();
    }
    runAfter(entry, province ?? insurance);
    return entry;
  };

  const createDate = (activity: Base | undefined) => {
    const date = create("Date", settings.dates);
    date?.toFillOrEmptyOnChange("activityid");
    runAfter(date, activity);
  };

  /** The hours follow the doctor or the place, whichever the patient chooses last. */
  const hoursFollow = (time: Base | undefined, field: "resourceid" | "areaid", isCompulsory: boolean) => {
    if (isCompulsory) time?.toFillOrEmptyOnChange(field);
    else {
      time?.toFillOrEmptyOnChange("activityid");
      time?.toRefillOnChange(field);
    }
  };

  const flows: Record<SearchEntity, () => void> = {
    activity() {
      const user = KIV.getLoggedUser();
      const mayUseNearBy = !KIV.isAdminLoggedIn() || !empty(user?.get("is_operator_use_localization_research"));
      const startsNearBy = mayUseNearBy && KIV.config.isActivateLocalizationResearch();

      const insurance = createInsurance();
      const activity = createEntry("TypologyActivity", insurance, createProvince(insurance));

      const area = create("Area", settings.areas, {
        is_compulsory: compulsory.areas,
        is_off: startsNearBy,
        switch_enabled: mayUseNearBy,
      });
      area?.toFillOrEmptyOnChange("activityid");
      if (settings.resources) area?.toRefillOnChange("resourceid");
      if (settings.insurances) area?.toRefillOnChange("insuranceid");
      runAfter(area, activity);

      const nearBy = create("AreaLocalization", settings.areas && mayUseNearBy, {
        is_compulsory: compulsory.areas,
        is_off: !startsNearBy,
      });
      nearBy?.toFillOrEmptyOnChange("activityid");
      runAfter(nearBy, activity);

      const resource = create("Resource", settings.resources, { is_compulsory: compulsory.resources });
      resource?.toFillOrEmptyOnChange("activityid");
      if (settings.areas) resource?.toRefillOnChange("areaid");
      else if (settings.insurances) resource?.toRefillOnChange("insuranceid");
      if (settings.areas) runAfter(resource, area, nearBy);
      else runAfter(resource, activity);

      createDate(activity);

      const time = create("Time", settings.times);
      if (settings.resources) {
        hoursFollow(time, "resourceid", compulsory.resources);
        runAfter(time, resource);
      } else if (settings.areas) {
        hoursFollow(time, "areaid", compulsory.areas);
        runAfter(time, area, nearBy);
      } else {
        time?.toFillOrEmptyOnChange("activityid");
        runAfter(time, activity);
      }
    },

    area() {
      const insurance = createInsurance();
      const area = createEntry("Area", insurance, createProvince(insurance));

      const activity = create("TypologyActivity", true, { is_compulsory: true });
      activity?.toFillOrEmptyOnChange("areaid", afresh);
      if (settings.insurances) activity?.toRefillOnChange("insuranceid");
      runAfter(activity, area);

      const resource = create("Resource", settings.resources, { is_compulsory: compulsory.resources });
      resource?.toFillOrEmptyOnChange("activityid");
      runAfter(resource, activity);

      createDate(activity);

      const time = create("Time", settings.times);
      if (settings.resources) hoursFollow(time, "resourceid", compulsory.resources);
      else time?.toFillOrEmptyOnChange("activityid");
      runAfter(time, settings.resources ? resource : activity);
    },

    resource() {
      const resource = createEntry("Resource", createInsurance());

      const activity = create("TypologyActivity", true, { is_compulsory: true });
      activity?.toFillOrEmptyOnChange("resourceid", afresh);
      if (settings.insurances) activity?.toRefillOnChange("insuranceid");
      runAfter(activity, resource);

      const area = create("Area", settings.areas, { is_compulsory: compulsory.areas });
      area?.toFillOrEmptyOnChange("activityid");
      runAfter(area, activity);

      createDate(activity);

      const time = create("Time", settings.times);
      time?.toFillOrEmptyOnChange("activityid");
      if (compulsory.areas && settings.areas) time?.toFillOrEmptyOnChange("areaid");
      else if (settings.areas) time?.toRefillOnChange("areaid");
      runAfter(time, settings.areas ? area : activity);
    },
  };
  return flows;
}

const textOf = (value: unknown) => (realEmpty(value) ? "" : String(value));

/**
 * Whether the address is that of the appointments that were put together: it names what they share, but for the patient,
 * who may have been chosen since. A link to another service, or a new search, has nothing to do with them.
 */
function belongsTo(several: SearchObjectList, criteria: Record<string, unknown>): boolean {
  const shared = Object.entries(several.getQuerystringParams()).filter(
    ([name]) => !/^init_|date$|title$|^userid$/i.test(name),
  );
  return !empty(criteria) && shared.every(([name, value]) => textOf(value) === textOf(criteria[name]));
}

/** Builds the page for a search that begins with the given criterion. */
export function initWidgetFlow(
  KIV: Kiv,
  entity: SearchEntity,
  kinds: WidgetKinds = widgetKinds,
  criteria: Record<string, unknown> = {},
): void {
  KIV.firstWidget = null;
  KIV.widgets = {};
  KIV.insuranceDeferredSelected = null;
  KIV.searchProgress = searchProgress(KIV);
  KIV.searchObject = new SearchObject();
  if (!KIV.searchObjects) {
    // Who comes back from the free times finds the appointments that were searched together.
    const several = new SearchObjectList();
    several.load(readVisit(KIV, "several") ?? []);
    KIV.searchObjects = belongsTo(several, criteria) ? several : new SearchObjectList();
    // The next appointment that is added goes by what the first one says.
    for (const search of KIV.searchObjects) search.set({ userid: textOf(criteria.userid) });
  }
  changeVisit(KIV, { several: undefined });

  const layout = new SearchAvailabilitiesLayout(KIV);
  KIV.searchAppLayout = layout;
  // Another page may take the place of this one before the search itself is told to stop.
  layout.on("destroy", () => {
    for (const widget of Object.values(KIV.widgets)) widget.abandon();
    KIV.searchProgress.stopLoading();
  });
  KIV.mainRegion.show(layout);
  if (KIV.config.isAllowMultipleReservationsEnabled()) {
    layout.multipleSearchRegion.show(new MultipleSearchContainer(KIV));
  }
  widgetFlows(KIV, layout, kinds)[entity]();
}

export function resetWidgetsFlow(KIV: Kiv, dropsPreselection = false): void {
  KIV.searchAppLayout?.destroy();
  KIV.searchAppLayout = null;
  for (const widget of Object.values(KIV.widgets)) widget.destroy();
  KIV.searchObject = null;
  if (!KIV.bypassResetSearchObjects) KIV.searchObjects = null;
  KIV.bypassResetSearchObjects = false;
  KIV.firstWidget = null;
  KIV.widgets = {};
  KIV.insuranceDeferredSelected = null;
  if (dropsPreselection) KIV.preselectionObject = null;
}
