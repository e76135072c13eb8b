import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { BaseCollection } from "../../../core/requests/base-records.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import type { Question, VisitFields } from "../../../visit/answers.ts";
import { leaveLatestRequest } from "../../../visit/deferred/latest-request.ts";
import { noteAnswer, readVisit } from "../../../visit/visit.ts";
import type { QuestionName } from "../questions.ts";
import { Base, type Item, type SearchField } from "./base.ts";
import type { ListViewOptions, ViewBase } from "./view-base.ts";

export type List = BaseCollection<Item>;

interface ListAnswer extends ResponseEnvelope {
  members_name?: string;
}

/** Clinics whose lists name members that their slot search would refuse. */
const withoutMembersName: readonly string[] = [];

const same = (a: unknown, b: unknown) => String(a) === String(b);

/** What the visit calls the criteria that a page may fill in; the service is always the patient's own choice. */
const questionOf: Partial<Record<QuestionName, Question>> = {
  Area: "place",
  Resource: "doctor",
  Insurance: "insurance",
};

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
  private isUsed = false;
  private isRefilling = false;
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
    if (!this.isRefilling) this.region.reset();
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
    this.showFilled();
  }

  /**
   * Every fill gets a list and a view of its own, so that a late answer fills a list that nobody looks at. The old view
   * stays in sight until the new one is there; it only cannot be used.
   */
  protected startAfresh(): void {
    if (!this.isUsed) {
      this.isUsed = true;
      return;
    }
    const shown = this.region.currentView?.el;
    this.hadFocus ||= shown?.contains(document.activeElement) ?? false;
    if (shown) retire(shown);
    this.isRefilling = true;
    this.resetWidget();
    this.isRefilling = false;
    this.initWidget();
  }

  /** What the patient reads when the list no longer has their own answer. */
  protected missedAnswer(): string {
    const [id, title] = this.targetFilters as (keyof VisitFields)[];
    const own = (this.visitQuestion && readVisit(this.KIV, "answers")?.[this.visitQuestion]?.own) ?? {};
    const wanted = id && [own[id]].flat()[0];
    const isListed = this.collection.some((item) => same(item.get(id as string), wanted));
    if (!title || realEmpty(wanted) || isListed) return "";
    const name = own[title];
    if (!realEmpty(name)) return t("Kiv Criterion Missed", [String(name)]);
    // A link may ask by number alone for a doctor who has left the clinic.
    return this.visitQuestion === "doctor" ? t("Kiv Doctor Missed") : "";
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
    const { collection } = this;
    const [only] = collection.models;
    if (only && collection.length === 1 && this.oneItemAutomaticSelectionEnabled) {
      this.select(only);
      this.noteFilledIn(only);
      return;
    }
    const wanted = this.findWanted(collection, this.ownAgain() ?? this.retrieveFiltersSelected(this.targetFilters));
    if (wanted) this.select(wanted);
    else this.forgetMissing();
  }

  /** What the visit calls it. */
  private get visitQuestion(): Question | undefined {
    return this.isPreFilteredWidget() ? undefined : questionOf[this.name];
  }

  /** A link's only doctor, or the clinic's only service, was nobody's choice. */
  override isChosen(): boolean {
    return super.isChosen() && (this.isFilling || this.collection.length > 1);
  }

  override isFilledIn(): boolean {
    const { visitQuestion } = this;
    return Boolean(visitQuestion && readVisit(this.KIV, "answers")?.[visitQuestion]?.isFilledIn);
  }

  private noteFilledIn(only: Item): void {
    const { visitQuestion: question, KIV } = this;
    const id = this.targetFilters[0] as keyof VisitFields;
    if (!question) return;
    const before = readVisit(KIV, "answers")?.[question];
    const isOwn = before && !before.isFilledIn && same([before.fields[id]].flat()[0], only.get(id));
    // Two own answers that leave each other no choice could not be changed any more: this one gives way.
    const isHeld = this.question.beside.some(
      (name) => KIV.widgets[name]?.isAnswered && !KIV.widgets[name].isFilledIn(),
    );
    if (!isOwn || isHeld) this.note("fillIn", this.fieldsOf(only));
  }

  /** A link's province is part of the answer where, also once a place in it is chosen. */
  private note(type: "give" | "fillIn", fields: VisitFields): void {
    const { visitQuestion: question, KIV, search } = this;
    const region = question === "place" ? pickKeys(search.attributes, ["province", "region"]) : {};
    if (question) noteAnswer(KIV, { type, question, fields: { ...region, ...fields } });
  }

  /** Once there is a choice again, the patient's own answer counts in place of the one that the page has given. */
  private ownAgain(): Partial<Record<SearchField, unknown>> | undefined {
    const { visitQuestion: question, KIV } = this;
    if (!question || !readVisit(KIV, "answers")?.[question]?.isFilledIn) return undefined;
    const own: VisitFields = noteAnswer(KIV, { type: "open", question })[question]?.fields ?? {};
    return pickKeys(own, this.targetFilters as (keyof VisitFields)[]);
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

  /**
   * The search must not go on with a value that the page no longer shows. The patient's own answer comes back once it fits
   * again.
   */
  private forgetMissing(): void {
    const hasValue = this.targetFilters.some((field) => !realEmpty(this.search.get(field)));
    if (!hasValue || this.isPreFilteredWidget()) return;
    this.clearFields(this.targetFilters);
    this.note("fillIn", {});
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
    // An address with another service than the visit's would begin a new visit, as after a reload.
    if (this.name === "TypologyActivity") {
      noteAnswer(this.KIV, { type: "give", question: "service", fields: this.search.attributes });
    }
    if (byUser) this.answerAnew(this.fieldsOf(item));
    return true;
  }

  override deselect(byUser = false): boolean {
    const { collection } = this;
    if (!collection.selected) return false;
    collection.selected.deselect();
    if (byUser) collection.trigger("user:deselect:all");
    this.clearFields(this.targetFilters);
    if (byUser) this.answerAnew({});
    return true;
  }

  private answerAnew(fields: VisitFields): void {
    const { KIV, name } = this;
    this.note("give", fields);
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
