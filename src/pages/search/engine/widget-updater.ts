import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import type { View } from "../../../framework/index.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import {
  getIgnoredFilters,
  isWidgetActive,
  isWidgetHidden,
  type WidgetName,
  type WidgetRules,
  type WidgetStates,
} from "../widget-rules.ts";
import type { Base } from "./base.ts";
import type { SearchField } from "./widget-types.ts";

/** Shows the loading state only after this time. Most lists arrive sooner, and the page would flicker. */
const LOADING_DELAY_MS = 300;

/** The widgets whose visibility other pages check with `isSearchEntitiesVisible`. */
const WIDGET_NAMES_BY_ENTITY = { areas: "Area", resources: "Resource" } as const;

/**
 * Updates the widgets of the search page after each selection. Clears widgets that are no longer needed, and reloads
 * lists whose filters have changed.
 */
export class WidgetUpdater {
  private loadingTimer: ReturnType<typeof setTimeout> | undefined;
  private isLoadingShown = false;
  private warning: View | undefined;
  /** Selections that the platform still has to allow. Each promise resolves with whether the item was selected. */
  private readonly pendingSelections = new Map<Base, Promise<boolean>>();

  constructor(private readonly KIV: Kiv) {}

  /** Updates the widgets after a selection. Also loads lists again that have failed. */
  retryAndUpdateWidgets(): void {
    for (const widget of this.widgets) {
      if (widget.hasFailed) widget.cancelRequests();
      widget.hasFailed = false;
    }
    this.updateWidgets();
  }

  updateWidgets(): void {
    const { widgets } = this;
    for (const widget of widgets) {
      if (this.hasToEmpty(widget)) widget.clearUnneededWidget();
    }
    const loadingWidgets = new Set<WidgetName>();
    let isAnyListLoading = false;
    for (const widget of widgets.filter(this.hasToFill)) {
      const { requiredBefore, earlierFilters, mutualFilters } = widget.rules;
      widget.laterFilterNames = this.getLaterFilterNames(widget);
      const filterKey = this.getFilterKey(widget);
      // Waits for the widget's own pending selection, because a reload would cancel it. After a change of an earlier
      // criterion, such as the service, the pending selection no longer counts.
      const hasPendingSelection =
        this.pendingSelections.has(widget) && widget.selectionEarlierValues === this.getEarlierValues(widget);
      if (!hasPendingSelection && widget.loadedFilterKey !== filterKey) widget.cancelRequests();
      // Waits for the earlier lists, because one of them may clear its selection. The calendar has no list, but would
      // move on the page while other lists appear.
      const mustWait =
        hasPendingSelection ||
        [...requiredBefore, ...earlierFilters, ...mutualFilters].some((name) => loadingWidgets.has(name)) ||
        (widget.name === "Date" && isAnyListLoading);
      isAnyListLoading ||= !widget.hasFailed;
      loadingWidgets.add(widget.name);
      if (!mustWait && !widget.isLoading && !widget.hasFailed) void widget.loadList(filterKey);
    }
    this.show();
  }

  /** Waits for a pending selection. Then loads the widget's list if the list was waiting for the selection, too. */
  async waitForSelection(widget: Base, selectionCheck: Promise<boolean>): Promise<void> {
    // Does nothing if the address field has lost its focus because the page closes.
    if (this.KIV.searchAppLayout?.isDestroyed) return;
    this.pendingSelections.set(widget, selectionCheck);
    widget.selectionEarlierValues = this.getEarlierValues(widget);
    this.updateLoadingState();
    await selectionCheck;
    if (this.pendingSelections.get(widget) !== selectionCheck) return;
    this.pendingSelections.delete(widget);
    if (this.hasToFill(widget)) this.updateWidgets();
    else this.updateLoadingState();
  }

  /** Resolves with whether all pending selections were allowed. Undefined if there are none. */
  get pendingSelection(): Promise<boolean> | undefined {
    if (this.pendingSelections.size === 0) return undefined;
    return Promise.all(this.pendingSelections.values()).then((taken) => taken.every(Boolean));
  }

  isWidgetLoading = (widget: Base): boolean => this.pendingSelections.has(widget) || this.hasToFill(widget);

  /** Shows why an item could not be selected, until the next selection. */
  showWarning(alert: AlertOptions): void {
    this.KIV.execute("KIV:alert", alert);
    this.warning = this.KIV.alertRegion.currentView;
  }

  closeWarning(): void {
    if (this.warning && this.warning === this.KIV.alertRegion.currentView) this.KIV.execute("KIV:clearAlert");
    this.warning = undefined;
  }

  stop(): void {
    this.closeWarning();
    for (const widget of this.widgets) widget.cancelRequests();
    this.pendingSelections.clear();
    this.updateLoadingState();
  }

  /** True if the search cannot start, for example because a compulsory value is missing or a list is empty. */
  isSearchBlocked = (): boolean =>
    this.widgets.some((widget) => !this.isShared(widget) && !this.isUnneeded(widget) && widget.isBlockingSearch());

  /** True if the user has started to select another appointment that is not in the list yet. */
  isSelectingNextAppointment = (): boolean =>
    this.widgets.some((widget) => !this.isShared(widget) && widget.isChosenByUser());

  /**
   * True if the user can add another appointment. All appointments need the same location, and the service must not be
   * set by a link or prescription.
   */
  canAddAppointment(): boolean {
    const { searchObject } = this.KIV;
    const hasLocation =
      !realEmpty(searchObject?.get("areaid")) || !isWidgetHidden(this.allRules, "Area", this.widgetStates);
    return hasLocation && empty(searchObject?.preFilters.activityid);
  }

  hasToFill = (widget: Base): boolean =>
    this.isActive(widget) &&
    (widget.isLoading || widget.hasFailed || widget.loadedFilterKey !== this.getFilterKey(widget));

  /** Returns the fields that must not filter the widget's list. */
  getIgnoredFields(widget: Base): SearchField[] {
    const { allRules, widgetStates, KIV } = this;
    return getIgnoredFilters(allRules, widget.rules, widgetStates).flatMap((name) => [
      ...(KIV.widgets[name]?.selectionFields ?? []),
    ]);
  }

  /** The widgets on the page. If two widgets share a region, only the visible one is included. */
  private get widgets(): Base[] {
    return Object.values(this.KIV.widgets).filter((widget) => !widget.is_off);
  }

  private get allRules(): WidgetRules[] {
    return Object.values(this.KIV.widgets).map(({ rules }) => rules);
  }

  private get widgetStates(): WidgetStates {
    const getWidgetState = (widget: Base) => ({
      hasValue: widget.hasSelection,
      isPrefilled: widget.isPrefilled(),
      isForced: widget.isPreFilteredWidget(),
      hiddenWidgets: widget.getHiddenWidgets(),
    });
    return Object.fromEntries(this.widgets.map((widget) => [widget.name, getWidgetState(widget)]));
  }

  private isUnneeded = (widget: Base): boolean => isWidgetHidden(this.allRules, widget.name, this.widgetStates);

  /** True if the value of the first appointment applies to all appointments of the booking. */
  private isShared = (widget: Base): boolean => Boolean(this.KIV.searchObjects?.length) && widget.isPreFilteredWidget();

  /**
   * True if the widget is shown and loads its list. Hidden widgets load no list, otherwise their only item would be
   * selected without the user's knowledge.
   */
  private isActive = (widget: Base): boolean =>
    this.KIV.searchAppLayout?.isSelecting !== false &&
    !this.isShared(widget) &&
    (this.isDoctorFromUrl(widget) || isWidgetActive(this.allRules, widget.rules, this.widgetStates));

  /**
   * True if the URL sets the doctor. The doctor's widget is then shown at once, even if earlier compulsory widgets have
   * no value yet.
   */
  private isDoctorFromUrl = (widget: Base): boolean => widget.name === "Resource" && widget.isPreFilteredWidget();

  /**
   * True if an inactive widget must be cleared: it is still shown or loading, or an earlier selection makes its value
   * unnecessary. Other values, for example from the URL, stay until the widget becomes active. False if the user cannot
   * change the value.
   */
  private hasToEmpty(widget: Base): boolean {
    if (widget.isPreFilteredWidget() || this.isActive(widget)) return false;
    return Boolean(widget.region.currentView) || widget.isLoading || (widget.hasSelection && this.isUnneeded(widget));
  }

  private getLaterFilterNames({ name, rules }: Base): WidgetName[] {
    const { allRules, widgetStates } = this;
    const ignoredNames = getIgnoredFilters(allRules, rules, widgetStates);
    const laterWidgets = allRules.filter(
      (otherWidget) => otherWidget.earlierFilters.includes(name) && !ignoredNames.includes(otherWidget.name),
    );
    return laterWidgets
      .map((widgetRules) => widgetRules.name)
      .filter((widgetName) => widgetStates[widgetName]?.hasValue);
  }

  /** Returns the current values of all widgets that filter this list. */
  private getFilterKey({ rules: { earlierFilters, mutualFilters }, laterFilterNames }: Base): string {
    const { widgetStates } = this;
    const mutualNames = mutualFilters.map((name) => (widgetStates[name]?.isPrefilled ? undefined : name));
    return this.getValues([...earlierFilters, ...laterFilterNames, ...mutualNames]);
  }

  /**
   * Returns the values of the earlier widgets. Leaves out the address, because the maps service often finds it only
   * after the user has selected a doctor.
   */
  private getEarlierValues = ({ rules }: Base): string =>
    this.getValues(rules.earlierFilters.filter((name) => name !== "AreaLocalization"));

  private getValues(names: readonly (WidgetName | undefined)[]): string {
    const { widgets, searchObject } = this.KIV;
    const fields = names.map((name) => name && widgets[name]?.targetFilters[0]);
    const values = fields.map((field) => field && searchObject?.get(field));
    return values.map((value) => (realEmpty(value) ? "" : String(value))).join("|");
  }

  private show(): void {
    const { KIV, widgets } = this;
    for (const [type, name] of Object.entries(WIDGET_NAMES_BY_ENTITY)) {
      if (isWidgetHidden(this.allRules, name, this.widgetStates)) KIV.forceSearchEntitiesVisibility(type, 0);
      else KIV.restoreSearchEntitiesVisibility(type);
    }
    const emptyWidget = widgets.find((widget) => widget.isListEmpty() && !this.hasToFill(widget));
    if (!emptyWidget) KIV.execute("KIV:search:clearAlert");
    else if (!this.isAnyWidgetLoading) {
      const selectedWidgets = widgets.filter(({ hasSelection }) => hasSelection);
      // The link is outdated if the search has selections, but none above this widget that could have emptied its list.
      const isOutdated =
        selectedWidgets.length > 0 &&
        selectedWidgets.every((widget) => widgets.indexOf(widget) >= widgets.indexOf(emptyWidget));
      emptyWidget.notifyEmptyList(isOutdated);
    }
    KIV.searchAppLayout?.showUnavailableMessage(
      widgets
        .filter(this.isUnneeded)
        .map((widget) => widget.getLostSelectionMessage())
        .join(""),
    );
    this.updateLoadingState();
    KIV.trigger("search:button:visibility", this.isSearchBlocked());
  }

  private get isAnyWidgetLoading(): boolean {
    return this.widgets.some(({ isLoading }) => isLoading);
  }

  private updateLoadingState(): void {
    const isWaiting = this.isAnyWidgetLoading || this.pendingSelections.size > 0;
    const setLoadingShown = (isShown: boolean) => {
      this.isLoadingShown = isShown;
      this.KIV.searchAppLayout?.showLoading(isShown);
    };
    if (isWaiting && !this.isLoadingShown) {
      this.loadingTimer ??= setTimeout(setLoadingShown, LOADING_DELAY_MS, true);
      return;
    }
    clearTimeout(this.loadingTimer);
    this.loadingTimer = undefined;
    // Updates the loading state while it is shown, because an automatic selection may load further lists.
    if (this.isLoadingShown) setLoadingShown(isWaiting);
  }
}
