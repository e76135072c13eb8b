/*
 * Builds a month calendar from plain DOM elements inside a container and returns a handle to
 * control it. The options, the selection and the open state live in one `state` object. `render`
 * rebuilds the whole calendar from it when the month changes, while selecting a day or closing
 * only updates the existing elements. `toggle` switches the classes at once and reports `onOpen`
 * or `onClose` after the animation; `close` and `dismiss` cancel that timer, so a report that is
 * still pending never arrives.
 */
import { t } from "../../translations/translator.ts";
import { MONTH_TEXT_KEYS, WEEK_DAY_TEXT_KEYS } from "../../utilities/date-names.ts";
import calendarTemplate from "./calendar.hbs";
import {
  formatDayKey,
  getEnglishWeekDayName,
  getMonthDays,
  getMonthStart,
  needsSixWeeks,
  parseDayKey,
} from "./month-days.ts";
import "./datepicker.css";

export interface DatepickerOptions {
  /** The calendar is rendered into the first element that matches. */
  selector: string;
  /** Twelve names, starting with January. */
  months: readonly string[];
  /** Seven names, starting with Monday. */
  weekDays: readonly string[];
  /**
   * Called after the day is marked. The calendar stays open unless the callback closes it.
   */
  onDaySelect: (day: Date) => void;
  onOpen: () => void;
  onClose: () => void;
  /**
   * Gets the first day of the new month, before that month is rendered.
   */
  onMonthNav?: (firstDay: Date) => void;
  selectedDate?: Date;
  /** The calendar shows the month of this day. */
  dateToShow: Date;
  active: boolean;
  /** Shows the calendar as a floating sheet instead of in the page's flow. */
  fixed: boolean;
  direction: "top" | "bottom";
  /** Closes the calendar when the user clicks outside of it or presses Escape. */
  outerBackground: boolean;
  showShadow: boolean;
  fixBottom: boolean;
  /** Days that begin before this moment are disabled. */
  minDate?: Date;
  /** Hides the button for the previous month while the current month is shown. */
  avoidBackOverMinDate?: boolean;
}

export interface DatepickerHandle {
  /**
   * Also shows the month of the day. Does not call `onDaySelect`.
   */
  setSelectedDate(day: Date): void;
  getSelectedDate(): Date | undefined;
  toggle(): void;
  close(): void;
}

const ANIMATION_MS = 375;
const DAY_CLASS = "qv-datepicker-calendar__day";
const SELECTED_DAY_CLASS = `${DAY_CLASS}--active`;

const doNothing = () => {};
const defaultOptions: DatepickerOptions = {
  selector: "[data-qv-calendar]",
  months: MONTH_TEXT_KEYS,
  weekDays: ["Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"],
  onDaySelect: doNothing,
  onOpen: doNothing,
  onClose: doNothing,
  dateToShow: new Date(),
  active: false,
  fixed: false,
  direction: "bottom",
  outerBackground: true,
  showShadow: true,
  fixBottom: false,
};

const domHelpers = {
  // Keeps only the first element of the markup, so a template needs a single root element.
  createVirtualNode(markup: string): HTMLElement {
    const wrapper = document.createElement("div");
    wrapper.innerHTML = markup;
    return wrapper.firstElementChild?.cloneNode(true) as HTMLElement;
  },
};

/** Days by which each arrow key moves the focus. */
const ARROW_KEY_DAYS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };

/**
 * Gives each calendar its own title id, because ARIA attributes refer to the title by id.
 */
let calendarCount = 0;

/** Creates a month calendar. Uses no component framework, because template pages and React pages share it. */
export function Datepicker(options: Partial<DatepickerOptions> = {}): DatepickerHandle | undefined {
  // Copies the options, so later changes do not reach the caller's object. An option passed as
  // undefined still replaces its default.
  const state: DatepickerOptions = { ...defaultOptions, ...options };
  const matchingElement = document.querySelector<HTMLElement>(state.selector);
  if (!matchingElement) {
    console.error("Selector invalid for calendar");
    return undefined;
  }
  // A constant with the narrowed type, because TypeScript forgets the null check inside the
  // function declarations below.
  const container = matchingElement;
  const titleId = `qv-calendar-title-${++calendarCount}`;
  let root: HTMLElement;
  let animationTimer: ReturnType<typeof setTimeout> | undefined;
  /** The element that had the focus before the calendar opened. */
  let previousFocus: Element | null = null;

  // Falls back to the root, so callers need no null check. If the template lacks a class, the
  // change is applied to the root instead.
  const findPart = (name: string) => root.querySelector<HTMLElement>(`.${name}`) ?? root;
  const getDayButtons = () => [...root.querySelectorAll<HTMLButtonElement>(`.${DAY_CLASS}`)];
  const findTabbableDay = () => getDayButtons().find(({ tabIndex }) => tabIndex === 0);

  // Builds the new tree outside the document and swaps it in at the end. The focus is read first,
  // because the swap removes the focused element, and restored last, because only elements in the
  // document can take it.
  function render() {
    const focusedElement = container.contains(document.activeElement) ? document.activeElement : null;
    root = domHelpers.createVirtualNode(calendarTemplate());
    renderHeader();
    findPart("qv-datepicker-calendar__schedule").append(...getMonthDays(state.dateToShow).map(createDayButton));
    markSelected();
    applyOptions();
    container.replaceChildren(root);
    if (focusedElement) restoreFocus(focusedElement);
  }

  function renderHeader() {
    const { months, weekDays, dateToShow } = state;
    const title = findPart("qv-datepicker-calendar__month");
    title.id = titleId;
    title.textContent = `${months[dateToShow.getMonth()]} ${dateToShow.getFullYear()}`;
    findPart("qv-datepicker-calendar").setAttribute("aria-labelledby", titleId);
    for (const [index, cell] of [...findPart("qv-datepicker-calendar__week").children].entries()) {
      cell.textContent = weekDays[index] ?? "";
    }
    const previous = findPart("qv-datepicker-calendar__button--prev");
    const today = new Date();
    // Compares whole month starts, so the same month of another year does not count as the current
    // one.
    previous.classList.toggle(
      "qv-hidden",
      !!state.avoidBackOverMinDate && getMonthStart(dateToShow).getTime() === getMonthStart(today).getTime(),
    );
    for (const [button, label, monthStep] of [
      [previous, t("KIV Calendar Previous Month"), -1],
      [findPart("qv-datepicker-calendar__button--next"), t("KIV Calendar Next Month"), 1],
    ] as const) {
      button.setAttribute("aria-label", label);
      // Describes the buttons with the month's title, so that screen readers read the new month after a click.
      button.setAttribute("aria-describedby", titleId);
      button.addEventListener("click", (event) => {
        event.preventDefault();
        showMonth(monthStep);
      });
    }
  }

  function createDayButton(day: Date, index: number): HTMLElement {
    const button = document.createElement("button");
    const key = formatDayKey(day);
    button.type = "button";
    button.className = DAY_CLASS;
    // Only the first day carries its weekday, since the other days follow it in order.
    if (index === 0) button.classList.add(`${DAY_CLASS}--from-${getEnglishWeekDayName(day)}`);
    button.disabled = !!state.minDate && day < state.minDate;
    button.classList.toggle(`${DAY_CLASS}--disabled`, button.disabled);
    button.dataset.formattedDate = key;
    button.dataset.e2eid = `dates-${key}`;
    button.textContent = String(day.getDate());
    const date = `${day.getDate()} ${state.months[day.getMonth()]} ${day.getFullYear()}`;
    // `getDay` counts from Sunday as 0, unlike `weekDays`, which starts with Monday.
    button.setAttribute("aria-label", `${date}, ${t(WEEK_DAY_TEXT_KEYS[day.getDay()] ?? "")}`);
    button.addEventListener("click", (event) => {
      event.preventDefault();
      selectDay(key);
    });
    return button;
  }

  /** Marks the selected day. Tab reaches only one day, and the arrow keys move to the others. */
  function markSelected() {
    const selectedKey = state.selectedDate && formatDayKey(state.selectedDate);
    const days = getDayButtons();
    for (const day of days) {
      const isSelected = day.dataset.formattedDate === selectedKey;
      day.classList.toggle(SELECTED_DAY_CLASS, isSelected);
      day.setAttribute("aria-pressed", String(isSelected));
      day.tabIndex = -1;
    }
    // A disabled button cannot take the focus. If the selected day is disabled or in another
    // month, the first enabled day becomes reachable instead; if all days are disabled, none is.
    const selectedDay = days.find((day) => day.dataset.formattedDate === selectedKey && !day.disabled);
    const tabbableDay = selectedDay ?? days.find((day) => !day.disabled);
    if (tabbableDay) tabbableDay.tabIndex = 0;
  }

  function applyOptions() {
    root.classList.toggle("qv-datepicker--fixed", state.fixed);
    root.classList.toggle("qv-datepicker--top", state.direction === "top");
    // Set for months that need six weeks, such as March 2031, which begins on a Saturday.
    findPart("qv-datepicker__calendar").classList.toggle(
      "qv-datepicker__calendar--has-5-weeks",
      needsSixWeeks(state.dateToShow),
    );
    const card = findPart("qv-datepicker-calendar");
    card.classList.toggle("qv-datepicker-calendar--no-shadow", !state.showShadow);
    card.classList.toggle("qv-datepicker-calendar--fix-bottom", state.fixBottom);
    // Catches the keys of all days as they bubble up. The card is new in each render, so listeners
    // do not add up.
    card.addEventListener("keydown", handleKeyDown);
    const outerArea = findPart("qv-datepicker__outer-area");
    if (state.outerBackground) outerArea.addEventListener("click", dismiss);
    else outerArea.remove();
    updateActiveState();
  }

  function updateActiveState() {
    // When the calendar closes while it contains the focus, focuses the previous element. Otherwise the Tab key would
    // start again at the top of the page.
    if (!state.active && root.contains(document.activeElement)) (previousFocus as HTMLElement | null)?.focus();
    root.classList.toggle("qv-datepicker--active", state.active);
    findPart("qv-datepicker__sheet").classList.toggle("qv-datepicker-calendar--active", state.active);
  }

  // Finds the counterpart of an element from the replaced tree: a day by its key, a month button
  // by its class. If the day is not in the new month, or the previous button is now hidden, the
  // button for the next month gets the focus.
  function restoreFocus(previousElement: Element) {
    const { formattedDate } = (previousElement as HTMLElement).dataset;
    const buttonClasses = ["prev", "next"].map((name) => `qv-datepicker-calendar__button--${name}`);
    const name = buttonClasses.find((button) => previousElement.classList.contains(button));
    const sameElement = formattedDate
      ? root.querySelector<HTMLElement>(`[data-formatted-date="${formattedDate}"]`)
      : name && findPart(name);
    const isGone = !sameElement || sameElement.classList.contains("qv-hidden");
    (isGone ? findPart("qv-datepicker-calendar__button--next") : sameElement).focus({ preventScroll: true });
  }

  function selectDay(key: string) {
    const day = parseDayKey(key);
    state.selectedDate = day;
    // Updates the marks without a new render, so the clicked button stays in the document. This
    // comes before the callback, which may already close the calendar.
    markSelected();
    state.onDaySelect(day);
  }

  function showMonth(monthStep: number) {
    state.dateToShow = getMonthStart(state.dateToShow, monthStep);
    state.onMonthNav?.(state.dateToShow);
    render();
  }

  function handleKeyDown(event: KeyboardEvent) {
    if (event.key === "Escape" && state.outerBackground && state.active) {
      // Keeps handlers on outer elements, such as a surrounding dialog, from reacting to the same
      // key press.
      event.stopPropagation();
      dismiss();
    }
    const dayStep = ARROW_KEY_DAYS[event.key];
    const key = (event.target as HTMLElement).dataset.formattedDate;
    // Other keys have no step, and the month buttons have no day key, so both keep their normal
    // behaviour.
    if (!dayStep || !key) return;
    event.preventDefault();
    const currentDay = parseDayKey(key);
    // The constructor carries extra days over: 30 March plus 7 is day 37, which becomes 6 April.
    // Counting days instead of milliseconds also avoids errors when the clocks change.
    const nextDay = new Date(currentDay.getFullYear(), currentDay.getMonth(), currentDay.getDate() + dayStep);
    if (state.minDate && nextDay < state.minDate) return;
    // A step is at most seven days, so the new day is never further away than the neighbouring
    // month.
    if (nextDay.getMonth() !== currentDay.getMonth()) showMonth(dayStep > 0 ? 1 : -1);
    // After a change of month this replaces the focus that `render` has just restored, so it must
    // come last.
    root.querySelector<HTMLElement>(`[data-formatted-date="${formatDayKey(nextDay)}"]`)?.focus();
  }

  // Closes at once for a click outside or Escape, without calling `onClose`.
  function dismiss() {
    clearTimeout(animationTimer);
    state.active = false;
    updateActiveState();
  }

  /**
   * Scrolls the calendar and the selected day into view, because a low or zoomed window cannot show the whole month.
   */
  function scrollIntoView() {
    const parts = [container, findPart("qv-datepicker-calendar"), findTabbableDay()];
    for (const element of parts) element?.scrollIntoView?.({ block: "nearest" });
  }

  function toggle() {
    clearTimeout(animationTimer);
    state.active = !state.active;
    // Must be stored before the timer below moves the focus into the calendar.
    if (state.active) previousFocus = document.activeElement;
    updateActiveState();
    // Quick repeated calls clear the earlier timer, so only the last state is reported.
    animationTimer = setTimeout(() => {
      if (!state.active) return state.onClose();
      render();
      // Does not scroll by itself, because `scrollIntoView` then moves the page only as far as
      // necessary.
      findTabbableDay()?.focus({ preventScroll: true });
      scrollIntoView();
      state.onOpen();
    }, ANIMATION_MS);
  }

  render();
  // A calendar that is open from the start scrolls into view, but takes no focus and does not call
  // `onOpen`.
  if (state.active) scrollIntoView();
  return {
    setSelectedDate(day) {
      state.selectedDate = day;
      state.dateToShow = day;
      render();
    },
    getSelectedDate: () => state.selectedDate,
    toggle,
    close() {
      clearTimeout(animationTimer);
      state.active = false;
      // Runs before the focus returns to the opener. If the callback moves the focus out of the
      // calendar, it stays there, because `updateActiveState` acts only on a focus that is still
      // inside.
      state.onClose();
      updateActiveState();
    },
  };
}
