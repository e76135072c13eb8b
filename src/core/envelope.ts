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

export const itemsOf = <Item>(list: ListReturn<Item> | undefined): Item[] =>
  (Array.isArray(list) ? list : list?.results) ?? [];

/** A list inside a record comes as a record by position once an entry has been taken out of it, or when it is empty. */
export const entriesOf = <Item>(list: Item[] | null | undefined): Item[] => Object.values(list ?? {});

/** 0/1 as number or text; read with the shared emptiness test. */
export type Flag = 0 | 1 | "0" | "1" | "" | boolean | null;

export type Id = string | number;

/** Id of a person who has just been created: the platform answers with the bare id, or with a record that holds it. */
export const newPersonId = ({ return: value }: ResponseEnvelope): Id | undefined =>
  value && typeof value === "object" ? (value as { memberid?: Id }).memberid : (value as Id | undefined);
