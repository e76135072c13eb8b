import type { Flag, Id } from "../../core/platform-data.ts";
import type { Availability, Solution } from "../slot.ts";

export const dayColumnKeys = ["day1", "day2", "day3", "day4", "day5", "day6", "day7"] as const;
export type DayColumnKey = (typeof dayColumnKeys)[number];

export interface DayLabel {
  /** The short name of the day. */
  name: string;
  /** Day and month. */
  date: string;
}

export interface DayColumns {
  days: Record<DayColumnKey, DayLabel>;
  /** Key: the full date. Value: `day1` to `day7`. */
  fulldays: Record<string, DayColumnKey>;
  /** The day after these seven days. */
  currentDate: Date;
}

/** A slot in the week table. The optional fields are set if the clinic uses the twelve-hour clock. */
export interface WeekTableSlot {
  id: Id;
  startTime: string;
  startTimeFormat?: string;
  endTime?: string;
  endTimeFormat?: string;
}

export interface RowDay {
  dayUi: DayLabel;
  slots: WeekTableSlot[];
  date_timestamp?: number;
  start_date?: string;
  /** The date in words, such as "Wednesday 4 February 2026". */
  dateFull?: string;
}

/** A row of the week table: a doctor, a location, or a doctor at a location, with the slots of seven days. */
export interface WeekRow {
  /** Identifies the row. Stays the same in every week. */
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
  /** The formatted distance to the location. */
  distance?: string;
  activityPrice?: number | string | null;
  activityPriceInfo?: string;
  insurance_isHiddenPrice?: number;
  /** Missing if the slots have different insurances. */
  insuranceid?: Id;
  insurance_title?: string;
  member_name: string;
  days: Record<DayColumnKey, RowDay>;
  date_timestamp?: number;
}

/** Keeps only the labels of the days. */
export const omitSlotsFromDays = (days: WeekRow["days"]): WeekRow["days"] =>
  Object.fromEntries(
    dayColumnKeys.map((key) => [key, { dayUi: days[key].dayUi, slots: [] }]),
  ) as unknown as WeekRow["days"];

export interface DayListSlot extends Omit<Availability, "distance"> {
  avlFormattedDate: string;
  resourceArea: string;
  showResource: boolean;
  distance?: string;
}

/**
 * The slots of one doctor at one location on one day. The first slot also contains the details of the group, such as
 * the formatted date.
 */
export type DoctorDaySlots = [DayListSlot, ...Availability[]];

export interface StaffListDay {
  timestamp: number;
  date: string;
  start_date: string;
  datas: DoctorDaySlots[];
}

/**
 * All rows of a list are of the same kind: weeks for patients, days for staff, or solutions if several appointments are
 * booked together.
 */
export type SlotRow = WeekRow | StaffListDay | Solution;

export interface SlotListHeader {
  insurance_title?: string;
  insuranceid?: Id;
  activityTitle?: string;
  typologyTitle?: string;
  start_date?: string;
  insurance_isHiddenResource?: Flag;
  insurance_isHiddenPrice?: Flag | undefined;
  activityPrice?: string | null;
}
