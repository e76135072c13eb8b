/*
 * Supplies the texts and values that templates insert. Some helpers read the template's data
 * directly, the others take arguments and use the given KIV for settings, translations and date
 * formats. The latter are built in three groups and merged into one flat object, so names must be
 * unique across the groups. Several return undefined when there is nothing to show, which renders
 * as an empty text.
 */
import { templateEngine } from "../../framework/templates.ts";
import { t } from "../../translations/translator.ts";
import { getCreditCardIconClass } from "../../utilities/credit-cards.ts";
import { empty } from "../../utilities/emptiness.ts";
import { upperCaseFirstLetterEveryWord } from "../../utilities/text.ts";
import { formatLongDateFromTimestamp } from "../formats/date-helpers.ts";
import {
  dateObjToHumanDate,
  dateObjToHumanDateTime,
  humanDateLongFormat,
  humanDateToDateObjDate,
  humanDateToDateObjYear,
} from "../formats/human-dates.ts";
import { translateIDType } from "../formats/identity-documents.ts";
import type { Kiv } from "../kiv.ts";
import { evaluateCalculation } from "./template-comparison.ts";

/** The fields of the template's data that helpers without arguments read. */
export interface TemplateData {
  /**
   * Seconds since 1970, as a number or a text of digits.
   */
  start_date_timestamp?: number | string;
  webTitle?: string;
  areaTitle?: string;
  city?: string;
  activity_web_title?: string;
  activityTitle?: string;
}

/**
 * A date needs milliseconds, hence the factor 1000. A missing timestamp gives an invalid date,
 * whose year and day are NaN.
 */
const getStartDate = ({ start_date_timestamp }: TemplateData) => new Date(Number(start_date_timestamp) * 1000);
const getAreaTitle = ({ webTitle, areaTitle }: TemplateData) => webTitle || areaTitle || "";

export const DATA_HELPERS = {
  // Reads the date in UTC, so the result does not depend on the browser's time zone.
  start_date_year: (data: TemplateData) => getStartDate(data).getUTCFullYear(),
  // Takes the last two digits: 2024 becomes "24".
  start_date_year_abbr: (data: TemplateData) => String(getStartDate(data).getUTCFullYear()).slice(-2),
  start_date_day: (data: TemplateData) => getStartDate(data).getUTCDate(),
  formattedAreaTitle: getAreaTitle,
  // "Centre" with the city "san REMO" gives "Centre - San Remo". Without a city the dash is
  // omitted too.
  formattedAreaTitleWidget: (data: TemplateData) =>
    getAreaTitle(data) + (data.city ? ` - ${upperCaseFirstLetterEveryWord(data.city)}` : ""),
  getActivityTitle: (data: TemplateData) => data.activity_web_title || data.activityTitle || "",
};

const SETTING_PREFIX = "conf:";

const createSettingHelpers = (KIV: Kiv) => ({
  currencySymbol: () => KIV.config.getCurrencySymbol(),
  hostname: () => KIV.config.get("hostname"),
  dbName: () => KIV.getDbName(),
  lang: () => KIV.config.get("lang"),
  // The browser's value ends with a colon: "https:" becomes "https".
  protocol: () => location.protocol.replace(":", ""),
  rightProtocol: () => KIV.config.getRightProtocol(),
  // A setting of "0" counts as empty, so the fallback also replaces a flag that is switched off.
  // Without a fallback nothing is shown.
  configValue(name: string, fallback?: unknown) {
    const value = KIV.config.getInstanceConfig(name);
    return empty(value) ? fallback : value;
  },
  getConfigConstant: (name: keyof Kiv["constants"]) => KIV.constants[name],
  getImgPath: () => KIV.config.getKivImageBaseUrl(),
  formatFaceImg: (address?: string) => address || `${KIV.config.getKivImageBaseUrl()}/sagoma.jpg`,
  formatLocationImg: (address?: string) => address || `${KIV.config.getKivImageBaseUrl()}/default-img-location.jpg`,
  // Lets a template call a KIV method by its name with at most one argument. `call` keeps KIV as
  // `this`, which methods need to reach their own fields.
  KIVFunction: (member: string, argument?: unknown) =>
    (Reflect.get(KIV, member) as (argument?: unknown) => unknown).call(KIV, argument),
  getMenuPageTitle: (page: string, fallback: string) => KIV.TM.getMenuPageTitle(page, fallback),
  getMenuPageCustomValue: (page: string, name: string) => KIV.TM.getMenuPageCustomValue(page, name),
  getMenuPageUrl: (page: string) => KIV.TM.getMenuPageUrl(page),
});

const createTextHelpers = (KIV: Kiv) => ({
  /** A parameter such as "conf:adminPhone" is replaced by that setting. */
  translate: (key: string, ...parameters: unknown[]) =>
    t(
      key,
      parameters.map((parameter) =>
        String(parameter).startsWith(SETTING_PREFIX)
          ? KIV.config.getInstanceConfig(String(parameter).slice(SETTING_PREFIX.length))
          : parameter,
      ),
      true,
    ),
  translateIDType: (code?: string | number) => translateIDType(KIV, code),
  ucFirst: (text?: string) => KIV.TM.ucFirstAll(text),
  // A missing list gives undefined instead of an error. The list "a", "b" becomes "a,b", or "a-b"
  // with a dash as the separator.
  arrayToStringWithJoiner: (list?: readonly unknown[], separator = ",") => list?.join(separator),
  math: evaluateCalculation,
  // "Parking__icon.png" gives "Parking" here and "icon.png" in the next helper. A text without the
  // separator is returned whole by both.
  getTagFromTagImg: (tag = "") => tag.split("__")[0],
  getImgFromTagImg: (tag = "") => tag.split("__")[1] ?? tag,
  // Uses another separator than the two helpers above, and keeps the part before it.
  splitTagFromImgToHTML: (tag = "") => tag.split("##")[0],
  convertBR(text?: unknown) {
    // Escapes before the line breaks are inserted; in the opposite order the `<br>` tags would be
    // escaped as well.
    const escaped = empty(text) ? "" : templateEngine.Utils.escapeExpression(String(text));
    // "\r\n" comes first in the pattern, so that a Windows line break gives one `<br>` and not
    // two. `SafeString` stops the engine from escaping the result again.
    return new templateEngine.SafeString(escaped.replace(/\r\n|\r|\n/g, "<br>"));
  },
  getCreditCardIcon: getCreditCardIconClass,
  creditCardStars: () => "**** **** **** ",
  onlyNumberInput: () => NUMBER_KEYS_SCRIPT,
});

/**
 * A script for an input's `onkeydown`. Allows digits, Enter, Tab, Backspace, Delete, Home, End, the arrow keys except
 * Down, and all keys with Ctrl, Alt or ⌘.
 */
const NUMBER_KEYS_SCRIPT =
  "return event.ctrlKey || event.altKey || event.metaKey || event.keyCode == 13 || (event.keyCode > 47 && event.keyCode < 58 && !event.shiftKey)" +
  " || (event.keyCode > 95 && event.keyCode < 106) || event.keyCode == 8 || event.keyCode == 9" +
  " || (event.keyCode > 34 && event.keyCode < 40) || event.keyCode == 46";

/**
 * The order matters, because `formatDate` finds a name by the month's number minus one.
 */
const ITALIAN_MONTHS = [
  "Gennaio",
  "Febbraio",
  "Marzo",
  "Aprile",
  "Maggio",
  "Giugno",
  "Luglio",
  "Agosto",
  "Settembre",
  "Ottobre",
  "Novembre",
  "Dicembre",
];

const createDateHelpers = (KIV: Kiv) => ({
  // Expects day, month and year separated by slashes. For "05/03/2024", kind 0 gives "05 Mar" and
  // kind 1 gives "05 Marzo 2024"; other kinds give undefined.
  formatDate(text?: string, kind?: number) {
    const [day, month, year] = (text || "").split("/");
    // An empty text has no month, so the index is NaN and no name is found. Month 0 or 13 ends in
    // the same way.
    const name = ITALIAN_MONTHS[Number(month) - 1];
    if (!name) return undefined;
    if (Number(kind) === 0) return `${day} ${name.slice(0, 3)}`;
    return Number(kind) === 1 ? `${day} ${name} ${year}` : undefined;
  },
  // The weekday and the month come from the template, while the day and the year are taken out of
  // the date.
  humanDateLongFormat: (weekDay: string, date: string, month: string) =>
    humanDateLongFormat(KIV, weekDay, humanDateToDateObjDate(KIV, date), month, humanDateToDateObjYear(KIV, date)),
  getLongDateFromTimestamp: (seconds: number) => formatLongDateFromTimestamp(KIV, Number(seconds)),
  humanDateToDateObjDate: (date: string) => humanDateToDateObjDate(KIV, date),
  humanDateToDateObjYear: (date: string) => humanDateToDateObjYear(KIV, date),
  // Templates may pass the seconds as text, so they are converted to a number before the change to
  // milliseconds.
  unixToHumanDate: (seconds: number) => dateObjToHumanDate(KIV, new Date(Number(seconds) * 1000)),
  unixToHumanDateTime: (seconds: number) => dateObjToHumanDateTime(KIV, new Date(Number(seconds) * 1000)),
});

/** Helpers that return a text or value. The template escapes it, except the markup of `convertBR`. */
export const createValueHelpers = (KIV: Kiv) => ({
  ...createSettingHelpers(KIV),
  ...createTextHelpers(KIV),
  ...createDateHelpers(KIV),
});
