import { randomBytes } from "node:crypto";
import { type ClinicSettings, initialSettings } from "../demo/settings.ts";
import type { Convention } from "./conventions.ts";
import type { Fields } from "./fields.ts";
import { type DateFormat, formatDate, parseDate, toWallSeconds, type WallSeconds } from "./time.ts";

/**
 * Clock and settings of the demo clinic. A reset replaces them by a new clinic. `defineClinicState` attaches all other
 * data to a clinic.
 */
export interface Clinic {
  readonly dbName: string;
  /** Host and port of this server, such as "localhost:8080". */
  readonly host: string;
  readonly settings: ClinicSettings;
  /** Fields that replace those of the normal start response. */
  readonly startResponseOverrides: Fields;
  /** The clinic's own wording of the app's texts, by translation key. */
  readonly textOverrides: Fields;
  /**
   * Seconds until a session expires: `idle` since the last page load or extension, `absolute` since the sign-in. 0
   * means no limit.
   */
  readonly sessionLimits: { idle: number; absolute: number };
  /**
   * Whether the platform sets and deletes the session cookie itself, and hides it from scripts. Otherwise only the app
   * sets the cookie.
   */
  setsSessionCookie: boolean;
  /** Conventions that this platform does not offer. */
  readonly disabledConventions: Set<Convention>;
  /**
   * Number of free slots in each week, for performance measurements. With 0, the slots are calculated from the doctors'
   * working hours.
   */
  slotsPerWeek: number;
  now(): Date;
  unixSeconds(): number;
  wallSeconds(): WallSeconds;
  setClock(now: () => Date): void;
  newId(): string;
  newSecret(): string;
  date(wallTime: WallSeconds): string;
  parseDate(text: string): WallSeconds | undefined;
}

export const createClinic = (host: string, clock: () => Date): Clinic => {
  let currentClock = clock;
  let lastId = 50_000;
  const clinicSettings = structuredClone(initialSettings);
  const getDateFormat = () => clinicSettings.dateFormat as DateFormat;
  return {
    dbName: "demo",
    host,
    settings: clinicSettings,
    startResponseOverrides: {},
    textOverrides: {},
    sessionLimits: { idle: 3600, absolute: 8 * 3600 },
    setsSessionCookie: false,
    disabledConventions: new Set(),
    slotsPerWeek: 0,
    now: () => currentClock(),
    unixSeconds: () => Math.floor(currentClock().getTime() / 1000),
    wallSeconds: () => toWallSeconds(currentClock(), String(clinicSettings.timeZone)),
    setClock: (nextClock) => {
      currentClock = nextClock;
    },
    newId: () => String(++lastId),
    newSecret: () => randomBytes(16).toString("hex"),
    date: (wallTime) => formatDate(wallTime, getDateFormat()),
    parseDate: (text) => parseDate(text, getDateFormat()),
  };
};

/**
 * Returns a function that returns a clinic's own records: `const notes = defineClinicState(() => new Map())`, then
 * `notes(clinic)`. Every new clinic starts with the initial records, so a reset or a second server never sees old ones.
 */
export const defineClinicState = <State>(
  createInitialState: (clinic: Clinic) => State,
): ((clinic: Clinic) => State) => {
  const states = new WeakMap<Clinic, { state: State }>();
  return (clinic) => {
    const entry = states.get(clinic) ?? { state: createInitialState(clinic) };
    states.set(clinic, entry);
    return entry.state;
  };
};
