import { type FirstSearchCriterion, setFirstSearchCriterion } from "../demo/first-search-criterion.ts";
import { setServiceCount } from "../demo/generated-services.ts";
import { setSlotsPerWeek } from "../demo/generated-slots.ts";
import { setGeneratedDocumentCount } from "../demo/health-records.ts";
import { people } from "../demo/people.ts";
import type { Clinic } from "./clinic.ts";
import { type Convention, switchConventions } from "./conventions.ts";
import type { Fields } from "./fields.ts";
import type { Envelope } from "./responses.ts";

export interface Failure {
  /** Part of the call's label, such as "users", "POST reservations", "fn=login" or "token.php". */
  match: string;
  /** Number of matching calls that fail; default 1. 0 fails all of them until a reset or an empty `fail` list. */
  times?: number;
  /**
   * HTTP status; default 500, or 200 when an `answer` is given. The providers' scripts and pages always fail with 503,
   * and ignore `answer` and `drop`.
   */
  status?: number;
  /** Response to send: an object, or a text that is sent unchanged, for example invalid JSON. */
  answer?: Envelope | Fields | string;
  /** Closes the connection without a response. */
  drop?: boolean;
}

export interface ControlRequest {
  /**
   * Replaces the clinic by a new one, and removes the delay, the failures and the log. The other members of this
   * control request then apply to the new clinic.
   */
  reset?: boolean;
  /** Instance settings (`instance.configs`) to change; null removes one. */
  settings?: Fields;
  /**
   * Other fields of the start response to replace, such as {"dossier": {"integrated": 1}}. Null restores the normal
   * value.
   */
  start?: Fields;
  /**
   * The clinic's own wording of the app's texts, by translation key: {"Pay Now": "To the till"}. Null restores the
   * app's text.
   */
  wording?: Fields;
  /** Fields of people to change, by the person's id: {"1001": {"pwd_expired": 1}}. */
  people?: Record<string, Fields>;
  /** Seconds until a session expires; 0 means no limit. Applies to sessions that are opened or extended later. */
  sessionLimits?: { idle?: number; absolute?: number };
  /** True lets the platform set and delete the session cookie itself, and hides it from scripts. */
  setsSessionCookie?: boolean;
  /** Delay of every platform call, and of the providers' scripts and pages, in milliseconds. */
  delay?: number;
  /**
   * Number of free slots in each week, for searches without a doctor or location. 0 restores the clinic's normal slots.
   */
  slotLoad?: number;
  /**
   * Number of services that the clinic offers, for performance measurements. Adds generated services to the normal
   * ones, which are never removed.
   */
  services?: number;
  /** Number of additional documents in Anna's health record. */
  healthDocuments?: number;
  /** What a patient chooses first in the search. Changes the clinic's settings to match. */
  searchBy?: FirstSearchCriterion;
  /** True shows the newer search page, false the classic one. */
  newSearch?: boolean;
  /**
   * Switches off what the platform offers beyond the required API, by its name in `conventions.ts`:
   * {"appointmentDocuments": false}. True offers it again.
   */
  conventions?: Partial<Record<Convention, boolean>>;
  /** Adds simulated failures of matching calls. An empty list removes all of them, but does not end `maintenance`. */
  fail?: Failure[];
  /** True closes the platform for maintenance, false opens it again. */
  maintenance?: boolean;
  /** Sets the clock to this moment (ISO text), from which it runs on. Null restores the real time. */
  clock?: string | null;
  /** Moves the clock forward by this many seconds. */
  advance?: number;
}

export const maintenance: Failure = {
  match: "",
  times: 0,
  answer: { result: "EXCEPTION", exception: "VELQUIN_SERVICE_NOT_ALLOWED", msg: "The service is under maintenance." },
};

export interface LoggedCall {
  time: string;
  /** The call's label: "GET users/1001" or "POST fn=login". */
  call: string;
  query: string;
  body: string;
  status: number;
  result: string;
  exception: string;
  msg: string;
  /**
   * True if the app has sent a request that the platform's API does not allow, or if the platform itself has crashed.
   */
  mistake: boolean;
}

const controlNames = new Set(
  "reset settings start wording people sessionLimits setsSessionCookie delay slotLoad services healthDocuments searchBy newSearch conventions fail maintenance clock advance".split(
    " ",
  ),
);

export const getUnknownControls = (control: object): string[] =>
  Object.keys(control).filter((name) => !controlNames.has(name));

const applyFieldChanges = (target: Fields, changes: Fields = {}) => {
  for (const [name, value] of Object.entries(changes)) {
    if (value === null) delete target[name];
    else target[name] = value;
  }
};

export const applyControl = (clinic: Clinic, control: ControlRequest): void => {
  if (control.searchBy) setFirstSearchCriterion(clinic, control.searchBy);
  if (control.newSearch !== undefined) {
    const newerPages = clinic.settings.enableBetaKivPage as Fields;
    clinic.settings.enableBetaKivPage = { ...newerPages, search: control.newSearch ? 1 : 0 };
  }
  applyFieldChanges(clinic.settings, control.settings);
  applyFieldChanges(clinic.startResponseOverrides, control.start);
  applyFieldChanges(clinic.textOverrides, control.wording);
  Object.assign(clinic.sessionLimits, control.sessionLimits);
  clinic.setsSessionCookie = control.setsSessionCookie ?? clinic.setsSessionCookie;
  if (control.conventions) switchConventions(clinic, control.conventions);
  if (control.slotLoad !== undefined) setSlotsPerWeek(clinic, control.slotLoad);
  if (control.services !== undefined) setServiceCount(clinic, control.services);
  if (control.healthDocuments !== undefined) setGeneratedDocumentCount(clinic, control.healthDocuments);
  for (const [id, fields] of Object.entries(control.people ?? {})) {
    const person = people(clinic).get(id);
    if (!person) throw new Error(`There is no person with the id "${id}".`);
    Object.assign(person, fields);
  }
};

/**
 * Returns the clock with the time that a control request sets, or undefined if the request does not change the time.
 */
export const getAdjustedClock = (
  control: ControlRequest,
  currentClock: () => Date,
  realClock: () => Date,
): (() => Date) | undefined => {
  const { clock, advance = 0 } = control;
  if (clock === undefined && !advance) return undefined;
  const baseTime = clock === undefined ? currentClock() : clock === null ? realClock() : new Date(clock);
  if (Number.isNaN(baseTime.getTime())) throw new Error(`"${clock}" is no moment in time.`);
  const offsetMs = baseTime.getTime() + advance * 1000 - realClock().getTime();
  return () => new Date(realClock().getTime() + offsetMs);
};

/** Returns the first simulated failure that matches this call, and removes the failure after its last use. */
export const takeMatchingFailure = (failures: Failure[], label: string): Failure | undefined => {
  const position = failures.findIndex((failure) => label.includes(failure.match));
  const failure = failures[position];
  if (!failure) return undefined;
  if (failure.times !== 0) {
    failure.times = (failure.times ?? 1) - 1;
    if (failure.times < 1) failures.splice(position, 1);
  }
  return failure;
};

export const maskPasswords = (encoded: string): string =>
  encoded
    .replace(/((?:^|&)[^=&]*password=)[^&]*/g, "$1***")
    .replace(/("[^"]*password"\s*:\s*)"(?:[^"\\]|\\.)*"/g, '$1"***"');
