import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import type { BaseCollection } from "../../../core/requests/base-records.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { type CriteriaFields, getCriteriaKey } from "../../../scheduling/criteria.ts";
import { clearLatestRequestAlert } from "../../../scheduling/deferred/latest-request-alert.ts";
import { t } from "../../../translations/translator.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { Base, type Item } from "./base.ts";
import { type ListViewOptions, ListWidgetView } from "./list-widget-view.ts";

export type ItemCollection = BaseCollection<Item>;

interface ListResponse extends ResponseEnvelope {
  members_name?: string;
}

/** Clinics whose slot search rejects the `members_name` that their lists contain. */
const CLINICS_REJECTING_MEMBERS_NAME: readonly string[] = [];

const isEqualAsText = (a: unknown, b: unknown) => String(a) === String(b);

/**
 * Disables the old list without changing its look. The attribute `inert` is not available in the oldest supported
 * browsers.
 */
function disableOldList(listElement: HTMLElement): void {
  listElement.classList.add("qv-criterion--retired");
  // Lets the user continue to type into an open list. Its items cannot be selected.
  if (listElement.querySelector(".qv-select__panel:not([hidden])")) return;
  listElement.setAttribute("aria-hidden", "true");
  if (document.activeElement instanceof HTMLElement && listElement.contains(document.activeElement)) {
    document.activeElement.blur();
  }
  for (const control of listElement.querySelectorAll<HTMLElement>("a, button, input, [tabindex]"))
    control.tabIndex = -1;
}

/** A widget whose items come from a list of the clinic's catalogue. */
export abstract class EntityBase<Entries extends ItemCollection = ItemCollection> extends Base {
  collection!: Entries;
  view!: ListWidgetView;
  oneItemAutomaticSelectionEnabled = true;
  private shouldRestoreFocus = false;

  protected abstract createCollection(): Entries;
  protected abstract createView(): ListWidgetView;

  protected override initWidget(): void {
    this.collection = this.createCollection();
    this.view = this.createView();
  }

  protected get viewOptions(): ListViewOptions<Entries> {
    return {
      collection: this.collection,
      widget_kind: this.name,
      is_compulsory: this.is_compulsory,
      oneItemAutomaticSelectionEnabled: this.oneItemAutomaticSelectionEnabled,
    };
  }

  protected getCustomParamsToSearch(): Record<string, unknown> {
    return {};
  }

  override resetWidget(): void {
    super.resetWidget();
    this.collection.selected?.deselect();
    this.collection.reset();
    this.region.reset();
  }

  override isListEmpty(): boolean {
    return this.status === "FILL" && !this.isLoading && this.view.isEmpty();
  }

  override notifyEmptyList(isOutdated: boolean): void {
    this.view.notifyEmptyList(isOutdated);
  }

  /** A value from the URL does not count until its list has loaded and contains it. */
  override isBlockingSearch(): boolean {
    return this.isListEmpty() || (this.is_compulsory && !this.collection.selected);
  }

  override redraw(): void {
    this.region.show(this.view);
  }

  protected async fillWidget(signal: AbortSignal): Promise<void> {
    this.replaceCollectionAndView();
    const querystring = {
      ...this.search.getFiltersToSearch(this.KIV.widgetUpdater.getIgnoredFields(this)),
      ...this.getCustomParamsToSearch(),
    };
    await this.fetchList(this.collection, querystring, signal);
    this.selectAfterLoading();
    signal.throwIfAborted();
    this.showLoadedList();
  }

  /**
   * Creates a new collection and view for each request, so that a late response changes nothing on the page. The old
   * view stays visible with the selected item, but is disabled.
   */
  protected replaceCollectionAndView(): void {
    const currentElement = this.region.currentView?.el;
    this.shouldRestoreFocus ||= currentElement?.contains(document.activeElement) ?? false;
    if (currentElement) disableOldList(currentElement);
    this.initWidget();
  }

  protected getFieldsTitle(fields: CriteriaFields): unknown {
    return fields[this.targetFilters[1] as keyof CriteriaFields];
  }

  /** Returns a message if the list no longer contains the user's own selection. */
  protected getUnavailableMessage(): string {
    const { userSelection, collection } = this;
    const userFields = userSelection.isReplaced ? this.getWantedFields() : {};
    if (getCriteriaKey(userFields) === "" || this.findItem(collection, userFields)) return "";
    const name = this.getFieldsTitle(userFields);
    if (!realEmpty(name)) return t("Kiv Criterion Missed", [String(name)]);
    // Uses a text without a name for doctors, because a link may contain only the id of a doctor who has left the
    // clinic.
    return this.name === "Resource" ? t("Kiv Doctor Missed") : "";
  }

  /**
   * Shows the new list. If the old list is open at this moment, opens the new list in the same state. Does not move the
   * focus if the user has gone on to another field.
   */
  protected showLoadedList(): void {
    const { currentView, el } = this.region;
    const openListState = currentView instanceof ListWidgetView ? currentView.dropdown?.getOpenListState() : undefined;
    const { activeElement } = document;
    // A tap beside the fields moves the focus to an element that contains all of them.
    const canFocus = !activeElement || activeElement.contains(el) || el.contains(activeElement);
    this.view.unavailableMessage = this.getUnavailableMessage();
    this.redraw();
    if (canFocus && openListState) this.view.dropdown?.restoreOpenList(openListState);
    else if (canFocus && this.shouldRestoreFocus) this.view.focus();
    this.shouldRestoreFocus = false;
  }

  protected async fetchList(
    list: ItemCollection,
    querystring: Record<string, unknown>,
    signal: AbortSignal,
  ): Promise<void> {
    const response: ListResponse = await list.fetch(this.KIV, { querystring, preventThrowException: true });
    signal.throwIfAborted();
    // Treats a missing response as an error, because an empty list would look as if the clinic offered nothing. The
    // user has already seen the error message.
    if (response.exception === NO_RESPONSE_EXCEPTION) throw new Error(`No list for ${this.name}`);
    const { members_name } = response;
    if (response.result === "OK" && members_name && !CLINICS_REJECTING_MEMBERS_NAME.includes(this.KIV.getDbName())) {
      this.search.set({ members_name });
    }
  }

  protected selectAfterLoading(): void {
    const { collection, userSelection } = this;
    const hasOnlyOneItem = collection.length === 1 && this.oneItemAutomaticSelectionEnabled;
    const wantedFields = this.getWantedFields();
    const itemToSelect = hasOnlyOneItem ? collection.at(0) : this.findItem(collection, wantedFields);
    const fields = itemToSelect ? this.getItemFields(itemToSelect) : {};
    if (getCriteriaKey(fields) !== getCriteriaKey(wantedFields) || (hasOnlyOneItem && this.isFilteredByUserSelection))
      userSelection.replace(fields, wantedFields);
    else userSelection.restore();
    if (itemToSelect) this.select(itemToSelect);
    // Clears the search fields, because the search must not use a value that the page does not show.
    else if (!this.isPreFilteredWidget()) this.clearSearchFields(this.targetFilters);
  }

  /**
   * True if the user's selection in another widget filters this list. If the list has only one item, that item then
   * counts as selected by the app, so that the user can still change the other selection.
   */
  private get isFilteredByUserSelection(): boolean {
    const { widgets } = this.KIV;
    return this.rules.mutualFilters.some((name) => widgets[name]?.hasSelection && !widgets[name].isPrefilled());
  }

  /** Returns false if the list has only one item, because the app usually selects that item automatically. */
  override isChosenByUser(): boolean {
    return super.isChosenByUser() && (this.isLoading || this.collection.length > 1);
  }

  private getItemFields = (item: Item) =>
    Object.fromEntries(this.targetFilters.map((field) => [field, item.get(field)]));

  /**
   * Finds the item whose fields all match, otherwise the item with the same id. Titles may have changed with the
   * language or the clinic's texts.
   */
  protected findItem<Entry extends Item>(list: BaseCollection<Entry>, wantedFields: Record<string, unknown>) {
    const fields = Object.keys(wantedFields);
    if (fields.length === 0) return undefined;
    const id = list.model.prototype.getIdFieldName();
    return (
      list.find((item) => fields.every((field) => isEqualAsText(item.get(field), wantedFields[field]))) ??
      list.find((item) => fields.includes(id) && isEqualAsText(item.get(id), wantedFields[id]))
    );
  }

  override select(item: Item, byUser = false): boolean {
    const { collection } = this;
    if (collection.selected && isEqualAsText(collection.selected.id, item.id)) return false;
    item.select();
    if (byUser) {
      clearLatestRequestAlert(this.KIV);
      collection.trigger("user:select:one", item);
    }
    this.setSearchFields(this.getItemFields(item));
    if (byUser) this.saveUserSelection(this.getItemFields(item));
    return true;
  }

  override deselect(byUser = false): boolean {
    const { collection, userSelection } = this;
    // Does nothing if no item is selected, unless the user chooses "no selection" while their earlier selection is
    // unavailable. The earlier selection must then be deleted, otherwise the search would restore it later.
    if (!collection.selected && !(byUser && userSelection.isReplaced)) return false;
    collection.selected?.deselect();
    if (byUser) collection.trigger("user:deselect:all");
    this.clearSearchFields(this.targetFilters);
    if (byUser) this.saveUserSelection({});
    return true;
  }

  private saveUserSelection(fields: CriteriaFields): void {
    const { KIV, name } = this;
    this.userSelection.save(fields);
    for (const widget of Object.values(KIV.widgets)) {
      const mustBeReset = widget.status === "FILL" && widget.rules.resetBy.includes(name);
      if (mustBeReset && !widget.isPreFilteredWidget()) widget.emptyWidget();
    }
  }

  /**
   * Checks whether the platform has free slots for a location or doctor, before the selection counts. If not, removes
   * the item from the list and returns false.
   */
  protected async checkAvailabilities(item: Item, signal: AbortSignal): Promise<boolean> {
    const { KIV, name, collection } = this;
    const field = item.has("resourceid") ? "resourceid" : "areaid";
    this.view.showPendingItem(item);
    const response = await KIV.ajax({
      fetch_fn: "check_availabilities",
      ajax: {
        data: {
          // Leaves out the values of later widgets, because they must not limit this selection.
          ...this.search.getFiltersToSearch(KIV.widgetUpdater.getIgnoredFields(this)),
          mergerType: KIV.config.getAvailabilitiesMergerType(KIV),
          ...(item.has(field) && { [field]: item.get(field) }),
        },
      },
      preventThrowException: true,
    });
    signal.throwIfAborted();
    if (response?.result === "OK") return true;

    if (response?.exception === "VELQUIN_CHECK_NO_AVAILABILITIES") {
      const reason = field === "resourceid" ? "Resource" : "Area";
      KIV.widgetUpdater.showWarning({ type: "warning", msg: t(`Check Availabilities Failed ${reason}`) });
    } else {
      KIV.widgetUpdater.showWarning({ type: "danger", msg: response?.msg });
    }
    collection.remove(item);
    const [remainingItem] = collection.models;
    if (remainingItem && collection.length === 1) KIV.execute("KIV:widget:select", name, remainingItem);
    else KIV.execute("KIV:widget:deselect", name);
    this.redraw();
    return false;
  }
}
