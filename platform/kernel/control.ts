import { fillWeeks } from "../demo/full-weeks.ts";
import { fillHealthRecord } from "../demo/health-records.ts";
import { offerServices } from "../demo/many-services.ts";
import { people } from "../demo/people.ts";
import { beginSearchWith, type SearchEntry } from "../demo/search-entries.ts";
import type { Envelope } from "./answers.ts";
import type { Clinic } from "./clinic.ts";
import type { Fields } from "./fields.ts";

export interface Failure {
  /** Part of the call's label: "users", "POST reservations", "fn=login", "token.php". */
  match: string;
  /** How many such calls fail; default 1, 0 means all until the next reset or empty list. */
  times?: number;
  /** HTTP status; default 500, or 200 when an `answer` is given. */
  status?: number;
  /** Envelope to send, or a text to send as it is (an answer that is not JSON). */
  answer?: Envelope | Fields | string;
  /** Cuts the connection without an answer. */
  drop?: boolean;
}

export interface Control {
  /** Starts the clinic anew; everything else in the same order is applied to the new one. */
  reset?: boolean;
  /** Instance settings (`instance.configs`) to change; null removes one. */
  settings?: Fields;
  /** Other members of the start answer, such as {"dossier": {"integrated": 1}}; null removes one. */
  start?: Fields;
  /** Texts of the app in the clinic's own words, by their keys, such as {"Pay Now": "To the till"}; null: ours again. */
  wording?: Fields;
  /** Fields of people, by their id: {"1001": {"pwd_expired": 1}}. */
  people?: Record<string, Fields>;
  /** Seconds; 0 is no limit. Holds for sessions opened or extended from now on. */
  sessionLimits?: { idle?: number; absolute?: number };
  /** Milliseconds by which every platform call is held back. */
  delay?: number;
  /** Free times that each week holds from now on, whatever is searched; 0 is the clinic's ordinary week. */
  slotLoad?: number;
  /** Services that the clinic offers from now on, at least its own. */
  services?: number;
  /** Documents that Anna's health record holds beside its own. */
  healthDocuments?: number;
  /** What a patient chooses first, with settings to match. */
  searchBy?: SearchEntry;
  /** True opens the search with its newer front end, false with the classic one. */
  newSearch?: boolean;
  /** Adds failures of chosen calls. An empty list ends all of them. */
  fail?: Failure[];
  /** True closes the platform for maintenance, false opens it again. */
  maintenance?: boolean;
  /** The moment that it is from now on (ISO text); the clock goes on from there. Null: the real time. */
  clock?: string | null;
  /** Seconds by which the clock jumps ahead. */
  advance?: number;
}

export const maintenance: Failure = {
  match: "",
  times: 0,
  answer: { result: "EXCEPTION", exception: "VELQUIN_SERVICE_NOT_ALLOWED", msg: "The service is under maintenance." },
};

export interface LoggedCall {
  time: string;
  /** "GET users/1001", "POST fn=login". */
  call: string;
  query: string;
  body: string;
  status: number;
  result: string;
  exception: string;
  msg: string;
  /** The app asked for something that the contract does not know: a fault of the app. */
  mistake: boolean;
}

const names = new Set(
  "reset settings start wording people sessionLimits delay slotLoad services healthDocuments searchBy newSearch fail maintenance clock advance".split(
    " ",
  ),
);

export const unknownControls = (control: object): string[] => Object.keys(control).filter((name) => !names.has(name));

const merge = (target: Fields, changes: Fields = {}) => {
  for (const [name, value] of Object.entries(changes)) {
    if (value === null) delete target[name];
    else target[name] = value;
  }
};

export const applyToClinic = (clinic: Clinic, control: Control): void => {
  if (control.searchBy) beginSearchWith(clinic, control.searchBy);
  if (control.newSearch !== undefined) {
    const newerPages = clinic.settings.enableBetaKivPage as Fields;
    clinic.settings.enableBetaKivPage = { ...newerPages, search: control.newSearch ? 1 : 0 };
  }
  merge(clinic.settings, control.settings);
  merge(clinic.startAnswer, control.start);
  merge(clinic.wording, control.wording);
  Object.assign(clinic.sessionLimits, control.sessionLimits);
  if (control.slotLoad !== undefined) fillWeeks(clinic, control.slotLoad);
  if (control.services !== undefined) offerServices(clinic, control.services);
  if (control.healthDocuments !== undefined) fillHealthRecord(clinic, control.healthDocuments);
  for (const [id, fields] of Object.entries(control.people ?? {})) {
    const person = people(clinic).get(id);
    if (!person) throw new Error(`There is no person with the id "${id}".`);
    Object.assign(person, fields);
  }
};

/** Where the clock stands after an order; nothing when the order leaves it alone. */
export const clockAfter = (control: Control, current: () => Date, real: () => Date): (() => Date) | undefined => {
  const { clock, advance = 0 } = control;
  if (clock === undefined && !advance) return undefined;
  const base = clock === undefined ? current() : clock === null ? real() : new Date(clock);
  if (Number.isNaN(base.getTime())) throw new Error(`"${clock}" is no moment in time.`);
  const shift = base.getTime() + advance * 1000 - real().getTime();
  return () => new Date(real().getTime() + shift);
};

/** The next failure meant for this call; it is used up by being asked for. */
export const takeFailure = (failures: Failure[], label: string): Failure | undefined => {
  const position = failures.findIndex((failure) => label.includes(failure.match));
  const failure = failures[position];
  if (!failure) return undefined;
  if (failure.times !== 0) {
    failure.times = (failure.times ?? 1) - 1;
    if (failure.times < 1) failures.splice(position, 1);
  }
  return failure;
};

export const withoutSecrets = (encoded: string): string =>
  encoded
    .replace(/((?:^|&)[^=&]*password=)[^&]*/g, "$1***")
    .replace(/("[^"]*password"\s*:\s*)"(?:[^"\\]|\\.)*"/g, '$1"***"');
