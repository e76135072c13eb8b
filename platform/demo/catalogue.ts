import type { Clinic } from "../kernel/clinic.ts";
import { defineClinicState } from "../kernel/clinic.ts";
import { type Activity, activities, type Typology, typologies } from "./activities.ts";
import { type Insurance, insurances } from "./insurances.ts";

export type { Insurance } from "./insurances.ts";

export interface Area {
  areaid: string;
  areaTitle: string;
  address: string;
  city: string;
  cp: string;
  province: string;
  latitude: number;
  longitude: number;
  landline: string;
  how_to_arr: string;
}

/** Working hours by weekday (0 is Sunday): location id, hour when the work begins, hour when the work ends. */
export type WeeklyHours = Partial<Record<number, [areaid: string, from: number, to: number]>>;

export interface Doctor {
  resourceid: string;
  resourceName: string;
  title: string;
  typologies: string[];
  /** Ids of the insurances that the doctor accepts, or an empty list if the doctor accepts all of them. */
  insuranceids: string[];
  langs: string[];
  weeklyHours: WeeklyHours;
  avg_review: number;
  cv_text: string;
  notice: string;
  /** 1 for a room or machine. Patients cannot choose it, and see the location instead of a doctor. */
  is_machine: 0 | 1;
  /** Rank of a doctor who pays to be listed first. The highest number comes first; 0 means no rank. */
  score: number;
  /** True if only the front desk can book the last half hour of each day. */
  reservesLastHalfHour: boolean;
  /** Error code for a booking of the day's last slot, as if another system had just booked it. Empty for no error. */
  lastSlotException: string;
  /** Whether patients can join the waiting list for an earlier slot, and whether the box is ticked in advance. */
  waitingList: "" | "offered" | "ticked";
}

const area = (
  areaid: string,
  areaTitle: string,
  address: string,
  [cp, city, province]: [string, string, string],
  [latitude, longitude]: [number, number],
  how_to_arr: string,
): Area => ({
  areaid,
  areaTitle,
  address,
  cp,
  city,
  province,
  latitude,
  longitude,
  how_to_arr,
  landline: province === "Verona" ? "+39 045 555 0100" : "+39 049 555 0200",
});

const areas = [
  area(
    "1",
    "Tre Tigli Centro",
    "Via dei Tigli 3",
    ["37121", "Verona", "Verona"],
    [45.4421, 10.9971],
    "<p>Bus 11 and 13, stop “Tigli”. Parking in the courtyard.</p>",
  ),
  area(
    "2",
    "Tre Tigli Borgo",
    "Viale del Lavoro 48",
    ["37135", "Verona", "Verona"],
    [45.4185, 10.9803],
    "<p>Five minutes on foot from the south car park. Step-free entrance on the left.</p>",
  ),
  area(
    "3",
    "Tre Tigli Padova",
    "Corso Stazione 21",
    ["35131", "Padova", "Padova"],
    [45.4164, 11.8802],
    "<p>Opposite the railway station, second floor, lift.</p>",
  ),
  area(
    "4",
    "Tre Tigli Laboratory",
    "Via dell'Orto 9",
    ["35121", "Padova", "Padova"],
    [45.4071, 11.8865],
    "<p>Entrance from the garden. Blood tests from 7:30.</p>",
  ),
];

export const createDoctor = (
  resourceid: string,
  resourceName: string,
  specialties: string,
  weeklyHours: WeeklyHours,
  otherFields: Partial<Doctor> = {},
): Doctor => ({
  resourceid,
  resourceName,
  title: "Dr.",
  typologies: specialties.split(" "),
  insuranceids: [],
  langs: ["it", "en"],
  weeklyHours,
  avg_review: 88,
  cv_text: "<p>Studied in Padova, with the clinic since it opened.</p>",
  notice: "",
  is_machine: 0,
  score: 0,
  reservesLastHalfHour: false,
  lastSlotException: "",
  waitingList: "",
  ...otherFields,
});

/** Doctors who can sign in have the same id as their user. */
const doctors = [
  createDoctor(
    "301",
    "Dr. Elena Marchetti",
    "10 20",
    { 1: ["1", 9, 13], 2: ["1", 14, 18], 4: ["3", 9, 13] },
    { reservesLastHalfHour: true, waitingList: "offered" },
  ),
  createDoctor(
    "302",
    "Dr. Paolo Ferrante",
    "20",
    { 1: ["2", 9, 17], 3: ["1", 9, 13], 5: ["2", 9, 13] },
    { avg_review: 94, score: 90, reservesLastHalfHour: true, waitingList: "ticked" },
  ),
  createDoctor(
    "303",
    "Dr. Sofia Lindqvist",
    "30",
    { 2: ["1", 9, 13], 3: ["3", 9, 17], 5: ["1", 9, 13] },
    {
      langs: ["it", "en", "sv"],
      notice: "<p>Please remove make-up and nail varnish before a skin check.</p>",
    },
  ),
  createDoctor("304", "Dr. Marco Bellini", "40", {
    1: ["1", 8, 14],
    2: ["2", 8, 14],
    3: ["3", 8, 14],
    4: ["1", 14, 19],
  }),
  createDoctor(
    "305",
    "Dr. Amina Haddad",
    "50",
    { 1: ["3", 9, 13], 3: ["2", 9, 17], 4: ["2", 9, 13] },
    { langs: ["it", "fr"] },
  ),
  createDoctor("306", "Dr. Giulia Conti", "10 90", {
    1: ["1", 8, 12],
    2: ["1", 8, 12],
    3: ["1", 14, 18],
    5: ["1", 8, 12],
  }),
  createDoctor("307", "Dr. Tomás Herrera", "60", { 2: ["3", 9, 17], 4: ["1", 9, 17] }, { langs: ["it", "es", "en"] }),
  createDoctor(
    "308",
    "Chiara Pavan",
    "70",
    { 1: ["2", 9, 18], 2: ["2", 9, 18], 4: ["3", 9, 18] },
    { title: "Physiotherapist", lastSlotException: "MEMBER_RESERVATION_CONFLICT_ERROR" },
  ),
  createDoctor(
    "309",
    "Dr. Luca Moretti",
    "10 20",
    { 5: ["3", 9, 17], 6: ["1", 8, 12] },
    { avg_review: 79, lastSlotException: "VELQUIN_RESERVATION_RED_SEMAPHORE" },
  ),
  createDoctor(
    "310",
    "Dr. Irene Santi",
    "30 50",
    { 1: ["1", 14, 19], 5: ["3", 9, 13] },
    { score: 60, lastSlotException: "PROVIDER_RESERVATION_CONFLICT_ERROR" },
  ),
  createDoctor(
    "320",
    "Blood test room",
    "80",
    { 1: ["4", 7, 11], 2: ["4", 7, 11], 3: ["4", 7, 11], 4: ["4", 7, 11], 5: ["4", 7, 11], 6: ["1", 8, 11] },
    { is_machine: 1, title: "", cv_text: "" },
  ),
];

export interface Catalogue {
  areas: Area[];
  doctors: Doctor[];
  insurances: Insurance[];
  typologies: Typology[];
  activities: Activity[];
  /** Unix seconds when the catalogue was created. The app deletes its cached lists when this value changes. */
  stamp: number;
}

export const catalogue: (clinic: Clinic) => Catalogue = defineClinicState((clinic) => ({
  ...structuredClone({ areas, doctors, insurances, typologies, activities }),
  stamp: clinic.unixSeconds(),
}));

export const acceptsInsurance = ({ insuranceids }: Doctor, { insuranceid }: Insurance): boolean =>
  !insuranceids.length || insuranceids.includes(insuranceid);

export const getDoctorsForService = ({ doctors: all }: Catalogue, activity: Activity): Doctor[] =>
  all.filter((doctor) => doctor.typologies.includes(activity.typologyid));
