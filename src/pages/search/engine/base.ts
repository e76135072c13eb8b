import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Region } from "../../../screen/index.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { encodeFormData, encodeQuery } from "../../../utilities/query.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { withoutOpenPayer } from "../../../visit/payer.ts";
import { noteAnswer } from "../../../visit/visit.ts";
import { Interrupted } from "../layout/interrupted.ts";
import type {} from "../page-state.ts";
import type { Question, QuestionName } from "../questions.ts";
import { OwnAnswer } from "./own-answer.ts";
import type { Item, SearchField, Status, WidgetOptions } from "./types.ts";

export type { Item, SearchField, Status, WidgetOptions } from "./types.ts";

/** One question of the search page, as it is shown and answered. When its list comes is the business of the run. */
export abstract class Base {
  /** The fields of the search that the widget writes; the first one tells whether it has an answer. */
  abstract readonly targetFilters: readonly SearchField[];

  readonly question: Question;
  readonly name: QuestionName;
  readonly region: Region;
  readonly is_compulsory: boolean;
  readonly switch_enabled: boolean;
  protected readonly own: OwnAnswer;
  status: Status = constants.WIDGET_STATUS_INIT;
  is_off: boolean;
  /** The answers that its list has come for, or is on its way for. */
  filledFor: string | undefined;
  /** Later questions whose answers, those of a link, narrow its list. */
  narrowedBy: readonly QuestionName[] = [];
  hasFailed = false;

  private fill: AbortController | undefined;
  private choice: AbortController | undefined;

  constructor(
    protected readonly KIV: Kiv,
    readonly options: WidgetOptions,
  ) {
    this.question = options.question;
    this.name = options.question.name;
    this.is_compulsory = options.question.isCompulsory;
    this.region = options.region;
    this.is_off = options.is_off ?? false;
    this.switch_enabled = options.switch_enabled ?? false;
    this.own = new OwnAnswer(KIV, this);
  }

  /** Called once by the page that creates the widget. */
  initialize(): this {
    this.initWidget();
    return this;
  }

  protected abstract initWidget(): void;

  /**
   * Brings the widget up to date with the search and shows it. After each wait it calls `signal.throwIfAborted()`
   * before it touches anything.
   */
  protected abstract fillWidget(signal: AbortSignal): void | Promise<void>;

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

  /** Shows what is chosen once more, after a choice that could not be taken. */
  redraw(): void {}

  resetWidget(): void {}

  /** The other answers have left nothing to ask. */
  giveUp(): void {
    if (this.isAnswered) this.own.replace();
    this.emptyWidget();
    this.updateQuerystringRoute();
  }

  emptyWidget(): void {
    this.abandon();
    this.resetWidget();
    this.clearFields(this.ownFields);
    this.status = constants.WIDGET_STATUS_EMPTY;
  }

  destroy(): void {
    this.abandon();
    this.resetWidget();
  }

  /** The service is no longer the one of a prescription. */
  leavePrescription(): void {}

  /* The search that the page collects */

  protected get search() {
    const { searchObject } = this.KIV;
    if (!searchObject) throw new Error("No search is open");
    return searchObject;
  }

  /** Ids arrive as numbers or texts; the same id in another form is no change, and must not start the widgets over. */
  protected writeFields(fields: Partial<Record<SearchField, unknown>>): void {
    const changed = Object.entries(fields).filter(
      ([field, value]) => String(this.search.get(field) ?? "") !== String(value ?? ""),
    );
    this.search.set(Object.fromEntries(changed.map(([field, value]) => [field, value ?? ""])));
  }

  protected clearFields(fields: readonly SearchField[]): void {
    this.writeFields(Object.fromEntries(fields.map((field) => [field, ""])));
  }

  /** The person's own answer, or else what the search begins with. */
  protected wanted(): Partial<Record<SearchField, unknown>> {
    const { own, targetFilters } = this;
    return own.isReplaced ? pickKeys(own.fields, targetFilters) : this.retrieveFiltersSelected(targetFilters);
  }

  /** What should be chosen, from the preselection, which gives it only once, or else from the search. */
  protected retrieveFiltersSelected(fields: readonly SearchField[]): Partial<Record<SearchField, unknown>> {
    const { preselectionObject } = this.KIV;
    const wanted = fields.map((field) => {
      const preselected = preselectionObject?.get(field);
      preselectionObject?.unset(field);
      return [field, realEmpty(preselected) ? this.search.get(field) : preselected];
    });
    return Object.fromEntries(wanted.filter(([, value]) => !realEmpty(value)));
  }

  /** Keeps the whole search in the address, for a reload, the way back and a shared link. */
  updateQuerystringRoute(): void {
    const { KIV, search } = this;
    // After a reload, an address with another service than the visit's would begin a new visit.
    noteAnswer(KIV, { type: "give", question: "service", fields: search.attributes });
    const query = encodeFormData(withoutOpenPayer(KIV, search.attributes));
    const route = `search/${KIV.SearchApp.entity}/query/${encodeQuery(query)}`;
    KIV.navigate(route, { replace: true, trigger: false }, true);
  }

  updateQuerystringRouteAndSearchAgain(): void {
    this.updateQuerystringRoute();
    this.KIV.searchRun.run();
  }

  /* Its answer */

  /** Everything that an answer writes. */
  get ownFields(): readonly SearchField[] {
    return this.targetFilters;
  }

  get isAnswered(): boolean {
    const [field] = this.targetFilters;
    return field !== undefined && !realEmpty(this.search.get(field));
  }

  /** Whether the person has chosen it, or nobody knows yet. */
  isChosen(): boolean {
    return this.isAnswered;
  }

  /** The page gave the answer, since the list left no choice. */
  isFilledIn(): boolean {
    return this.own.isReplaced;
  }

  /** The later questions that the answer leaves without meaning. */
  settles(): readonly QuestionName[] {
    return [];
  }

  /** Speaks of an own answer that has lost its question. */
  lostAnswer(): string {
    return "";
  }

  /** The list has come, and there is nothing in it. */
  findsNothing(): boolean {
    return false;
  }

  tellNothing(_isOutdated: boolean): void {}

  /** The search cannot start like this. */
  isBlocking(): boolean {
    return this.findsNothing() || (this.is_compulsory && !this.isAnswered);
  }

  /** Whether the patient cannot change the criterion: it comes with the page's address or holds for the whole booking. */
  isPreFilteredWidget(): boolean {
    const { searchObjects, querystring } = this.KIV;
    if (searchObjects?.length) {
      const own: readonly string[] = constants.MULTIPLE_RESERVATIONS_TARGET_FILTERS;
      return !this.targetFilters.some((field) => own.includes(field));
    }
    return this.targetFilters.some((field) => !realEmpty(querystring?.[field]));
  }

  /* Its list */

  get isFilling(): boolean {
    return this.fill !== undefined;
  }

  /** Asks for the list; a list that was on its way for other answers finds nothing to change any more. */
  async fillFor(answers: string): Promise<void> {
    this.abandon();
    const fill = new AbortController();
    this.fill = fill;
    this.filledFor = answers;
    try {
      await this.fillWidget(fill.signal);
      fill.signal.throwIfAborted();
      this.status = constants.WIDGET_STATUS_FILL;
      this.updateQuerystringRoute();
    } catch (failure) {
      if (fill.signal.aborted) return;
      this.KIV.log(failure);
      this.hasFailed = true;
      this.region.show(
        new Interrupted(() => {
          this.KIV.execute("KIV:clearAlert");
          this.KIV.searchRun.run();
        }),
      );
    }
    this.fill = undefined;
    this.KIV.searchRun.goOn();
  }

  /** Nothing that is still on its way may reach the page any more. */
  abandon(): void {
    this.fill?.abort();
    this.fill = undefined;
    this.filledFor = undefined;
    this.choice?.abort();
  }

  /** A signal for what the patient chooses now; it ends with the next choice, or when the widget's list goes. */
  startChoice(): AbortSignal {
    this.choice?.abort();
    this.choice = new AbortController();
    return this.choice.signal;
  }

  /* The switch between two widgets that share a region */

  switchOffWidget(): void {
    this.abandon();
    this.is_off = true;
  }

  switchOnWidget(): void {
    this.is_off = false;
  }

  /** Hands the region over to the widget that shares it. */
  switchWidget(targetName: string, byUser = false): void {
    const target = this.KIV.widgets[targetName];
    if (!target) return;
    if (byUser) this.own.give({});
    else this.own.replace();
    this.emptyWidget();
    this.switchOffWidget();
    target.switchOnWidget();
    this.updateQuerystringRouteAndSearchAgain();
  }
}
