import type { Envelope } from "./answers.ts";
import { type Fields, isRecord } from "./fields.ts";

/**
 * The contract lets a flag arrive as a number or a text, and be null or missing when it is off; what is empty may be
 * null. Which one it is depends on the record, so that each of them is met and nothing changes from run to run.
 */
const manners = ["numbers", "texts", "missing", "null"] as const;

type Manner = (typeof manners)[number];

const mannerOf = (id: string): Manner => manners[Number.parseInt(id, 10) % manners.length] ?? "numbers";

const words = (names: string) => names.split(/\s+/).filter(Boolean);

interface Names {
  /** 0, 1 and further numbers that mean something; 0 is off. */
  flags: string;
  /** May be missing when there is nothing to say. */
  optional: string;
}

export const inItsManner = ({ flags, optional }: Names) => {
  const [isFlag, isOptional] = [new Set(words(flags)), new Set(words(optional))];
  return (id: string, record: Fields): Fields => {
    const manner = mannerOf(id);
    const changed = ([name, value]: [string, unknown]): [string, unknown][] => {
      const isOff = isFlag.has(name) && value === 0;
      const isBlank = value === "" || value === null || value === undefined;
      if (manner === "texts" && isFlag.has(name) && value !== null) return [[name, String(value)]];
      if (manner === "missing" && (isOff || (isBlank && isOptional.has(name)))) return [];
      if (manner === "null" && (isOff || isBlank)) return [[name, null]];
      return [[name, value]];
    };
    return Object.fromEntries(Object.entries(record).flatMap(changed));
  };
};

const yes = [1, "1", true, "true"];
const no = [0, "0", "", null, false, undefined];

/** They say yes or no and nothing else, and a missing one says no. */
const isFlag =
  /^(is_(cancellable|reschedulable|machine|expired|(on|sso|saml|spid).*|(operator_)?(kiv_)?allowed.*)|.*[hH]idden.*|isAuxiliary|isActivityWebTitle|show(Notices|Checkin.*(Page|App))|kivClients.*|(?!deferred_cancel).*_?(disabled|enabled)|reserved|resource_is_machine|resources_privacy_review|fallbacked|expired|onetime)$/;

/** Tells records apart, the same in every run. */
const numberOf = (record: Fields, position: number): number => {
  const [, id] = Object.entries(record).find(([name, value]) => name.endsWith("id") && Number(value) > 0) ?? [];
  return Math.floor(Number(id ?? 0)) + Math.floor(position / 2);
};

/** Half of all lists have lost an entry on the way here, and keep the positions of the others. */
const writtenList = (list: unknown[]): unknown => {
  const items = list.map(written);
  if (items.length % 2 === 0) return items;
  const isFirstLost = items.length === 1;
  return Object.fromEntries(items.map((item, position) => [position + Number(isFirstLost || position > 0), item]));
};

const writtenField = (name: string, value: unknown, form: number): unknown => {
  const isYesOrNo = ["0", "1"].includes(String(value)) && isFlag.test(name);
  if (isYesOrNo) {
    const forms = Number(value) ? yes : no;
    return forms[(form + name.length) % forms.length];
  }
  const isId = name.endsWith("id") && typeof value === "string" && /^[1-9]\d{0,8}$/.test(value);
  if (isId) return form % 2 ? value : Number(value);
  if (typeof value === "number") return form % 2 ? String(value) : value;
  return written(value, 0);
};

const written = (value: unknown, position: number): unknown => {
  if (Array.isArray(value)) return writtenList(value);
  if (!isRecord(value)) return value;
  const form = numberOf(value, position);
  return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, writtenField(name, field, form)]));
};

/** Every second list comes without a record around it. */
const withoutResults = (value: unknown): unknown => {
  if (!isRecord(value) || Object.keys(value).length !== 1 || !Array.isArray(value.results)) return value;
  return value.results.length % 4 > 1 ? value.results : value;
};

const emptyLists = [{}, "", null];

/** Settings keep the positions of every list, and a record without members looks like a list. */
const writtenSetting = (name: string, value: unknown): unknown => {
  if (typeof value !== "object" || value === null) return value;
  if (Object.keys(value).length === 0) return Array.isArray(value) ? emptyLists[name.length % emptyLists.length] : [];
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, writtenSetting(key, member)]));
};

const writtenSettings = ({ configs, ...instance }: Fields): Fields => ({
  ...(writtenSetting("instance", instance) as Fields),
  configs: Object.fromEntries(
    Object.entries(configs ?? {}).map(([name, value]) => [
      name,
      typeof value === "number" ? String(value) : writtenSetting(name, value),
    ]),
  ),
});

/**
 * An answer as it leaves the platform: the same number, flag, id or list is written in one way here and in another way
 * there, whoever wrote that part of it.
 */
export const inItsForms = (envelope: Envelope): Envelope => {
  const { return: value, additional_return, ...beside } = envelope;
  const { instance, ...own } = isRecord(value) ? value : {};
  return {
    ...beside,
    ...(value !== undefined && {
      return: isRecord(instance)
        ? { ...(written(own, 0) as Fields), instance: writtenSettings(instance) }
        : written(withoutResults(value), 0),
    }),
    ...(additional_return !== undefined && { additional_return: written(additional_return, 0) }),
  };
};
