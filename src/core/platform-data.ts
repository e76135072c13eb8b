import { empty } from "../utilities/emptiness.ts";

/** A response of the platform, also in the body of a failed request. */
export interface ResponseEnvelope<Value = unknown> {
  result?: "OK" | "ERROR" | "EXCEPTION";
  /** Upper-case code, for example `VELQUIN_NOT_LOGGED_IN`. */
  exception?: string;
  /** A message for the user in the user's language. May contain markup that the clinic has written. */
  msg?: string;
  return?: Value;
  additional_return?: Record<string, unknown>;
  additional_data?: Record<string, unknown>;
  sessionid?: string;
  auth_mode?: string;
  session?: SessionTimeLimits;
  appleAppLink?: string;
  androidAppLink?: string;
  buttonMsg?: string;
}

/** The time limits of the session in Unix seconds. An empty value means no limit. */
export interface SessionTimeLimits {
  idle_expiration?: number | string;
  idle_duration?: number | string;
  absolute_expiration?: number | string;
}

/** A list in a response: an object with `results`, or the list itself. */
export type ResponseList<Item> = { results: Item[] } | Item[];

/**
 * Converts an object with positions as keys into a list. The platform sends such an object when an item was removed
 * from the list. Other values are returned unchanged.
 */
export const convertIndexedObjectToArray = (value: object): unknown =>
  Array.isArray(value) || Object.keys(value).some((key) => !/^\d+$/.test(key)) ? value : Object.values(value);

const LIST_FIELDS = new Set(
  "results availabilities solutions surcharges refund_cancel_policy bundle bundle_set_info areas activity resource insurance reservation activities downloads notes issues segments_info favorite_resources res_custom_policy resources_langs langs synonyms operator_notices resources_consumerids params".split(
    " ",
  ),
);

/** Fields that are converted into numbers, because pages calculate with them. */
const NUMBER_FIELDS = new Set(
  "start_date_timestamp start_datetime_timestamp end_datetime_timestamp duration kivBookability".split(" "),
);

/**
 * Normalizes each response once, in place: lists become arrays, timestamps numbers, and ids texts. Flags and codes keep
 * their form; read them with `empty` and `toInteger`.
 */
export function normalizeResponse(record: object): void {
  const fields = record as Record<string, unknown>;
  for (const name in fields) {
    const value = fields[name];
    if (typeof value === "string") {
      if (value && NUMBER_FIELDS.has(name) && Number(value) >= 0) fields[name] = Number(value);
    } else if (typeof value === "number") {
      if (name.endsWith("id")) fields[name] = String(value);
    } else if (value && typeof value === "object") {
      if (LIST_FIELDS.has(name)) fields[name] = convertIndexedObjectToArray(value);
      normalizeResponse(fields[name] as object);
    }
  }
}

const LIST_SETTINGS = new Set(
  "kivPatientBottomBar dropdown values firstTimeUserCarouselImages firstAccessLatestVersionCarouselImages saml2 spidIdpAvailable regions".split(
    " ",
  ),
);

/**
 * Normalizes the clinic's settings once after the start. An empty list may be any empty value there, and settings
 * without a value are removed.
 */
export function normalizeSettings(settings: object = {}): void {
  const fields = settings as Record<string, unknown>;
  for (const name in fields) {
    if (LIST_SETTINGS.has(name)) fields[name] = convertIndexedObjectToArray((fields[name] || []) as object);
    if (fields[name] === null) delete fields[name];
    else if (typeof fields[name] === "object") normalizeSettings(fields[name] as object);
  }
}

export const getResponseItems = <Item>(list: ResponseList<Item> | undefined): Item[] => {
  const items = convertIndexedObjectToArray((list as { results?: Item[] } | undefined)?.results ?? list ?? []);
  return Array.isArray(items) ? items : [];
};

/**
 * Returns the items of a list inside a record. The platform sends an object with positions as keys if the list is empty
 * or an item was removed.
 */
export const getNestedItems = <Item>(list: Item[] | null | undefined): Item[] => Object.values(list ?? {});

/**
 * A value that is either on or off, in any of the platform's forms. Read flags of a person or appointment with `empty`,
 * and those of a setting with `isFlagOn`.
 */
export type Flag = 0 | 1 | "0" | "1" | "" | boolean | null;

/** Whether a flag inside a setting is on, in all its forms. For a whole setting use `KIV.config.isSettingOn`. */
export const isFlagOn = (flag: unknown): boolean => !empty(flag) && String(flag) !== "false";

/** A number that the platform may send as text. Read it with `toInteger`. */
export type NumericValue = number | string;

export type Id = string | number;

/** Returns the id of a person who was just created. The platform sends the id itself or a record with it. */
export const getCreatedPersonId = ({ return: value }: ResponseEnvelope): Id | undefined =>
  value && typeof value === "object" ? (value as { memberid?: Id }).memberid : (value as Id | undefined);
