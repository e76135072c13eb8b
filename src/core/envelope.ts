import { empty } from "../utilities/emptiness.ts";

/** Every answer of the platform, also the body of a refused exchange. */
export interface ResponseEnvelope<Value = unknown> {
  result?: "OK" | "ERROR" | "EXCEPTION";
  /** Upper-case code, for example `VELQUIN_NOT_LOGGED_IN`. */
  exception?: string;
  /** For the user, already in the user's language; may hold markup written by the clinic. */
  msg?: string;
  return?: Value;
  additional_return?: Record<string, unknown>;
  additional_data?: Record<string, unknown>;
  sessionid?: string;
  auth_mode?: string;
  session?: SessionRecord;
  appleAppLink?: string;
  androidAppLink?: string;
  buttonMsg?: string;
}

/** Limits of the running session, in Unix seconds; an empty value means no such limit. */
export interface SessionRecord {
  idle_expiration?: number | string;
  idle_duration?: number | string;
  absolute_expiration?: number | string;
}

/** A list arrives as a record with `results` or as the bare list. */
export type ListReturn<Item> = { results: Item[] } | Item[];

/** Once an entry has been taken out of a list, the platform writes it as a record by position. */
export const asList = (value: object): unknown =>
  Array.isArray(value) || Object.keys(value).some((key) => !/^\d+$/.test(key)) ? value : Object.values(value);

const LISTS = new Set(
  "results availabilities solutions surcharges refund_cancel_policy bundle bundle_set_info areas activity resource insurance reservation activities downloads notes issues segments_info favorite_resources res_custom_policy resources_langs langs synonyms operator_notices resources_consumerids params".split(
    " ",
  ),
);

/** What pages count and compare with. */
const NUMBERS = new Set(
  "start_date_timestamp start_datetime_timestamp end_datetime_timestamp duration kivBookability".split(" "),
);

/**
 * Every answer is read here once, in place: lists are lists from then on, moments are numbers and ids are texts. Flags and
 * codes keep their form; `empty` and `wholeNumber` read them.
 */
export function readFields(record: object): void {
  const fields = record as Record<string, unknown>;
  for (const name in fields) {
    const value = fields[name];
    if (typeof value === "string") {
      if (value && NUMBERS.has(name) && Number(value) >= 0) fields[name] = Number(value);
    } else if (typeof value === "number") {
      if (name.endsWith("id")) fields[name] = String(value);
    } else if (value && typeof value === "object") {
      if (LISTS.has(name)) fields[name] = asList(value);
      readFields(fields[name] as object);
    }
  }
}

const SETTING_LISTS = new Set(
  "kivPatientBottomBar dropdown values firstTimeUserCarouselImages firstAccessLatestVersionCarouselImages saml2 spidIdpAvailable regions".split(
    " ",
  ),
);

/**
 * The clinic's settings are read once too, after the answer that brought them. An empty list may be anything empty there,
 * and a setting without a value is none.
 */
export function readSettings(settings: object = {}): void {
  const fields = settings as Record<string, unknown>;
  for (const name in fields) {
    if (SETTING_LISTS.has(name)) fields[name] = asList((fields[name] || []) as object);
    if (fields[name] === null) delete fields[name];
    else if (typeof fields[name] === "object") readSettings(fields[name] as object);
  }
}

export const itemsOf = <Item>(list: ListReturn<Item> | undefined): Item[] => {
  const found = asList((list as { results?: Item[] } | undefined)?.results ?? list ?? []);
  return Array.isArray(found) ? found : [];
};

/** A list inside a record comes as a record by position once an entry has been taken out of it, or when it is empty. */
export const entriesOf = <Item>(list: Item[] | null | undefined): Item[] => Object.values(list ?? {});

/** 0/1 as number or text. Of a person or an appointment `empty` reads it; of the clinic's settings `isOn`. */
export type Flag = 0 | 1 | "0" | "1" | "" | boolean | null;

/** Whether a part of a setting is on, in whichever form it arrives; for a whole setting, `KIV.config.isSettingOn`. */
export const isOn = (flag: unknown): boolean => !empty(flag) && String(flag) !== "false";

/** A number that may arrive as a text; read with `wholeNumber`. */
export type Digits = number | string;

export type Id = string | number;

/** Id of a person who has just been created: the platform answers with the bare id, or with a record that holds it. */
export const newPersonId = ({ return: value }: ResponseEnvelope): Id | undefined =>
  value && typeof value === "object" ? (value as { memberid?: Id }).memberid : (value as Id | undefined);
