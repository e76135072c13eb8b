import type { InstanceSettings } from "../../../core/config/instance-settings.ts";
import { formatClockTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { BaseCollection, BaseModel } from "../../../core/requests/base-records.ts";
import { ucFirst } from "../../../shell/capitalize.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { formatTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import type {} from "./settings.ts";

type QueryFields = Record<string, unknown>;

declare module "../../../core/kiv.ts" {
  interface InternalRequests {
    "workingtime:entities": (querystring?: QueryFields) => Promise<Workingtimes>;
    "workingtime:entities:new": () => Workingtimes;
  }
}

/** Hours that the patient can choose, in minutes after midnight. */
export interface WorkingtimeFields {
  id?: string | null;
  title?: string;
  minTime?: number | "";
  maxTime?: number | "";
}

type FormatHours = (from: number, to: number) => string;
type DayDivision = InstanceSettings["dayDivision"];

const HOURS_RANGE_MINUTES = 120;
const MINUTES_PER_DAY = 24 * 60;
const PART_OF_DAY_TRANSLATION_KEYS = declareTranslationKeys({
  morning: "Morning",
  afternoon: "Afternoon",
  evening: "Evening",
});

const createTimeRangeOption = (title: string, minTime: number, maxTime: number) => ({
  id: `${minTime}-${maxTime}`,
  title,
  minTime,
  maxTime,
});

/**
 * Returns the parts of the working day. Leaves out parts that the clinic has not set. Without an evening, the afternoon
 * lasts until the end of the day.
 */
function getPartsOfDay(start: number, end: number, division: DayDivision): WorkingtimeFields[] {
  const getMinutes = (name: keyof DayDivision, edge: "start" | "end") => {
    const minutes = division[name]?.[edge];
    return empty(minutes) ? Number.NaN : Number(minutes);
  };
  const [morningEnd, afternoonStart] = [getMinutes("morning", "end"), getMinutes("afternoon", "start")];
  const [afternoonEnd, eveningStart] = [getMinutes("afternoon", "end"), getMinutes("evening", "start")];
  const endsInEvening = end > eveningStart;
  const afternoonLast = endsInEvening && afternoonEnd ? afternoonEnd : end;
  const createPart = (name: keyof DayDivision, from: number, to: number) =>
    createTimeRangeOption(ucFirst(t(PART_OF_DAY_TRANSLATION_KEYS[name])), from, to);
  return [
    ...(start < morningEnd ? [createPart("morning", start, morningEnd)] : []),
    ...(end > afternoonStart && start < (afternoonEnd || end)
      ? [createPart("afternoon", afternoonStart, afternoonLast)]
      : []),
    ...(endsInEvening ? [createPart("evening", eveningStart, end)] : []),
  ];
}

function createTwoHourRanges(start: number, end: number, formatHours: FormatHours): WorkingtimeFields[] {
  return Array.from({ length: MINUTES_PER_DAY / HOURS_RANGE_MINUTES }, (_, index) => {
    const from = Math.max(start, index * HOURS_RANGE_MINUTES);
    const to = Math.min(end, (index + 1) * HOURS_RANGE_MINUTES);
    return { from, to };
  })
    .filter(({ from, to }) => from < to)
    .map(({ from, to }) => createTimeRangeOption(formatHours(from, to), from, to));
}

/**
 * Returns what a patient can choose on a working day: its parts first, then ranges of two hours. Returns a single item
 * without hours if the doctor does not work on this day.
 */
export function getSelectableHours(
  start: number,
  end: number,
  division?: DayDivision,
  formatHours: FormatHours = (from, to) => `${formatTime(from)} - ${formatTime(to)}`,
): WorkingtimeFields[] {
  if (start === MINUTES_PER_DAY && end === 0) return [{ id: "", title: t("No"), minTime: "", maxTime: "" }];
  const hourRanges = createTwoHourRanges(start, end, formatHours);
  const parts = division ? getPartsOfDay(start, end, division) : [];
  // Leaves out a part of the day if a range has the same hours.
  return [...parts.filter(({ id }) => !hourRanges.some((range) => range.id === id)), ...hourRanges];
}

export const formatHoursRange = (KIV: Kiv, from: number, to: number): string =>
  [from, to].map((minutes) => formatClockTime(KIV, formatTime(minutes))).join(" - ");

export class Workingtime extends BaseModel<WorkingtimeFields> {
  override defaults(): WorkingtimeFields {
    return { id: null, title: "", minTime: "", maxTime: "" };
  }
}

export class Workingtimes extends BaseCollection<Workingtime> {
  override readonly fetch_fn = "search_workingtime";
  override readonly searchPath = "resources/_workingtime";
  override get model() {
    return Workingtime;
  }
  /** Creates the hours to choose from. The platform returns only the start and end of the working day. */
  override specializeParse(response: unknown): WorkingtimeFields[] & Record<string, unknown>[] {
    const { dayStart, dayEnd } = response as { dayStart?: unknown; dayEnd?: unknown };
    const [start, end] = [dayStart, dayEnd].map((minutes) => toInteger(minutes));
    if (start === undefined || end === undefined || Number.isNaN(start + end)) return [];
    const formatHours: FormatHours = (from, to) => formatHoursRange(this.app, from, to);
    return getSelectableHours(start, end, this.app.config.getInstanceConfig("dayDivision"), formatHours) as never;
  }
}

export function registerWorkingTimeRequests(KIV: Kiv): void {
  const createCollection = () => new Workingtimes(undefined, { KIV });
  KIV.reqres.setHandlers({
    "workingtime:entities:new": createCollection,
    "workingtime:entities": async (querystring) => {
      const list = createCollection();
      // Returns an empty list if the request fails.
      await list.fetch(KIV, { querystring }).catch(() => {});
      return list;
    },
  });
}
