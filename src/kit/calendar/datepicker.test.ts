/*
 * Drives the calendar through the DOM that it renders and through the handle that it returns. Each
 * test starts with an empty container and a fake clock, so the current day and the end of the
 * animation are under the test's control. The small helpers query the document on each call,
 * because showing another month replaces all elements of the calendar.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Datepicker, type DatepickerOptions } from "./datepicker.ts";
import { needsSixWeeks } from "./month-days.ts";

beforeEach(() => {
  // Months count from 0, so this is 12 March 2031 at 10:00.
  vi.useFakeTimers({ now: new Date(2031, 2, 12, 10) });
  document.body.innerHTML = "<div data-qv-calendar></div>";
});
afterEach(() => {
  vi.useRealTimers();
});

const findElement = (selector: string) => document.querySelector<HTMLElement>(selector);
/**
 * The key joins year, month and day, so `20310312` is 12 March 2031.
 */
const getDayButton = (key: string) => findElement(`[data-formatted-date="${key}"]`) as HTMLButtonElement;
const getPreviousButton = () => findElement(".qv-datepicker-calendar__button--prev") as HTMLElement;
const getNextButton = () => findElement(".qv-datepicker-calendar__button--next") as HTMLElement;
const getMonthTitle = () => findElement(".qv-datepicker-calendar__month")?.textContent;
/**
 * Passes `dateToShow` explicitly, because the default date was created when the module loaded,
 * before the clock was replaced.
 */
const createDatepicker = (options: Partial<DatepickerOptions> = {}) => {
  const calendar = Datepicker({ dateToShow: new Date(), ...options });
  if (!calendar) throw new Error("no calendar");
  return calendar;
};

// Weeks begin on Monday. A Saturday start leaves 5 cells empty, and 5 + 31 = 36 is more than the
// 35 cells of five weeks. A Sunday start gives 6 + 30 = 36.
test.each([
  ["31 days that begins on a Saturday needs six weeks", 2031, 2, true],
  ["30 days that begins on a Sunday needs six weeks", 2031, 5, true],
  ["28 days that begins on a Monday does not need six weeks", 2027, 1, false],
])("a month of %s", (_, year, month, expected) => {
  expect(needsSixWeeks(new Date(year, month, 9))).toBe(expected);
});

test("days that begin before minDate are disabled", () => {
  createDatepicker({ minDate: new Date() });
  // 12 March begins at midnight, which is before a limit of 10:00 but not before a limit of
  // midnight on the same day.
  expect([getDayButton("20310312").disabled, getDayButton("20310313").disabled]).toEqual([true, false]);
  createDatepicker({ minDate: new Date(2031, 2, 12) });
  expect([getDayButton("20310311").disabled, getDayButton("20310312").disabled]).toEqual([true, false]);
});

test("a click on a day selects it and calls onDaySelect, and the calendar stays open", () => {
  const onDaySelect = vi.fn();
  const calendar = createDatepicker({ active: true, onDaySelect });
  getDayButton("20310330").click();
  expect(onDaySelect).toHaveBeenCalledWith(new Date(2031, 2, 30));
  getDayButton("20310331").click();
  // Only the second day may be marked, so the mark of the first click must be gone.
  expect([...document.querySelectorAll(".qv-datepicker-calendar__day--active")]).toEqual([getDayButton("20310331")]);
  expect(calendar.getSelectedDate()).toEqual(new Date(2031, 2, 31));
  expect(findElement(".qv-datepicker--active")).not.toBeNull();
});

test.each([
  ["a calendar that is open from the start", true],
  ["a calendar that is opened later", false],
])("%s scrolls to the selected day", (_, active) => {
  const scrolledElements: Element[] = [];
  Element.prototype.scrollIntoView = function () {
    scrolledElements.push(this);
  };
  const calendar = createDatepicker({ active, selectedDate: new Date(2031, 2, 30) });
  if (!active) {
    // A closed calendar must not scroll the page when it is created.
    expect(scrolledElements).toEqual([]);
    calendar.toggle();
    vi.runAllTimers();
  }
  // The selected day is scrolled last, after the container and the calendar card.
  expect(scrolledElements.at(-1)).toBe(getDayButton("20310330"));
});

test("the button for the previous month is hidden only in the current month", () => {
  const onMonthNav = vi.fn();
  const calendar = createDatepicker({ avoidBackOverMinDate: true, onMonthNav });
  const isHidden = () => getPreviousButton().classList.contains("qv-hidden");
  expect(isHidden()).toBe(true);
  getNextButton().click();
  expect([getMonthTitle(), isHidden()]).toEqual(["April 2031", false]);
  expect(onMonthNav).toHaveBeenCalledWith(new Date(2031, 3, 1));
  getPreviousButton().click();
  expect(isHidden()).toBe(true);
  // March 2032 has the same month number as the current month but another year, so the button must
  // stay visible.
  calendar.setSelectedDate(new Date(2032, 2, 5));
  expect([getMonthTitle(), isHidden(), getDayButton("20320305").ariaPressed]).toEqual(["March 2032", false, "true"]);
});

test("onOpen and onClose are called after the animation, and a click outside closes at once", () => {
  const [onOpen, onClose] = [vi.fn(), vi.fn()];
  const calendar = createDatepicker({ onOpen, onClose });
  const isOpen = () => !!findElement(".qv-datepicker--active .qv-datepicker-calendar--active");
  calendar.toggle();
  expect([isOpen(), onOpen.mock.calls.length]).toEqual([true, 0]);
  vi.advanceTimersByTime(375);
  expect([isOpen(), onOpen.mock.calls.length]).toEqual([true, 1]);
  calendar.toggle();
  vi.advanceTimersByTime(375);
  expect([isOpen(), onClose.mock.calls.length]).toEqual([false, 1]);
  // Closing during the opening animation cancels its timer. `onOpen` therefore stays at one call,
  // while `close` calls `onClose` at once, which makes two.
  calendar.toggle();
  calendar.close();
  vi.advanceTimersByTime(375);
  expect([isOpen(), onOpen.mock.calls.length, onClose.mock.calls.length]).toEqual([false, 1, 2]);
  calendar.toggle();
  findElement(".qv-datepicker__outer-area")?.click();
  expect(isOpen()).toBe(false);
});

test("arrow keys move into the next month, and the focus stays after the calendar is rendered again", () => {
  createDatepicker({ active: true });
  getDayButton("20310330").focus();
  // From 30 March, seven days down lead to 6 April, and one day left leads to 5 April.
  for (const key of ["ArrowDown", "ArrowLeft"]) {
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true }));
  }
  expect(document.activeElement).toBe(getDayButton("20310405"));
  getNextButton().focus();
  getNextButton().click();
  // The click replaced the button, so this finds the new one, which must have received the focus.
  expect(document.activeElement).toBe(getNextButton());
});

test("closing the calendar returns the focus to the button that opened it", () => {
  const opener = document.body.appendChild(document.createElement("button"));
  const calendar = createDatepicker({ onDaySelect: () => calendar.close() });
  opener.focus();
  calendar.toggle();
  vi.advanceTimersByTime(375);
  // Without a selected day, the first enabled day of the month gets the focus.
  expect(document.activeElement).toBe(getDayButton("20310301"));
  getDayButton("20310301").click();
  expect(document.activeElement).toBe(opener);
});

test("returns undefined and logs an error if the selector matches no element", () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  expect(Datepicker({ selector: "#nowhere" })).toBeUndefined();
  expect(log).toHaveBeenCalledWith("Selector invalid for calendar");
});
