import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { BaseCollection } from "../../../core/requests/base-records.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { identity, type VisitFields } from "../../../visit/answers.ts";
import { leaveLatestRequest } from "../../../visit/deferred/latest-request.ts";
import { Base, type Item } from "./base.ts";
import type { ListViewOptions, ViewBase } from "./view-base.ts";

export type List = BaseCollection<Item>;

interface ListAnswer extends ResponseEnvelope {
  members_name?: string;
}

/** Clinics whose lists name members that their slot search would refuse. */
const withoutMembersName: readonly string[] = [];

const same = (a: unknown, b: unknown) => String(a) === String(b);

/** Takes a list out of use without a change to its looks. The oldest browsers know no `inert`. */
function retire(shown: HTMLElement): void {
  shown.classList.add("qv-criterion--retired");
  shown.setAttribute("aria-hidden", "true");
  if (document.activeElement instanceof HTMLElement && shown.contains(document.activeElement)) {
    document.activeElement.blur();
  }
  for (const control of shown.querySelectorAll<HTMLElement>("a, button, input, [tabindex]")) control.tabIndex = -1;
}

/** A criterion chosen from a list of the clinic's catalogue. */
export abstract class EntityBase<Entries extends List = List> extends Base {
  collection!: Entries;
  view!: ViewBase;
  /** A list of one is no question to the patient. */
  oneItemAutomaticSelectionEnabled = true;
  private hadFocus = false;

  protected abstract newCollection(): Entries;
  protected abstract newView(): ViewBase;

  protected override initWidget(): void {
    this.collection = this.newCollection();
    this.view = this.newView();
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

  override findsNothing(): boolean {
    return this.status === "FILL" && !this.isFilling && this.view.isEmpty();
  }

  override tellNothing(isOutdated: boolean): void {
    this.view.tellNothing(isOutdated);
  }

  /** An answer of which the page does not know yet whether it fits is none. */
  override isBlocking(): boolean {
    return this.findsNothing() || (this.is_compulsory && !this.collection.selected);
  }

  override redraw(): void {
    this.region.show(this.view);
  }

  protected async fillWidget(signal: AbortSignal): Promise<void> {
    this.startAfresh();
    const querystring = {
      ...this.search.getFiltersToSearch(this.KIV.searchRun.fieldsLeftOut(this)),
      ...this.getCustomParamsToSearch(),
    };
    await this.fetchList(this.collection, querystring, signal);
    this.chooseAfterFill();
    signal.throwIfAborted();
    this.showFilled();
  }

  /**
   * Every fill gets a list and a view of its own, so that a late answer fills a list that nobody looks at. The old view
   * stays in sight until the new one is there, with what was chosen; it only cannot be used.
   */
  protected startAfresh(): void {
    const shown = this.region.currentView?.el;
    this.hadFocus ||= shown?.contains(document.activeElement) ?? false;
    if (shown) retire(shown);
    this.initWidget();
  }

  protected nameOf(fields: VisitFields): unknown {
    return fields[this.targetFilters[1] as keyof VisitFields];
  }

  /** What the patient reads when the list no longer has their own answer. */
  protected missedAnswer(): string {
    const { own, collection } = this;
    const wanted = own.isReplaced ? this.wanted() : {};
    if (identity(wanted) === "" || this.findWanted(collection, wanted)) return "";
    const name = this.nameOf(wanted);
    if (!realEmpty(name)) return t("Kiv Criterion Missed", [String(name)]);
    // A link may ask by number alone for a doctor who has left the clinic.
    return this.name === "Resource" ? t("Kiv Doctor Missed") : "";
  }

  protected showFilled(): void {
    this.view.missed = this.missedAnswer();
    this.redraw();
    if (this.hadFocus) this.view.focus();
    this.hadFocus = false;
  }

  protected async fetchList(list: List, querystring: Record<string, unknown>, signal: AbortSignal): Promise<void> {
    const answer: ListAnswer = await list.fetch(this.KIV, { querystring, preventThrowException: true });
    signal.throwIfAborted();
    // The request layer has told the patient; an empty list would tell him that the clinic offers nothing.
    if (answer.exception === NO_ANSWER) throw new Error(`No list for ${this.name}`);
    const { members_name } = answer;
    if (answer.result === "OK" && members_name && !withoutMembersName.includes(this.KIV.getDbName())) {
      this.search.set({ members_name });
    }
  }

  protected chooseAfterFill(): void {
    const { collection, own } = this;
    const isOnly = collection.length === 1 && this.oneItemAutomaticSelectionEnabled;
    const wanted = this.wanted();
    const choice = isOnly ? collection.at(0) : this.findWanted(collection, wanted);
    const fields = choice ? this.fieldsOf(choice) : {};
    if (identity(fields) !== identity(wanted) || (isOnly && this.isHeld)) own.replace(fields, wanted);
    else own.takeAgain();
    if (choice) this.select(choice);
    // The search must not go on with a value that the page no longer shows.
    else if (!this.isPreFilteredWidget()) this.clearFields(this.targetFilters);
  }

  /** Two own answers that leave each other no choice could not be changed any more: this one gives way. */
  private get isHeld(): boolean {
    const { widgets } = this.KIV;
    return this.question.beside.some((name) => widgets[name]?.isAnswered && !widgets[name].isFilledIn());
  }

  /** A link's only doctor, or the clinic's only service, was nobody's choice. */
  override isChosen(): boolean {
    return super.isChosen() && (this.isFilling || this.collection.length > 1);
  }

  private fieldsOf = (item: Item) => Object.fromEntries(this.targetFilters.map((field) => [field, item.get(field)]));

  /** Titles change with the language and with the clinic's wording; without one that fits, the id decides. */
  protected findWanted<Entry extends Item>(list: BaseCollection<Entry>, wanted: Record<string, unknown>) {
    const fields = Object.keys(wanted);
    if (fields.length === 0) return undefined;
    const id = list.model.prototype.getIdFieldName();
    return (
      list.find((item) => fields.every((field) => same(item.get(field), wanted[field]))) ??
      list.find((item) => fields.includes(id) && same(item.get(id), wanted[id]))
    );
  }

  override select(item: Item, byUser = false): boolean {
    const { collection } = this;
    if (collection.selected && same(collection.selected.id, item.id)) return false;
    item.select();
    if (byUser) {
      leaveLatestRequest(this.KIV);
      collection.trigger("user:select:one", item);
    }
    this.writeFields(this.fieldsOf(item));
    if (byUser) this.answerAnew(this.fieldsOf(item));
    return true;
  }

  override deselect(byUser = false): boolean {
    const { collection, own } = this;
    // Whoever says that they want none does not want their earlier answer back.
    if (!collection.selected && !(byUser && own.isReplaced)) return false;
    collection.selected?.deselect();
    if (byUser) collection.trigger("user:deselect:all");
    this.clearFields(this.targetFilters);
    if (byUser) this.answerAnew({});
    return true;
  }

  private answerAnew(fields: VisitFields): void {
    const { KIV, name } = this;
    this.own.give(fields);
    for (const widget of Object.values(KIV.widgets)) {
      const isAnew = widget.status === "FILL" && widget.question.anewWith.includes(name);
      if (isAnew && !widget.isPreFilteredWidget()) widget.emptyWidget();
    }
  }

  /** Asks the platform for free times before the patient settles on a place or a doctor who has none. */
  protected async checkAvailabilities(item: Item, signal: AbortSignal): Promise<boolean> {
    const { KIV, name, collection } = this;
    const field = item.has("resourceid") ? "resourceid" : "areaid";
    this.view.showAwaited(item);
    const answer = await KIV.ajax({
      fetch_fn: "check_availabilities",
      ajax: {
        data: {
          // What is asked anew after this choice must not speak against it.
          ...this.search.getFiltersToSearch(KIV.searchRun.fieldsLeftOut(this)),
          mergerType: KIV.config.getAvailabilitiesMergerType(KIV),
          ...(item.has(field) && { [field]: item.get(field) }),
        },
      },
      preventThrowException: true,
    });
    signal.throwIfAborted();
    if (answer?.result === "OK") return true;

    if (answer?.exception === "VELQUIN_CHECK_NO_AVAILABILITIES") {
      const reason = field === "resourceid" ? "Resource" : "Area";
      KIV.searchRun.warn({ type: "warning", msg: t(`Check Availabilities Failed ${reason}`) });
    } else {
      KIV.searchRun.warn({ type: "danger", msg: answer?.msg });
    }
    collection.remove(item);
    const [left] = collection.models;
    if (left && collection.length === 1) KIV.execute("KIV:widget:select", name, left);
    else KIV.execute("KIV:widget:deselect", name);
    this.redraw();
    return false;
  }
}
