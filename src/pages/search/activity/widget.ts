/*
 * Loads the groups and their services, and keeps the selected group and service in step with the
 * search fields. A fill fetches both lists, takes out what is already booked, restores the earlier
 * choice and then shows the result. Selecting a service takes its group along, and clearing the
 * group clears the service. The view does not change the group itself: it sends the two commands
 * registered at the end, whose handlers call the widget and then either update the address alone
 * or search again as well.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import type { Activities, Typologies, Typology } from "../../../records/catalogue.ts";
import { leavePrescribed, prescriptionSearch } from "../../../records/prescription-search.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { isRequestOnly } from "../deferred/activity-notice.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { widgetNamed } from "../engine/commands.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { type QuestionName, questionNames } from "../questions.ts";
import { ActivityView } from "./view.ts";

declare module "../../../core/kiv.ts" {
  interface Commands {
    "KIV:widget:selectTypology": (typology: Typology) => void;
    "KIV:widget:deselectTypology": () => void;
  }
}

const typologyFilters = ["typologyid", "typologyTitle"] as const;

/** Any of them leaves the doctor to the clinic. */
const hidesDoctor = ["isHiddenResource", "isHiddenResourceByActivity", "isHiddenResourceByInsurance"];

/**
 * What the patient needs: a group of services first, then one of them. Both lists are always whole, so that the way to
 * another group stays open after a reload.
 */
export class TypologyActivity extends EntityBase<Activities> {
  readonly targetFilters: readonly SearchField[] = ["activityid", "activityTitle"];
  typologies!: Typologies;

  protected newCollection = () => this.KIV.request("activity:entities:new");

  protected newView = () => new ActivityView(this.KIV, { ...this.viewOptions, typologies: this.typologies });

  protected override initWidget(): void {
    // Has to exist before super.initWidget(), so that newView() can hand it to the view whenever
    // the base class calls it.
    this.typologies = this.KIV.request("typology:entities:new");
    super.initWidget();
  }

  /**
   * The group's fields belong to this widget too, although targetFilters names only those of the
   * service.
   */
  override get ownFields(): readonly SearchField[] {
    return [...this.targetFilters, ...typologyFilters];
  }

  protected override async fillWidget(signal: AbortSignal): Promise<void> {
    this.startAfresh();
    const querystring = this.search.getFiltersToSearch(this.KIV.searchRun.fieldsLeftOut(this));
    // leaveOutBooked() compares the two lists, so both must have arrived. If either request fails,
    // the steps below do not run.
    await Promise.all([
      this.fetchList(this.typologies, querystring, signal),
      this.fetchList(this.collection, { ...querystring, include_activity_web_titles: 1 }, signal),
    ]);
    // Comes before the choice, so that a booked service cannot be chosen and a group left alone by
    // the removal counts as the only one.
    this.leaveOutBooked();
    this.chooseAfterFill();
    this.showFilled();
  }

  /** A service is booked once in a booking of several, whatever name it was found by. */
  private leaveOutBooked(): void {
    const { KIV, collection, typologies } = this;
    const booked = new Set(KIV.searchObjects?.map((search) => String(search.get("activityid"))));
    // The order matters, since each step works on what the last one left. Take services 1 and 2 in
    // group A and 3 in group B, with 3 booked: 3 goes, then B, which offers nothing more, while A
    // stays. The last step drops services whose group is not in the list. Without earlier
    // appointments the first step removes nothing.
    collection.remove(collection.filter((activity) => booked.has(String(activity.get("activityid")))));
    const offered = new Set(collection.map((activity) => String(activity.get("typologyid"))));
    typologies.remove(typologies.filter((typology) => !offered.has(String(typology.id))));
    const known = new Set(typologies.map((typology) => String(typology.id)));
    collection.remove(collection.filter((activity) => !known.has(String(activity.get("typologyid")))));
  }

  protected override chooseAfterFill(): void {
    // Read first, so that nothing super.chooseAfterFill() does to the fields can change which
    // group is looked for.
    const wanted = this.retrieveFiltersSelected(typologyFilters);
    super.chooseAfterFill();
    if (this.collection.selected) return;
    const { typologies } = this;
    // A single group is taken without having been asked for. Among several, only the one in the
    // fields is taken, and if it is not found the fields are cleared.
    const typology = typologies.length === 1 ? typologies.at(0) : this.findWanted(typologies, wanted);
    if (typology) this.takeTypology(typology);
    else this.clearFields(typologyFilters);
  }

  /**
   * Marks the group and writes its id and title to the search fields in one go, so that the two do
   * not drift apart.
   */
  private takeTypology(typology: Typology): void {
    typology.select();
    this.writeFields(Object.fromEntries(typologyFilters.map((field) => [field, typology.get(field)])));
  }

  override select(activity: Item, byUser = false): boolean {
    const typology = this.typologies.get(activity.get("typologyid"));
    if (typology) this.takeTypology(typology);
    const isChanged = super.select(activity, byUser);
    // Such a service cannot join other appointments. It is refused only if there are some already
    // and no administrator is logged in.
    const isAlone = this.isRequested(activity) || !empty(activity.get("isHiddenArea"));
    if (isChanged && isAlone && !this.KIV.isAdminLoggedIn() && this.KIV.searchObjects?.length) this.refuse(activity);
    // Tells whether the selection changed, so it is true even if refuse() has just taken the
    // service back.
    return isChanged;
  }

  /** Links outlive the services that they lead to. */
  protected override missedAnswer(): string {
    const wanted = this.search.originalQuery.activityid;
    // A service that is in the list but not selected is not missed, so it gives no message.
    const isMissed = !realEmpty(wanted) && !this.collection.selected && !this.collection.get(String(wanted));
    return isMissed ? t("Kiv Service Missed") : "";
  }

  private isRequested = (activity: Item): boolean => !this.KIV.isAdminLoggedIn() && isRequestOnly(this.KIV, activity);

  /** Some services are only requested, take place at a distance or leave the doctor to the clinic. */
  override settles(): readonly QuestionName[] {
    const { selected } = this.collection;
    if (!selected) return [];
    // A service that can only be requested settles all the questions. Otherwise the fields add up:
    // with isHiddenResource and isHiddenArea both filled, the result is Resource, Area and
    // AreaLocalization.
    if (this.isRequested(selected)) return questionNames;
    return [
      ...(hidesDoctor.some((field) => !empty(selected.get(field))) ? (["Resource"] as const) : []),
      ...(empty(selected.get("isHiddenArea")) ? [] : (["Area", "AreaLocalization"] as const)),
    ];
  }

  override isChosen(): boolean {
    // A single group does not count as a choice, because chooseAfterFill() takes it unasked.
    return super.isChosen() || (this.typologies.length > 1 && this.typologies.selected !== undefined);
  }

  override isBlocking(): boolean {
    const { selected } = this.collection;
    return super.isBlocking() || (selected !== undefined && this.isRequested(selected));
  }

  private refuse(activity: Item): void {
    const titles = [activity.get("typologyTitle"), activity.get("activityTitle")].map(escapeMarkup);
    // Passing true makes this count as the patient's own act, which also lifts the limits of a
    // prescription.
    this.deselectTypology(true);
    this.KIV.searchRun.warn({ type: "danger", msg: t("Kiv Multiple Deny Deferred", titles) });
  }

  override deselect(byUser = false): boolean {
    const isChanged = super.deselect(byUser);
    // Only the patient's own act gives up the prescription; a deselection by the program leaves it
    // in force.
    if (byUser) this.chooseFreely();
    return isChanged;
  }

  /** As long as a prescription names the service, no other one is offered. Its own page still knows what it covers. */
  private chooseFreely(): void {
    if (empty(prescriptionSearch(this.KIV)?.activityid)) return;
    leavePrescribed(this.KIV);
    for (const widget of Object.values(this.KIV.widgets)) widget.leavePrescription();
    // The list was filled with this filter in place, so filledFor is forgotten together with it.
    delete this.search.preFilters.activityid;
    this.filledFor = undefined;
  }

  selectTypology(typology: Typology): boolean {
    const { typologies, collection } = this;
    // The handler relies on this false to leave the address and the search alone.
    if (typologies.selected === typology) return false;
    this.takeTypology(typology);
    const { selected } = collection;
    // If a service of group 3 is selected and group 5 is chosen, the service is cleared. A service
    // of the chosen group stays.
    if (selected && String(selected.get("typologyid")) !== String(typology.id)) this.deselect(true);
    return true;
  }

  /**
   * Returns false if no group was selected, and the handler then starts no search.
   */
  deselectTypology(byUser = false): boolean {
    const { selected } = this.typologies;
    if (!selected) return false;
    selected.deselect();
    this.clearFields(typologyFilters);
    this.deselect(byUser);
    return true;
  }

  override resetWidget(): void {
    super.resetWidget();
    // The group is deselected while the list still holds it; reset() empties the list.
    this.typologies.selected?.deselect();
    this.typologies.reset();
  }
}

export function registerTypologyCommands(KIV: Kiv): void {
  // Looked up anew for each command, because initWidgetFlow() replaces KIV.widgets whenever the
  // page is built.
  const widget = () => widgetNamed<TypologyActivity>(KIV, KIV.constants.WIDGET_TYPOLOGY_ACTIVITY);
  KIV.commands.setHandlers({
    "KIV:widget:selectTypology": (typology) => {
      const activities = widget();
      // Noted beforehand, since selectTypology() may clear the service. Comparing before and after
      // shows whether the later lists have to be loaded again.
      const chosen = activities?.collection.selected;
      if (!activities?.selectTypology(typology)) return;
      // No list depends on the group alone.
      if (chosen && !activities.collection.selected) activities.updateQuerystringRouteAndSearchAgain();
      else activities.updateQuerystringRoute();
      KIV.searchRun.goOn();
    },
    "KIV:widget:deselectTypology": () => {
      const activities = widget();
      if (activities?.deselectTypology(true)) activities.updateQuerystringRouteAndSearchAgain();
    },
  });
}
