import type { Kiv } from "../../../core/kiv.ts";
import type { Activities, Typologies, Typology } from "../../../records/catalogue.ts";
import { deselectPrescribedService, getPrescriptionSearch } from "../../../records/prescription-search.ts";
import { t } from "../../../translations/translator.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { isRequestOnly } from "../deferred/activity-notice.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { findWidget } from "../engine/widget-commands.ts";
import { WIDGET_NAMES, type WidgetName } from "../widget-rules.ts";
import { ActivityView } from "./activity-view.ts";

declare module "../../../core/kiv.ts" {
  interface Commands {
    "KIV:widget:selectTypology": (typology: Typology) => void;
    "KIV:widget:deselectTypology": () => void;
  }
}

const TYPOLOGY_FIELDS = ["typologyid", "typologyTitle"] as const;

/** If one of these fields is set, the clinic chooses the doctor. */
const DOCTOR_HIDING_FIELDS = ["isHiddenResource", "isHiddenResourceByActivity", "isHiddenResourceByInsurance"];

/**
 * Lets the patient choose a group of services, then a service. The selected group and service do not filter the lists,
 * so that the patient can choose another group after a reload.
 */
export class TypologyActivity extends EntityBase<Activities> {
  readonly targetFilters: readonly SearchField[] = ["activityid", "activityTitle"];
  typologies!: Typologies;

  protected createCollection = () => this.KIV.request("activity:entities:new");

  protected createView = () => new ActivityView(this.KIV, { ...this.viewOptions, typologies: this.typologies });

  protected override initWidget(): void {
    this.typologies = this.KIV.request("typology:entities:new");
    super.initWidget();
  }

  override get selectionFields(): readonly SearchField[] {
    return [...this.targetFilters, ...TYPOLOGY_FIELDS];
  }

  protected override async fillWidget(signal: AbortSignal): Promise<void> {
    this.replaceCollectionAndView();
    const querystring = this.search.getFiltersToSearch(this.KIV.widgetUpdater.getIgnoredFields(this));
    await Promise.all([
      this.fetchList(this.typologies, querystring, signal),
      this.fetchList(this.collection, { ...querystring, include_activity_web_titles: 1 }, signal),
    ]);
    this.removeBookedActivities();
    this.selectAfterLoading();
    this.showLoadedList();
  }

  /**
   * Removes services that were already added to a booking of several appointments, together with their synonyms. Also
   * removes groups that contain no other service.
   */
  private removeBookedActivities(): void {
    const { KIV, collection, typologies } = this;
    const bookedIds = new Set(KIV.searchObjects?.map((search) => String(search.get("activityid"))));
    collection.remove(collection.filter((activity) => bookedIds.has(String(activity.get("activityid")))));
    const offeredTypologyIds = new Set(collection.map((activity) => String(activity.get("typologyid"))));
    typologies.remove(typologies.filter((typology) => !offeredTypologyIds.has(String(typology.id))));
    const knownTypologyIds = new Set(typologies.map((typology) => String(typology.id)));
    collection.remove(collection.filter((activity) => !knownTypologyIds.has(String(activity.get("typologyid")))));
  }

  protected override selectAfterLoading(): void {
    const wantedFields = this.retrieveFiltersSelected(TYPOLOGY_FIELDS);
    super.selectAfterLoading();
    if (this.collection.selected) return;
    const { typologies } = this;
    const typology = typologies.length === 1 ? typologies.at(0) : this.findItem(typologies, wantedFields);
    if (typology) this.selectTypologyFields(typology);
    else this.clearSearchFields(TYPOLOGY_FIELDS);
  }

  private selectTypologyFields(typology: Typology): void {
    typology.select();
    this.setSearchFields(Object.fromEntries(TYPOLOGY_FIELDS.map((field) => [field, typology.get(field)])));
  }

  override select(activity: Item, byUser = false): boolean {
    const typology = this.typologies.get(activity.get("typologyid"));
    if (typology) this.selectTypologyFields(typology);
    const isChanged = super.select(activity, byUser);
    const excludesOthers = this.canOnlyBeRequested(activity) || !empty(activity.get("isHiddenArea"));
    if (isChanged && excludesOthers && !this.KIV.isAdminLoggedIn() && this.KIV.searchObjects?.length)
      this.deselectWithWarning(activity);
    return isChanged;
  }

  /**
   * Returns a message if the service of a link is not in the list, for example because it no longer exists. Otherwise
   * returns "".
   */
  protected override getUnavailableMessage(): string {
    const wantedId = this.search.originalQuery.activityid;
    const isUnavailable = !realEmpty(wantedId) && !this.collection.selected && !this.collection.get(String(wantedId));
    return isUnavailable ? t("Kiv Service Missed") : "";
  }

  private canOnlyBeRequested = (activity: Item): boolean =>
    !this.KIV.isAdminLoggedIn() && isRequestOnly(this.KIV, activity);

  /**
   * Returns the widgets that the selected service makes unnecessary: all later widgets if the service can only be
   * requested, the doctor if the clinic chooses the doctor, and the location if the service has none.
   */
  override getHiddenWidgets(): readonly WidgetName[] {
    const { selected } = this.collection;
    if (!selected) return [];
    if (this.canOnlyBeRequested(selected)) return WIDGET_NAMES;
    return [
      ...(DOCTOR_HIDING_FIELDS.some((field) => !empty(selected.get(field))) ? (["Resource"] as const) : []),
      ...(empty(selected.get("isHiddenArea")) ? [] : (["Area", "AreaLocalization"] as const)),
    ];
  }

  override isChosenByUser(): boolean {
    return super.isChosenByUser() || (this.typologies.length > 1 && this.typologies.selected !== undefined);
  }

  override isBlockingSearch(): boolean {
    const { selected } = this.collection;
    return super.isBlockingSearch() || (selected !== undefined && this.canOnlyBeRequested(selected));
  }

  private deselectWithWarning(activity: Item): void {
    const titles = [activity.get("typologyTitle"), activity.get("activityTitle")].map(escapeHtml);
    this.deselectTypology(true);
    this.KIV.widgetUpdater.showWarning({ type: "danger", msg: t("Kiv Multiple Deny Deferred", titles) });
  }

  override deselect(byUser = false): boolean {
    const isChanged = super.deselect(byUser);
    if (byUser) this.removePrescriptionLimits();
    return isChanged;
  }

  /**
   * Offers all services again, not only those of the prescription. The patient can still open the prescription on its
   * own page.
   */
  private removePrescriptionLimits(): void {
    if (empty(getPrescriptionSearch(this.KIV)?.activityid)) return;
    deselectPrescribedService(this.KIV);
    for (const widget of Object.values(this.KIV.widgets)) widget.clearPrescriptionInsurance();
    delete this.search.preFilters.activityid;
    this.loadedFilterKey = undefined;
  }

  selectTypology(typology: Typology): boolean {
    const { typologies, collection } = this;
    if (typologies.selected === typology) return false;
    this.selectTypologyFields(typology);
    const { selected } = collection;
    if (selected && String(selected.get("typologyid")) !== String(typology.id)) this.deselect(true);
    return true;
  }

  deselectTypology(byUser = false): boolean {
    const { selected } = this.typologies;
    if (!selected) return false;
    selected.deselect();
    this.clearSearchFields(TYPOLOGY_FIELDS);
    this.deselect(byUser);
    return true;
  }

  override resetWidget(): void {
    super.resetWidget();
    this.typologies.selected?.deselect();
    this.typologies.reset();
  }
}

export function registerTypologyCommands(KIV: Kiv): void {
  const widget = () => findWidget<TypologyActivity>(KIV, KIV.constants.WIDGET_TYPOLOGY_ACTIVITY);
  KIV.commands.setHandlers({
    "KIV:widget:selectTypology": (typology) => {
      const activities = widget();
      const chosen = activities?.collection.selected;
      if (!activities?.selectTypology(typology)) return;
      // Reloads the later lists only if a service was cleared, because no list depends on the group alone.
      if (chosen && !activities.collection.selected) activities.updateQuerystringRouteAndSearchAgain();
      else activities.updateQuerystringRoute();
      KIV.widgetUpdater.updateWidgets();
    },
    "KIV:widget:deselectTypology": () => {
      const activities = widget();
      if (activities?.deselectTypology(true)) activities.updateQuerystringRouteAndSearchAgain();
    },
  });
}
