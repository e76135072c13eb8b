import Backbone from "backbone";
import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Region } from "../../../screen/index.ts";
import { Interrupted } from "../layout/interrupted.ts";
import { SearchAccess } from "./search-access.ts";
import type { FillResult, Item, SearchField, Status, StepOptions, WidgetOptions } from "./types.ts";

export type { FillResult, Item, SearchField, Status, StepOptions, WidgetOptions } from "./types.ts";

interface Step {
  run: boolean;
  options: StepOptions;
}

const idle = (): Step => ({ run: false, options: {} });
const isEmptyValue = (value: unknown) => value === "" || value === undefined || (Array.isArray(value) && !value.length);

/**
 * One criterion of the search page. A run passes along the chain of widgets, first to empty and then to fill those whose
 * work is marked; a change of the search marks the widgets that depend on it.
 *
 * Until its list is there, a fill counts as still to be done. Whatever outdates it aborts its signal, so that a late
 * answer finds nothing to change, and the next run fills again.
 */
export abstract class Base extends SearchAccess {
  /** The fields of the search that the widget writes. */
  abstract readonly targetFilters: readonly SearchField[];

  readonly name: string;
  readonly entitiesType: string;
  readonly region: Region;
  readonly is_compulsory: boolean;
  readonly switch_enabled: boolean;
  status: Status = constants.WIDGET_STATUS_INIT;
  is_off: boolean;

  private readonly bus = Object.assign({}, Backbone.Events);
  private todo = { empty: idle(), fill: idle() };
  private fill: AbortController | undefined;
  private choice: AbortController | undefined;
  private readonly next: Base[] = [];
  private readonly followed = new Set<SearchField>();

  constructor(
    KIV: Kiv,
    readonly options: WidgetOptions,
  ) {
    super(KIV);
    this.name = options.name;
    this.entitiesType = options.type;
    this.region = options.region;
    this.is_compulsory = options.is_compulsory ?? false;
    this.is_off = options.is_off ?? false;
    this.switch_enabled = options.switch_enabled ?? false;
  }

  /** Called once by the page that creates the widget. */
  initialize(): this {
    this.KIV.restoreSearchEntitiesVisibility(this.entitiesType);
    this.initSearchButtonVisibility();
    this.initWidget();
    return this;
  }

  protected abstract initWidget(): void;

  /**
   * Brings the widget up to date with the search and shows it. After each wait it calls `signal.throwIfAborted()`
   * before it touches anything.
   */
  protected abstract fillWidget(options: StepOptions, signal: AbortSignal): FillResult | Promise<FillResult>;

  /**
   * Takes a choice from the widget's list, once `beforeUserSelect` has allowed it; answers whether it changed anything.
   * A widget without a list has nothing to take.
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

  /** The list has come, and there is nothing in it. */
  findsNothing(): boolean {
    return false;
  }

  /** Shows what is chosen once more, after a choice that could not be taken. */
  redraw(): void {}

  /** `true` when the whole page goes. */
  resetWidget(_reason?: true | StepOptions): void {
    this.initSearchButtonVisibility();
  }

  emptyWidget(options: StepOptions = {}): void {
    this.resetWidget(options);
    this.clearFields(this.targetFilters);
    if (options.switchOff) this.switchOffWidget();
  }

  destroy(): void {
    this.abandon();
    this.resetWidget(true);
    this.bus.stopListening();
    this.bus.off();
  }

  /** Nothing that is still on its way may reach the page any more. */
  abandon(): void {
    this.fill?.abort();
    this.choice?.abort();
  }

  /** A signal for what the patient chooses now; it ends with the next choice, or when the widget's list goes. */
  startChoice(): AbortSignal {
    this.choice?.abort();
    this.choice = new AbortController();
    return this.choice.signal;
  }

  /* What marks work */

  toFillOrEmptyOnChange(field: SearchField, fillOptions: StepOptions = {}, emptyOptions: StepOptions = {}): void {
    this.onChange(field, (value) => {
      if (isEmptyValue(value)) this.mark("empty", emptyOptions);
      else this.markRefill(fillOptions);
    });
  }

  toRefillOnChange(field: SearchField, options: StepOptions = {}): void {
    this.onChange(field, () => {
      const isFilling = this.fill !== undefined && !this.fill.signal.aborted;
      if (this.status === constants.WIDGET_STATUS_FILL || isFilling) this.markRefill(options);
      else if (this.status === constants.WIDGET_STATUS_EMPTY && options.fillIsEmpty) this.mark("fill", options);
    });
  }

  forceToFillOnStart(options: StepOptions = {}): void {
    this.mark("fill", options);
  }

  toRunAfter(widget: Base): void {
    widget.next.push(this);
    this.bus.listenTo(widget.bus, "run:empty:after", () => this.emptyStep());
    this.bus.listenTo(widget.bus, "run:fill:after", () => this.fillStep());
  }

  /** The criteria came all at once, from an address: none of them is older than the one that it depends on. */
  keepChosen(): void {
    if (this.todo.empty.options.emptyBeforeFill) this.todo.empty = idle();
  }

  /**
   * What was chosen after this criterion, and because of it. An address brings it all at once: were the list narrowed by
   * it, a reload would leave the patient no other doctor than the chosen one.
   */
  protected chosenLater(): SearchField[] {
    if (this.targetFilters.every((field) => isEmptyValue(this.search.get(field)))) return [];
    const after = (widget: Base): Base[] => widget.next.flatMap((later) => [later, ...after(later)]);
    return after(this)
      .filter(({ entitiesType }) => entitiesType !== "dates" && entitiesType !== "times")
      .filter((later) => !later.isPreFilteredWidget() && !later.targetFilters.some((field) => this.followed.has(field)))
      .flatMap(({ targetFilters }) => targetFilters);
  }

  resetTodo(): void {
    this.todo = { empty: idle(), fill: idle() };
  }

  private onChange(field: SearchField, handler: (value: unknown) => void): void {
    this.followed.add(field);
    this.bus.listenTo(this.search, `change:${field}`, (_: unknown, value: unknown) => handler(value));
  }

  private markRefill(options: StepOptions): void {
    if (options.emptyBeforeFill) this.mark("empty", options);
    this.mark("fill", options);
  }

  private mark(step: "empty" | "fill", options: StepOptions): void {
    this.abandon();
    this.todo[step] = { run: true, options: { ...this.todo[step].options, ...options } };
    this.log(step === "fill" ? "to Fill at next Run" : "to Empty at next Run");
  }

  /* The run */

  /** Called on `KIV.firstWidget`. */
  run(): void {
    const { KIV } = this;
    this.log("RUN...");
    // An empty list that stays is still the reason why the patient cannot go on.
    const stays = (widget: Base) => widget.findsNothing() && !widget.hasToEmpty() && !widget.hasToFill();
    if (!Object.values(KIV.widgets).some(stays)) KIV.execute("KIV:search:clearAlert");
    if (this.someWidgetHasToFill()) KIV.searchProgress.startLoading();
    try {
      this.emptyStep();
      this.fillStep();
    } catch (failure) {
      KIV.log(failure);
      KIV.searchProgress.stopLoading();
    }
    this.showSearchButton();
  }

  hasToEmpty(): boolean {
    if (this.is_off) return false;
    const { run, options } = this.todo.empty;
    if (run && options.switchOff) return true;
    const isFilled = this.status === constants.WIDGET_STATUS_FILL || this.region.currentView instanceof Interrupted;
    const isWithdrawn = isFilled && !this.isVisible();
    return (run || isWithdrawn) && !this.isPreFilteredWidget();
  }

  hasToFill(): boolean {
    return !this.is_off && this.todo.fill.run && (this.isVisible() || this.isPreFilteredWidget());
  }

  /** Whether the patient cannot change the criterion: it comes with the page's address or holds for the whole booking. */
  isPreFilteredWidget(): boolean {
    const { searchObjects, querystring } = this.KIV;
    if (searchObjects?.length) {
      const own: readonly string[] = constants.MULTIPLE_RESERVATIONS_TARGET_FILTERS;
      return !this.targetFilters.some((field) => own.includes(field));
    }
    return this.targetFilters.some((field) => !isEmptyValue(querystring?.[field]));
  }

  private emptyStep(): void {
    if (this.is_off) {
      this.log("OFF");
      return;
    }
    if (this.hasToEmpty()) {
      const { options } = this.todo.empty;
      this.abandon();
      this.emptyWidget(options);
      this.status = constants.WIDGET_STATUS_EMPTY;
      if (options.emptyBeforeFill) this.todo.empty = idle();
      else this.resetTodo();
      this.showSearchButton();
      this.log("Emptied");
      this.updateQuerystringRoute();
    } else {
      this.log("Not to be Emptied");
    }
    if (!this.is_off) this.bus.trigger("run:empty:after");
  }

  private fillStep(): void {
    if (this.is_off) {
      this.log("OFF");
      return;
    }
    if (this.hasToFill()) {
      void this.fillAndGoOn();
      return;
    }
    this.log("Not to be Filled");
    this.resetTodo();
    this.releaseLoading();
    this.bus.trigger("run:fill:after");
  }

  private async fillAndGoOn(): Promise<void> {
    this.fill?.abort();
    const fill = new AbortController();
    this.fill = fill;
    try {
      const result = await this.fillWidget(this.todo.fill.options, fill.signal);
      fill.signal.throwIfAborted();
      this.fill = undefined;
      this.onFilled(result);
    } catch (failure) {
      if (fill.signal.aborted) return;
      // The widget stays marked: the patient's next choice tries again too.
      this.fill = undefined;
      this.KIV.log(failure);
      this.region.show(
        new Interrupted(() => {
          this.KIV.execute("KIV:clearAlert");
          void this.fillAndGoOn();
        }),
      );
      this.KIV.searchProgress.stopLoading();
    }
  }

  private onFilled({ stop, search_again }: FillResult): void {
    this.status = constants.WIDGET_STATUS_FILL;
    this.resetTodo();
    this.showSearchButton();
    if (stop) {
      this.log("Filled but Stop Running");
      this.updateQuerystringRoute();
      this.KIV.searchProgress.stopLoading();
    } else if (search_again) {
      this.log("Filled but Stop Running and Search again");
      this.updateQuerystringRouteAndSearchAgain();
      this.releaseLoading();
    } else {
      this.log("Filled");
      this.updateQuerystringRoute();
      this.releaseLoading();
      if (!this.is_off) this.bus.trigger("run:fill:after");
    }
  }

  private releaseLoading(): void {
    if (!this.someWidgetHasToFill()) this.KIV.searchProgress.stopLoading();
  }

  private someWidgetHasToFill = (): boolean => Object.values(this.KIV.widgets).some((widget) => widget.hasToFill());

  private isVisible = (): boolean => this.KIV.isSearchEntitiesVisible(this.entitiesType);

  /* Search button and switch */

  initSearchButtonVisibility(): void {
    this.blockSearchButton(this.is_compulsory);
  }

  blockSearchButton(isBlocked: boolean): void {
    this.KIV.searchProgress.block(this.entitiesType, isBlocked);
  }

  private showSearchButton(): void {
    this.KIV.trigger("search:button:visibility", this.KIV.searchProgress.isBlocked());
  }

  switchOffWidget(): void {
    this.abandon();
    this.is_off = true;
  }

  switchOnWidget(): void {
    this.is_off = false;
  }

  isWidgetOff(): boolean {
    return this.is_off;
  }

  /** Hands the region over to the widget that shares it. */
  switchWidget(targetName: string): void {
    const { KIV } = this;
    const target = KIV.widgets[targetName];
    if (!target) return;
    target.switchOnWidget();
    // What was marked while it was off would empty it again.
    target.resetTodo();
    target.mark("fill", {});
    if (KIV.firstWidget === this) KIV.firstWidget = target;
    this.mark("empty", { switchOff: true });
    this.updateQuerystringRouteAndSearchAgain();
  }

  private log(message: string): void {
    this.KIV.log(`${this.name}: ${message}`);
  }
}
