import { t } from "../../phrases/translator.ts";
import { MONTHS, WEEK_DAYS } from "../../utilities/date-names.ts";
import calendar from "./calendar.hbs";
import { dayKey, dayOfKey, daysOfMonth, monthStart, needsSixWeeks, weekDayName } from "./month-days.ts";
import "./datepicker.css";

export interface DatepickerOptions {
  /** The first element that matches is drawn into. */
  selector: string;
  /** Twelve names, from January on. */
  months: readonly string[];
  /** Seven short names, from Monday on. */
  weekDays: readonly string[];
  onDaySelect: (day: Date) => void;
  onOpen: () => void;
  onClose: () => void;
  onMonthNav?: (firstDay: Date) => void;
  selectedDate?: Date;
  /** A day of the month shown. */
  dateToShow: Date;
  active: boolean;
  /** A floating sheet in place of a calendar in the page's flow. */
  fixed: boolean;
  direction: "top" | "bottom";
  /** Lets a click anywhere else close the calendar. */
  outerBackground: boolean;
  showShadow: boolean;
  fixBottom: boolean;
  /** Days that begin before this moment cannot be chosen. */
  minDate?: Date;
  /** Takes the way back to earlier months away while the current one is shown. */
  avoidBackOverMinDate?: boolean;
}

export interface DatepickerHandle {
  setSelectedDate(day: Date): void;
  getSelectedDate(): Date | undefined;
  toggle(): void;
  close(): void;
}

const ANIMATION = 375;
const DAY = "qv-datepicker-calendar__day";
const ACTIVE_DAY = `${DAY}--active`;

const nothing = () => {};
const defaults: DatepickerOptions = {
  selector: "[data-qv-calendar]",
  months: MONTHS,
  weekDays: ["Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"],
  onDaySelect: nothing,
  onOpen: nothing,
  onClose: nothing,
  dateToShow: new Date(),
  active: false,
  fixed: false,
  direction: "bottom",
  outerBackground: true,
  showShadow: true,
  fixBottom: false,
};

const domHelpers = {
  createVirtualNode(markup: string): HTMLElement {
    const holder = document.createElement("div");
    holder.innerHTML = markup;
    return holder.firstElementChild?.cloneNode(true) as HTMLElement;
  },
};

/** Days that an arrow key moves by. */
const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };

let drawnCalendars = 0;

/** A month calendar for classic and newer pages alike, which is why it draws itself without a component framework. */
export function Datepicker(options: Partial<DatepickerOptions> = {}): DatepickerHandle | undefined {
  const state: DatepickerOptions = { ...defaults, ...options };
  const found = document.querySelector<HTMLElement>(state.selector);
  if (!found) {
    console.error("Selector invalid for calendar");
    return undefined;
  }
  const container = found;
  const titleId = `qv-calendar-title-${++drawnCalendars}`;
  let root: HTMLElement;
  let animation: ReturnType<typeof setTimeout> | undefined;
  /** Had the focus before the calendar took it. */
  let opener: Element | null = null;

  const part = (name: string) => root.querySelector<HTMLElement>(`.${name}`) ?? root;
  const dayButtons = () => [...root.querySelectorAll<HTMLButtonElement>(`.${DAY}`)];
  const chosenDay = () => dayButtons().find(({ tabIndex }) => tabIndex === 0);

  function draw() {
    const focused = container.contains(document.activeElement) ? document.activeElement : null;
    root = domHelpers.createVirtualNode(calendar());
    drawHeader();
    part("qv-datepicker-calendar__schedule").append(...daysOfMonth(state.dateToShow).map(dayButton));
    markSelected();
    setClasses();
    container.replaceChildren(root);
    if (focused) focusLike(focused);
  }

  function drawHeader() {
    const { months, weekDays, dateToShow } = state;
    const title = part("qv-datepicker-calendar__month");
    title.id = titleId;
    title.textContent = `${months[dateToShow.getMonth()]} ${dateToShow.getFullYear()}`;
    part("qv-datepicker-calendar").setAttribute("aria-labelledby", titleId);
    for (const [at, cell] of [...part("qv-datepicker-calendar__week").children].entries()) {
      cell.textContent = weekDays[at] ?? "";
    }
    const previous = part("qv-datepicker-calendar__button--prev");
    const today = new Date();
    previous.classList.toggle(
      "qv-hidden",
      !!state.avoidBackOverMinDate && monthStart(dateToShow).getTime() === monthStart(today).getTime(),
    );
    for (const [button, label, step] of [
      [previous, t("KIV Calendar Previous Month"), -1],
      [part("qv-datepicker-calendar__button--next"), t("KIV Calendar Next Month"), 1],
    ] as const) {
      button.setAttribute("aria-label", label);
      // Read out again after the click, as the button keeps the focus.
      button.setAttribute("aria-describedby", titleId);
      button.addEventListener("click", (event) => {
        event.preventDefault();
        showMonth(step);
      });
    }
  }

  function dayButton(day: Date, at: number): HTMLElement {
    const button = document.createElement("button");
    const key = dayKey(day);
    button.type = "button";
    button.className = DAY;
    if (at === 0) button.classList.add(`${DAY}--from-${weekDayName(day)}`);
    button.disabled = !!state.minDate && day < state.minDate;
    button.classList.toggle(`${DAY}--disabled`, button.disabled);
    button.dataset.formattedDate = key;
    button.dataset.e2eid = `dates-${key}`;
    button.textContent = String(day.getDate());
    const date = `${day.getDate()} ${state.months[day.getMonth()]} ${day.getFullYear()}`;
    button.setAttribute("aria-label", `${date}, ${t(WEEK_DAYS[day.getDay()] ?? "")}`);
    button.addEventListener("click", (event) => {
      event.preventDefault();
      choose(key);
    });
    return button;
  }

  /** Of the days, Tab reaches one; the arrow keys lead to the others. */
  function markSelected() {
    const chosen = state.selectedDate && dayKey(state.selectedDate);
    const days = dayButtons();
    for (const day of days) {
      const isChosen = day.dataset.formattedDate === chosen;
      day.classList.toggle(ACTIVE_DAY, isChosen);
      day.setAttribute("aria-pressed", String(isChosen));
      day.tabIndex = -1;
    }
    const first = days.find((day) => day.dataset.formattedDate === chosen && !day.disabled);
    const stop = first ?? days.find((day) => !day.disabled);
    if (stop) stop.tabIndex = 0;
  }

  function setClasses() {
    root.classList.toggle("qv-datepicker--fixed", state.fixed);
    root.classList.toggle("qv-datepicker--top", state.direction === "top");
    part("qv-datepicker__calendar").classList.toggle(
      "qv-datepicker__calendar--has-5-weeks",
      needsSixWeeks(state.dateToShow),
    );
    const card = part("qv-datepicker-calendar");
    card.classList.toggle("qv-datepicker-calendar--no-shadow", !state.showShadow);
    card.classList.toggle("qv-datepicker-calendar--fix-bottom", state.fixBottom);
    card.addEventListener("keydown", press);
    const outer = part("qv-datepicker__outer-area");
    if (state.outerBackground) outer.addEventListener("click", dismiss);
    else outer.remove();
    showActive();
  }

  function showActive() {
    // A closed calendar cannot hold the focus: without this, the keyboard would start again at the top of the page.
    if (!state.active && root.contains(document.activeElement)) (opener as HTMLElement | null)?.focus();
    root.classList.toggle("qv-datepicker--active", state.active);
    part("qv-datepicker__sheet").classList.toggle("qv-datepicker-calendar--active", state.active);
  }

  function focusLike(element: Element) {
    const { formattedDate } = (element as HTMLElement).dataset;
    const names = ["prev", "next"].map((name) => `qv-datepicker-calendar__button--${name}`);
    const name = names.find((button) => element.classList.contains(button));
    const same = formattedDate
      ? root.querySelector<HTMLElement>(`[data-formatted-date="${formattedDate}"]`)
      : name && part(name);
    const isGone = !same || same.classList.contains("qv-hidden");
    (isGone ? part("qv-datepicker-calendar__button--next") : same).focus({ preventScroll: true });
  }

  function choose(key: string) {
    const day = dayOfKey(key);
    state.selectedDate = day;
    markSelected();
    state.onDaySelect(day);
  }

  function showMonth(step: number) {
    state.dateToShow = monthStart(state.dateToShow, step);
    state.onMonthNav?.(state.dateToShow);
    draw();
  }

  function press(event: KeyboardEvent) {
    if (event.key === "Escape" && state.outerBackground && state.active) {
      event.stopPropagation();
      dismiss();
    }
    const step = STEPS[event.key];
    const key = (event.target as HTMLElement).dataset.formattedDate;
    if (!step || !key) return;
    event.preventDefault();
    const from = dayOfKey(key);
    const to = new Date(from.getFullYear(), from.getMonth(), from.getDate() + step);
    if (state.minDate && to < state.minDate) return;
    if (to.getMonth() !== from.getMonth()) showMonth(step > 0 ? 1 : -1);
    root.querySelector<HTMLElement>(`[data-formatted-date="${dayKey(to)}"]`)?.focus();
  }

  function dismiss() {
    clearTimeout(animation);
    state.active = false;
    showActive();
  }

  /** A low or enlarged window has no room for the whole month: then the chosen day counts. */
  function bringIntoView() {
    const parts = [container, part("qv-datepicker-calendar"), chosenDay()];
    for (const each of parts) each?.scrollIntoView?.({ block: "nearest" });
  }

  function toggle() {
    clearTimeout(animation);
    state.active = !state.active;
    if (state.active) opener = document.activeElement;
    showActive();
    animation = setTimeout(() => {
      if (!state.active) return state.onClose();
      draw();
      chosenDay()?.focus({ preventScroll: true });
      bringIntoView();
      state.onOpen();
    }, ANIMATION);
  }

  draw();
  if (state.active) bringIntoView();
  return {
    setSelectedDate(day) {
      state.selectedDate = day;
      state.dateToShow = day;
      draw();
    },
    getSelectedDate: () => state.selectedDate,
    toggle,
    close() {
      clearTimeout(animation);
      state.active = false;
      state.onClose();
      showActive();
    },
  };
}
