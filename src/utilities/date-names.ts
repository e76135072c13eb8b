/*
 * Lists the translation keys for the names of months and weekdays, so that a number from a date
 * can pick the key to pass to `t`. The order of each list is therefore part of its meaning. The
 * months begin with January at index 0, like `Date.getMonth()`.
 */
import { declareTranslationKeys } from "../translations/translator.ts";

export const MONTH_TEXT_KEYS = declareTranslationKeys([
  "January",
  "February",
  "March",
  "April",
  "May",
  "June",
  "July",
  "August",
  "September",
  "October",
  "November",
  "December",
]);
/**
 * Has the same order as `MONTH_TEXT_KEYS`, so one index fits both.
 */
export const SHORT_MONTH_TEXT_KEYS = declareTranslationKeys([
  "January Abbreviated",
  "February Abbreviated",
  "March Abbreviated",
  "April Abbreviated",
  "May Abbreviated",
  "June Abbreviated",
  "July Abbreviated",
  "August Abbreviated",
  "September Abbreviated",
  "October Abbreviated",
  "November Abbreviated",
  "December Abbreviated",
]);

/** Begins with Sunday, like `Date.getDay()`. */
export const WEEK_DAY_TEXT_KEYS = declareTranslationKeys([
  "Sunday",
  "Monday",
  "Tuesday",
  "Wednesday",
  "Thursday",
  "Friday",
  "Saturday",
]);
/**
 * Begins with Sunday too, unlike the calendar's list below, where Sunday has index 6 instead of 0.
 */
export const SHORT_WEEK_DAY_TEXT_KEYS = declareTranslationKeys([
  "Sunday Abbr",
  "Monday Abbr",
  "Tuesday Abbr",
  "Wednesday Abbr",
  "Thursday Abbr",
  "Friday Abbr",
  "Saturday Abbr",
]);

/** The abbreviations above a calendar's columns, beginning with Monday. */
export const CALENDAR_WEEK_DAY_TEXT_KEYS = declareTranslationKeys([
  "KIV Calendar Abbreviation Monday",
  "KIV Calendar Abbreviation Tuesday",
  "KIV Calendar Abbreviation Wednesday",
  "KIV Calendar Abbreviation Thursday",
  "KIV Calendar Abbreviation Friday",
  "KIV Calendar Abbreviation Saturday",
  "KIV Calendar Abbreviation Sunday",
]);
