import type { Flag, Id } from "../../core/envelope.ts";
import type { Availability, Solution } from "../slot.ts";

export const weekDayKeys = ["day1", "day2", "day3", "day4", "day5", "day6", "day7"] as const;
export type WeekDayKey = (typeof weekDayKeys)[number];

export interface DayUi {
  /** First letters of the day's name. */
  name: string;
  /** Day and month. */
  date: string;
}

export interface WeekDays {
  days: Record<WeekDayKey, DayUi>;
  /** Full date text → its day. */
  fulldays: Record<string, WeekDayKey>;
  /** The day after the seventh. */
  currentDate: Date;
}

/** A start time that can be chosen. The rest is there where the clinic counts twelve hours. */
export interface SlotEntry {
  id: Id;
  startTime: string;
  startTimeFormat?: string;
  endTime?: string;
  endTimeFormat?: string;
}

export interface RowDay {
  dayUi: DayUi;
  slots: SlotEntry[];
  date_timestamp?: number;
  start_date?: string;
  /** The long date. */
  dateFull?: string;
}

/** A doctor, a place, or a doctor at a place, with the free times of seven days. */
export interface WeekRow {
  /** Tells the row from the others, the same in every week. */
  groupKey: string;
  showResource: boolean;
  resourceid?: Id;
  resourceid_areaid?: string;
  resourceName?: string;
  resource_face_img_link?: string;
  resource_cv_link?: string;
  resources_langs: string[];
  resources_avg_review?: number | string;
  resources_privacy_review?: Flag;
  machid?: Id;
  areaid?: Id;
  areaTitle?: string;
  address?: string;
  city?: string;
  area_face_img_link?: string;
  isHiddenArea?: number | string;
  /** As it is printed. */
  distance?: string;
  activityPrice?: number | string | null;
  activityPriceInfo?: string;
  insurance_isHiddenPrice?: number;
  member_name: string;
  days: Record<WeekDayKey, RowDay>;
  date_timestamp?: number;
}

/** The days of a week in which nothing is free. */
export const withoutTimes = (days: WeekRow["days"]): WeekRow["days"] =>
  Object.fromEntries(
    weekDayKeys.map((key) => [key, { dayUi: days[key].dayUi, slots: [] }]),
  ) as unknown as WeekRow["days"];

export interface DayListSlot extends Omit<Availability, "distance"> {
  avlFormattedDate: string;
  resourceArea: string;
  showResource: boolean;
  distance?: string;
}

/** A doctor's slots at one place; the first one carries the details. */
export type DayGroup = [DayListSlot, ...Availability[]];

/** A day of the operator's list. */
export interface OperatorDay {
  timestamp: number;
  date: string;
  start_date: string;
  datas: DayGroup[];
}

/** A list holds rows of one kind: weeks for patients, days for operators, solutions when several are booked together. */
export type SlotRow = WeekRow | OperatorDay | Solution;

export interface ListHeader {
  insurance_title?: string;
  insuranceid?: Id;
  activityTitle?: string;
  typologyTitle?: string;
  start_date?: string;
  insurance_isHiddenResource?: Flag;
  insurance_isHiddenPrice?: Flag | undefined;
  activityPrice?: string | null;
}
