import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Region } from "../../../framework/index.ts";
import { updateBookingDraftCriteria } from "../../../scheduling/booking-draft.ts";
import { omitEmptyInsuranceUnlessDeclined } from "../../../scheduling/search-insurance.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { encodePlatformQuery, encodeQuery } from "../../../utilities/query.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { ListErrorView } from "../layout/list-error-view.ts";
import type {} from "../page-state.ts";
import type { WidgetName, WidgetRules } from "../widget-rules.ts";
import { UserSelection } from "./user-selection.ts";
import type { Item, SearchField, WidgetOptions, WidgetStatus } from "./widget-types.ts";

export type { Item, SearchField, WidgetOptions, WidgetStatus } from "./widget-types.ts";

/**
 * A widget of the search page: it shows a criterion and lets the user select a value. `WidgetUpdater` decides when its
 * list is loaded.
 */
export abstract class Base {
  /** The search fields that the widget sets. If the first one has a value, something is selected. */
  abstract readonly targetFilters: readonly SearchField[];

  readonly rules: WidgetRules;
  readonly name: WidgetName;
  readonly region: Region;
  readonly is_compulsory: boolean;
  readonly switch_enabled: boolean;
  protected readonly userSelection: UserSelection;
  status: WidgetStatus = constants.WIDGET_STATUS_INIT;
  is_off: boolean;
  /** The values of other widgets with which the list was loaded, or is being loaded. */
  loadedFilterKey: string | undefined;
  /** The values of the earlier widgets when the user made the latest selection. */
  selectionEarlierValues = "";
  /** Later widgets whose values, for example from a link, filter this list. */
  laterFilterNames: readonly WidgetName[] = [];
  hasFailed = false;

  private listAbortController: AbortController | undefined;
  private selectionAbortController: AbortController | undefined;

  constructor(
    protected readonly KIV: Kiv,
    readonly options: WidgetOptions,
  ) {
    this.rules = options.rules;
    this.name = options.rules.name;
    this.is_compulsory = options.rules.isCompulsory;
    this.region = options.region;
    this.is_off = options.is_off ?? false;
    this.switch_enabled = options.switch_enabled ?? false;
    this.userSelection = new UserSelection(KIV, this);
  }

  /** Call this once, right after creating the widget. */
  initialize(): this {
    this.initWidget();
    return this;
  }

  protected abstract initWidget(): void;

  /**
   * Updates the widget from the search and shows it. Call `signal.throwIfAborted()` after each `await`, before changing
   * anything.
   */
  protected abstract fillWidget(signal: AbortSignal): void | Promise<void>;

  /**
   * Selects an item of the widget's list. Returns true if the selection has changed. If the user selects the item, call
   * `beforeUserSelect` first. Widgets without a list do nothing.
   */
  select(_item: Item, _byUser?: boolean): boolean {
    return false;
  }

  deselect(_byUser?: boolean): boolean {
    return false;
  }

  beforeUserSelect(_item: Item, _signal: AbortSignal): boolean | Promise<boolean> {
    return true;
  }

  beforeUserDeselect(): boolean | Promise<boolean> {
    return true;
  }

  /** Shows the widget with its current selection, for example after another item could not be selected. */
  redraw(): void {}

  resetWidget(): void {}

  /**
   * Clears the widget when it is no longer active, for example because another selection has made it unnecessary. The
   * user's selection is saved for later.
   */
  clearUnneededWidget(): void {
    if (this.hasSelection) this.userSelection.replace();
    this.emptyWidget();
    this.updateQuerystringRoute();
  }

  emptyWidget(): void {
    this.cancelRequests();
    this.resetWidget();
    this.clearSearchFields(this.selectionFields);
    this.status = constants.WIDGET_STATUS_EMPTY;
  }

  destroy(): void {
    this.cancelRequests();
    this.resetWidget();
  }

  /**
   * Clears the insurance that the app has selected for a prescription, after the user has deselected the prescribed
   * service.
   */
  clearPrescriptionInsurance(): void {}

  protected get search() {
    const { searchObject } = this.KIV;
    if (!searchObject) throw new Error("No search is open");
    return searchObject;
  }

  /**
   * Sets search fields. Ignores changes from the number 5 to the text "5", because they would reload the other widgets.
   */
  protected setSearchFields(fields: Partial<Record<SearchField, unknown>>): void {
    const changed = Object.entries(fields).filter(
      ([field, value]) => String(this.search.get(field) ?? "") !== String(value ?? ""),
    );
    this.search.set(Object.fromEntries(changed.map(([field, value]) => [field, value ?? ""])));
  }

  protected clearSearchFields(fields: readonly SearchField[]): void {
    this.setSearchFields(Object.fromEntries(fields.map((field) => [field, ""])));
  }

  /**
   * Returns the values to select: the user's saved selection if the search currently uses another value or none,
   * otherwise the preselection or the current values of the search.
   */
  protected getWantedFields(): Partial<Record<SearchField, unknown>> {
    const { userSelection, targetFilters } = this;
    return userSelection.isReplaced
      ? pickKeys(userSelection.fields, targetFilters)
      : this.retrieveFiltersSelected(targetFilters);
  }

  /**
   * Returns the preselected values, and deletes them from the preselection so that they are used only once. Fields
   * without a preselected value come from the search.
   */
  protected retrieveFiltersSelected(fields: readonly SearchField[]): Partial<Record<SearchField, unknown>> {
    const { preselectionObject } = this.KIV;
    const fieldEntries = fields.map((field) => {
      const preselected = preselectionObject?.get(field);
      preselectionObject?.unset(field);
      return [field, realEmpty(preselected) ? this.search.get(field) : preselected];
    });
    return Object.fromEntries(fieldEntries.filter(([, value]) => !realEmpty(value)));
  }

  /** Saves the whole search in the URL, for a reload, the back button and shared links. */
  updateQuerystringRoute(): void {
    const { KIV, search } = this;
    // Saves the service in the booking draft, too. Otherwise a reload would find another service in the URL than in the
    // draft, and start a new booking.
    updateBookingDraftCriteria(KIV, { type: "choose", group: "service", fields: search.attributes });
    const query = encodePlatformQuery(omitEmptyInsuranceUnlessDeclined(KIV, search.attributes));
    const route = `search/${KIV.SearchApp.entity}/query/${encodeQuery(query)}`;
    KIV.navigate(route, { replace: true, trigger: false }, true);
  }

  updateQuerystringRouteAndSearchAgain(): void {
    this.updateQuerystringRoute();
    this.KIV.widgetUpdater.retryAndUpdateWidgets();
  }

  /** All search fields that a selection sets. */
  get selectionFields(): readonly SearchField[] {
    return this.targetFilters;
  }

  get hasSelection(): boolean {
    const [field] = this.targetFilters;
    return field !== undefined && !realEmpty(this.search.get(field));
  }

  /** True if the user has selected the value, or if that is not known yet. */
  isChosenByUser(): boolean {
    return this.hasSelection;
  }

  /** True if the app has selected the value, or has removed the user's selection. */
  isPrefilled(): boolean {
    return this.userSelection.isReplaced;
  }

  /** Returns the later widgets that this selection makes unnecessary. */
  getHiddenWidgets(): readonly WidgetName[] {
    return [];
  }

  /** Returns a message if the user's own selection was lost because its widget is hidden. */
  getLostSelectionMessage(): string {
    return "";
  }

  /** True if the list has loaded and contains no items. */
  isListEmpty(): boolean {
    return false;
  }

  notifyEmptyList(_isOutdated: boolean): void {}

  /** True if the search cannot start because of this widget. */
  isBlockingSearch(): boolean {
    return this.isListEmpty() || (this.is_compulsory && !this.hasSelection);
  }

  /**
   * True if the patient cannot change the value, because the URL sets it or because it applies to the whole booking.
   */
  isPreFilteredWidget(): boolean {
    const { searchObjects, querystring } = this.KIV;
    if (searchObjects?.length) {
      const appointmentFields: readonly string[] = constants.MULTIPLE_RESERVATIONS_TARGET_FILTERS;
      return !this.targetFilters.some((field) => appointmentFields.includes(field));
    }
    return this.targetFilters.some((field) => !realEmpty(querystring?.[field]));
  }

  get isLoading(): boolean {
    return this.listAbortController !== undefined;
  }

  /** Loads the list. Cancels an earlier request, whose response would be outdated. */
  async loadList(filterKey: string): Promise<void> {
    this.cancelRequests();
    const listAbortController = new AbortController();
    this.listAbortController = listAbortController;
    this.loadedFilterKey = filterKey;
    try {
      await this.fillWidget(listAbortController.signal);
      listAbortController.signal.throwIfAborted();
      this.status = constants.WIDGET_STATUS_FILL;
      this.updateQuerystringRoute();
    } catch (error) {
      if (listAbortController.signal.aborted) return;
      this.KIV.log(error);
      this.hasFailed = true;
      this.region.show(
        new ListErrorView(() => {
          this.KIV.execute("KIV:clearAlert");
          this.KIV.widgetUpdater.retryAndUpdateWidgets();
        }),
      );
    }
    this.listAbortController = undefined;
    this.KIV.widgetUpdater.updateWidgets();
  }

  /** Cancels all requests, so that their responses change nothing. */
  cancelRequests(): void {
    this.listAbortController?.abort();
    this.listAbortController = undefined;
    this.loadedFilterKey = undefined;
    this.selectionAbortController?.abort();
  }

  /**
   * Returns a signal for the current selection. It is aborted by the next selection, or when the list is removed or
   * loaded again.
   */
  startSelection(): AbortSignal {
    this.selectionAbortController?.abort();
    this.selectionAbortController = new AbortController();
    return this.selectionAbortController.signal;
  }

  /* Switching between two widgets in the same region */

  switchOffWidget(): void {
    this.cancelRequests();
    this.is_off = true;
  }

  switchOnWidget(): void {
    this.is_off = false;
  }

  /** Hides this widget and shows the other widget of the same region. */
  switchWidget(targetName: string, byUser = false): void {
    const target = this.KIV.widgets[targetName];
    if (!target) return;
    if (byUser) this.userSelection.save({});
    else this.userSelection.replace();
    this.emptyWidget();
    this.switchOffWidget();
    target.switchOnWidget();
    this.updateQuerystringRouteAndSearchAgain();
  }
}
