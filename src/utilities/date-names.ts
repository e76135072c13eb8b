import { phraseKeys } from "../phrases/translator.ts";

export const MONTHS = phraseKeys([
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
export const SHORT_MONTHS = phraseKeys([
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

/** From Sunday on, as dates count them. */
export const WEEK_DAYS = phraseKeys(["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"]);
export const SHORT_WEEK_DAYS = phraseKeys([
  "Sunday Abbr",
  "Monday Abbr",
  "Tuesday Abbr",
  "Wednesday Abbr",
  "Thursday Abbr",
  "Friday Abbr",
  "Saturday Abbr",
]);

/** The one or two letters over a calendar's columns, which begin with Monday. */
export const CALENDAR_WEEK_DAYS = phraseKeys([
  "KIV Calendar Abbreviation Monday",
  "KIV Calendar Abbreviation Tuesday",
  "KIV Calendar Abbreviation Wednesday",
  "KIV Calendar Abbreviation Thursday",
  "KIV Calendar Abbreviation Friday",
  "KIV Calendar Abbreviation Saturday",
  "KIV Calendar Abbreviation Sunday",
]);
