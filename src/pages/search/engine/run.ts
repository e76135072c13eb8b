import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import type { View } from "../../../screen/index.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { type Answers, isAsked, isSettled, leftOut, type Question, type QuestionName } from "../questions.ts";
import type { Base } from "./base.ts";
import type { SearchField } from "./types.ts";

/** Most lists arrive sooner, and would only make the page flicker. */
const PATIENCE = 300;

/** By these names the rest of the app knows whether places and doctors are chosen. */
const sharedTypes = { areas: "Area", resources: "Resource" } as const;

/**
 * Brings the questions of one search page up to date with the answers, in the order of their table: what is not asked any
 * more is emptied, and a list that has come for other answers than those of now is asked for again.
 */
export class SearchRun {
  private waiting: ReturnType<typeof setTimeout> | undefined;
  private isWaitingShown = false;
  private warning: View | undefined;
  /** Choices that the platform still has to allow; each settles with whether it could be taken. */
  private readonly held = new Map<Base, Promise<boolean>>();

  constructor(private readonly KIV: Kiv) {}

  /** After a choice: lists that failed to come are asked for again, too. */
  run(): void {
    for (const widget of this.widgets) {
      if (widget.hasFailed) widget.abandon();
      widget.hasFailed = false;
    }
    this.goOn();
  }

  goOn(): void {
    const { widgets } = this;
    for (const widget of widgets) {
      if (this.hasToEmpty(widget)) widget.giveUp();
    }
    const open = new Set<QuestionName>();
    let isComing = false;
    for (const widget of widgets.filter(this.hasToFill)) {
      const { after, follows, beside } = widget.question;
      widget.narrowedBy = this.laterAnswers(widget);
      const answers = this.narrowing(widget);
      if (widget.filledFor !== answers) widget.abandon();
      // An earlier list may still take its answer back. The calendar needs none, but would drop under the finger as they come.
      const isHeld =
        [...after, ...follows, ...beside].some((name) => open.has(name)) || (widget.name === "Date" && isComing);
      isComing ||= !widget.hasFailed;
      open.add(widget.name);
      if (!isHeld && !widget.isFilling && !widget.hasFailed) void widget.fillFor(answers);
    }
    this.show();
  }

  async hold(widget: Base, choice: Promise<boolean>): Promise<void> {
    this.held.set(widget, choice);
    this.showWaiting();
    await choice;
    if (this.held.get(widget) !== choice) return;
    this.held.delete(widget);
    this.showWaiting();
  }

  /** Whether what has been chosen up to now could be taken; nothing once that is settled. */
  get choice(): Promise<boolean> | undefined {
    if (this.held.size === 0) return undefined;
    return Promise.all(this.held.values()).then((taken) => taken.every(Boolean));
  }

  isAwaited = (widget: Base): boolean => this.held.has(widget) || this.hasToFill(widget);

  /** Says why an answer could not be taken, until the next one. */
  warn(alert: AlertOptions): void {
    this.KIV.execute("KIV:alert", alert);
    this.warning = this.KIV.alertRegion.currentView;
  }

  forgetWarning(): void {
    if (this.warning && this.warning === this.KIV.alertRegion.currentView) this.KIV.execute("KIV:clearAlert");
    this.warning = undefined;
  }

  stop(): void {
    this.forgetWarning();
    for (const widget of this.widgets) widget.abandon();
    this.held.clear();
    this.showWaiting();
  }

  /** Something is missing that the search needs. */
  isBlocked = (): boolean =>
    this.widgets.some((widget) => !this.isShared(widget) && !this.isSettled(widget) && widget.isBlocking());

  /** Whether a further appointment has been begun, which is not in the list yet. */
  hasBegunNext = (): boolean => this.widgets.some((widget) => !this.isShared(widget) && widget.isChosen());

  /** Several appointments share a place, and a link or a prescription that names the service leaves no other. */
  canAddMore(): boolean {
    const { searchObject } = this.KIV;
    const hasPlace = !realEmpty(searchObject?.get("areaid")) || !isSettled(this.questions, "Area", this.answers);
    return hasPlace && empty(searchObject?.preFilters.activityid);
  }

  hasToFill = (widget: Base): boolean =>
    this.isAsked(widget) && (widget.isFilling || widget.hasFailed || widget.filledFor !== this.narrowing(widget));

  /** The fields that a widget's list must not be asked with. */
  fieldsLeftOut(widget: Base): SearchField[] {
    const { questions, answers, KIV } = this;
    return leftOut(questions, widget.question, answers).flatMap((name) => [...(KIV.widgets[name]?.ownFields ?? [])]);
  }

  /* What the questions know of each other */

  /** Of two widgets that share a region only one counts. */
  private get widgets(): Base[] {
    return Object.values(this.KIV.widgets).filter((widget) => !widget.is_off);
  }

  private get questions(): Question[] {
    return Object.values(this.KIV.widgets).map(({ question }) => question);
  }

  private get answers(): Answers {
    const answerOf = (widget: Base) => ({
      isGiven: widget.isAnswered,
      isFilledIn: widget.isFilledIn(),
      isFixed: widget.isPreFilteredWidget(),
      settles: widget.settles(),
    });
    return Object.fromEntries(this.widgets.map((widget) => [widget.name, answerOf(widget)]));
  }

  private isSettled = (widget: Base): boolean => isSettled(this.questions, widget.name, this.answers);

  /** The first of several appointments has answered it for all. */
  private isShared = (widget: Base): boolean => Boolean(this.KIV.searchObjects?.length) && widget.isPreFilteredWidget();

  /** A question that the page hides has no list either, which might answer it unseen. */
  private isAsked = (widget: Base): boolean =>
    this.KIV.searchAppLayout?.isAsking !== false &&
    !this.isShared(widget) &&
    (this.isNamedByLink(widget) || isAsked(this.questions, widget.question, this.answers));

  /** Whoever follows a link to a doctor reads at once whose it is, whatever is still to be chosen. */
  private isNamedByLink = (widget: Base): boolean => widget.name === "Resource" && widget.isPreFilteredWidget();

  /** What an address asks for waits for its list, unless nobody will ask. */
  private hasToEmpty(widget: Base): boolean {
    if (widget.isPreFilteredWidget() || this.isAsked(widget)) return false;
    return Boolean(widget.region.currentView) || widget.isFilling || (widget.isAnswered && this.isSettled(widget));
  }

  private laterAnswers({ name, question }: Base): QuestionName[] {
    const { questions, answers } = this;
    const left = leftOut(questions, question, answers);
    const later = questions.filter((other) => other.follows.includes(name) && !left.includes(other.name));
    return later.map((other) => other.name).filter((other) => answers[other]?.isGiven);
  }

  /** The answers that narrow the widget's list, as they are now. */
  private narrowing({ question: { follows, beside }, narrowedBy }: Base): string {
    const { KIV, answers } = this;
    const fields = [
      ...[...follows, ...narrowedBy].map((name) => KIV.widgets[name]?.targetFilters[0]),
      ...beside.map((name) => (answers[name]?.isFilledIn ? undefined : KIV.widgets[name]?.targetFilters[0])),
    ];
    const values = fields.map((field) => field && KIV.searchObject?.get(field));
    return values.map((value) => (realEmpty(value) ? "" : String(value))).join("|");
  }

  /* What the page shows of it */

  private show(): void {
    const { KIV, widgets } = this;
    for (const [type, name] of Object.entries(sharedTypes)) {
      if (isSettled(this.questions, name, this.answers)) KIV.forceSearchEntitiesVisibility(type, 0);
      else KIV.restoreSearchEntitiesVisibility(type);
    }
    const lacking = widgets.find((widget) => widget.findsNothing() && !this.hasToFill(widget));
    if (!lacking) KIV.execute("KIV:search:clearAlert");
    else if (!this.isFilling) {
      const answered = widgets.filter(({ isAnswered }) => isAnswered);
      // Nothing above has been answered: only the address can have narrowed the list.
      const isOutdated =
        answered.length > 0 && answered.every((one) => widgets.indexOf(one) >= widgets.indexOf(lacking));
      lacking.tellNothing(isOutdated);
    }
    KIV.searchAppLayout?.showLost(
      widgets
        .filter(this.isSettled)
        .map((widget) => widget.lostAnswer())
        .join(""),
    );
    this.showWaiting();
    KIV.trigger("search:button:visibility", this.isBlocked());
  }

  private get isFilling(): boolean {
    return this.widgets.some(({ isFilling }) => isFilling);
  }

  private showWaiting(): void {
    const isWaiting = this.isFilling || this.held.size > 0;
    const show = (isShown: boolean) => {
      this.isWaitingShown = isShown;
      this.KIV.searchAppLayout?.showWaiting(isShown);
    };
    if (isWaiting && !this.isWaitingShown) {
      this.waiting ??= setTimeout(show, PATIENCE, true);
      return;
    }
    clearTimeout(this.waiting);
    this.waiting = undefined;
    // A choice that was made by itself asks for the next lists.
    if (this.isWaitingShown) show(isWaiting);
  }
}
