import type { InstanceSettings } from "../../../core/config/instance-settings.ts";
import { formatClockTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { BaseCollection, BaseModel } from "../../../core/requests/base-records.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import { ucFirst } from "../../../shell/letter-case.ts";
import { formatTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type {} from "./settings.ts";

type Query = Record<string, unknown>;

declare module "../../../core/kiv.ts" {
  interface Requests {
    "workingtime:entities": (querystring?: Query) => Promise<Workingtimes>;
    "workingtime:entities:new": () => Workingtimes;
  }
}

/** A part of the working day; minutes after midnight. */
export interface WorkingtimeFields {
  id?: string | null;
  title?: string;
  minTime?: number | "";
  maxTime?: number | "";
}

type Write = (from: number, to: number) => string;
type DayDivision = InstanceSettings["dayDivision"];

const WINDOW = 120;
const MIDNIGHT = 24 * 60;
const titles = phraseKeys({ morning: "Morning", afternoon: "Afternoon", evening: "Evening" });

const between = (title: string, minTime: number, maxTime: number) => ({
  id: `${minTime}-${maxTime}`,
  title,
  minTime,
  maxTime,
});

/** A part that the clinic has not set is left out; a missing evening belongs to the afternoon. */
function partsOfDay(start: number, end: number, division: DayDivision): WorkingtimeFields[] {
  const at = (name: keyof DayDivision, edge: "start" | "end") => {
    const minutes = division[name]?.[edge];
    return empty(minutes) ? Number.NaN : Number(minutes);
  };
  const [morningEnd, afternoonStart] = [at("morning", "end"), at("afternoon", "start")];
  const [afternoonEnd, eveningStart] = [at("afternoon", "end"), at("evening", "start")];
  const reachesEvening = end > eveningStart;
  const afternoonLast = reachesEvening && afternoonEnd ? afternoonEnd : end;
  const part = (name: keyof DayDivision, from: number, to: number) => between(ucFirst(t(titles[name])), from, to);
  return [
    ...(start < morningEnd ? [part("morning", start, morningEnd)] : []),
    ...(end > afternoonStart && start < (afternoonEnd || end)
      ? [part("afternoon", afternoonStart, afternoonLast)]
      : []),
    ...(reachesEvening ? [part("evening", eveningStart, end)] : []),
  ];
}

function windows(start: number, end: number, write: Write): WorkingtimeFields[] {
  return Array.from({ length: MIDNIGHT / WINDOW }, (_, position) => {
    const from = Math.max(start, position * WINDOW);
    const to = Math.min(end, (position + 1) * WINDOW);
    return { from, to };
  })
    .filter(({ from, to }) => from < to)
    .map(({ from, to }) => between(write(from, to), from, to));
}

/** The times that a patient can choose on a working day: its parts first, then windows of two hours. */
export function workingTimes(
  start: number,
  end: number,
  division?: DayDivision,
  write: Write = (from, to) => `${formatTime(from)} - ${formatTime(to)}`,
): WorkingtimeFields[] {
  if (start === MIDNIGHT && end === 0) return [{ id: "", title: t("No"), minTime: "", maxTime: "" }];
  const exact = windows(start, end, write);
  const parts = division ? partsOfDay(start, end, division) : [];
  // The same hours are offered once.
  return [...parts.filter(({ id }) => !exact.some((one) => one.id === id)), ...exact];
}

export const hoursText = (KIV: Kiv, from: number, to: number): string =>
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
  /** The platform tells when the day begins and ends. */
  override specializeParse(answer: unknown): WorkingtimeFields[] & Record<string, unknown>[] {
    const { dayStart, dayEnd } = answer as { dayStart?: unknown; dayEnd?: unknown };
    const [start, end] = [dayStart, dayEnd].map((minutes) => wholeNumber(minutes));
    if (start === undefined || end === undefined || Number.isNaN(start + end)) return [];
    const write: Write = (from, to) => hoursText(this.app, from, to);
    return workingTimes(start, end, this.app.config.getInstanceConfig("dayDivision"), write) as never;
  }
}

export function registerWorkingTimes(KIV: Kiv): void {
  const create = () => new Workingtimes(undefined, { KIV });
  KIV.reqres.setHandlers({
    "workingtime:entities:new": create,
    "workingtime:entities": async (querystring) => {
      const list = create();
      // A list that cannot be had is an empty one here.
      await list.fetch(KIV, { querystring }).catch(() => {});
      return list;
    },
  });
}
