import { randomBytes } from "node:crypto";
import { type Settings, settings } from "../demo/settings.ts";
import type { Fields } from "./fields.ts";
import { type DateFormat, dateText, parseDate, type WallSeconds, wallSeconds } from "./time.ts";

/** One run of the demo clinic: its clock, its settings and, through `perClinic`, everything that happened in it. */
export interface Clinic {
  readonly dbName: string;
  /** Address of this server, as in "localhost:8080". */
  readonly host: string;
  readonly settings: Settings;
  /** Members of the start answer that differ from what it says by itself. */
  readonly startAnswer: Fields;
  /** Texts of the app that this clinic words itself, by their keys. */
  readonly wording: Fields;
  /** Seconds until a session ends by itself; 0 means no such limit. */
  readonly sessionLimits: { idle: number; absolute: number };
  /** Free times that each week holds, for measurements; 0 leaves them to the doctors' hours. */
  slotLoad: number;
  now(): Date;
  unix(): number;
  wall(): WallSeconds;
  setClock(now: () => Date): void;
  newId(): string;
  newSecret(): string;
  date(wall: WallSeconds): string;
  parseDate(text: string): WallSeconds | undefined;
}

export const createClinic = (host: string, clock: () => Date): Clinic => {
  let now = clock;
  let lastId = 50_000;
  const clinicSettings = structuredClone(settings);
  const format = () => clinicSettings.dateFormat as DateFormat;
  return {
    dbName: "demo",
    host,
    settings: clinicSettings,
    startAnswer: {},
    wording: {},
    sessionLimits: { idle: 3600, absolute: 8 * 3600 },
    slotLoad: 0,
    now: () => now(),
    unix: () => Math.floor(now().getTime() / 1000),
    wall: () => wallSeconds(now(), String(clinicSettings.timeZone)),
    setClock: (next) => {
      now = next;
    },
    newId: () => String(++lastId),
    newSecret: () => randomBytes(16).toString("hex"),
    date: (wall) => dateText(wall, format()),
    parseDate: (text) => parseDate(text, format()),
  };
};

/**
 * State of one resource: `const notes = perClinic(() => new Map())`, then `notes(clinic)`.
 * It starts from its seed in every new clinic, so a reset or a second server never sees another one's records.
 */
export const perClinic = <State>(seed: (clinic: Clinic) => State): ((clinic: Clinic) => State) => {
  const states = new WeakMap<Clinic, { state: State }>();
  return (clinic) => {
    const kept = states.get(clinic) ?? { state: seed(clinic) };
    states.set(clinic, kept);
    return kept.state;
  };
};
