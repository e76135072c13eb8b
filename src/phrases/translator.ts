/** Positions (0, 1, 2 …) or numbered keys, each filling the placeholder `%{n}` of the phrase. */
export type PhraseParameters = readonly unknown[] | Record<number, unknown>;

export interface PhraseRequest {
  lang?: string;
  defaultLang?: string;
  /** Kind of clinic whose wording differs, such as "beauty". */
  instanceType?: string;
  basePath?: string;
}

type Phrases = Record<string, string>;

const files = import.meta.glob<string>(["./**/*.json", "!./**/*_customers.json"], {
  query: "?url&no-inline",
  import: "default",
  eager: true,
});

const phrases = new Map<string, string>();

/** Merges phrases over the known ones. */
export function extendPhrases(more: Phrases | undefined | null): void {
  for (const [key, text] of Object.entries(more ?? {})) phrases.set(key, String(text));
}

/** Keys that the clinic has worded itself. */
const ofClinic = new Set<string>();

/** The clinic's own wording wins over all of ours, also over a text for staff or for one of something. */
export function wordAsClinic(own: Phrases | undefined | null): void {
  for (const key in own) ofClinic.add(key);
  extendPhrases(own);
}

let isForStaff = () => false;

/** Staff who are told to call the clinic would call themselves: a text may say something else to them. */
export function tellApartStaff(isStaff: () => boolean): void {
  isForStaff = isStaff;
}

/**
 * The text of a key, or the key itself when there is none: callers learn from that whether a text exists. What counts
 * something may have a text for one of it, under the key with " One" behind it, and any text one for the clinic's staff,
 * under the key with " Staff" behind it. "Total: price" is more exact than "Total", and gives way to the clinic's own
 * wording of that. A detail that many texts name, such as `%{phone}`, is a phrase itself.
 */
export function t(key: string, parameters: PhraseParameters = [], _asKey = false): string {
  const values = parameters as Record<string, unknown>;
  const said = Number(values[0]) === 1 && phrases.has(`${key} One`) ? `${key} One` : key;
  const usual = phrases.has(`${said} Staff`) && isForStaff() ? `${said} Staff` : said;
  const general = phrases.has(usual) ? key.replace(/: .*/, "") : key;
  const worded = [usual, said, key, general].find((name) => ofClinic.has(name)) ?? usual;
  return (phrases.get(worded) ?? key).replace(/%\{(\w+)\}/g, (place, name: string) =>
    String(values[name] ?? phrases.get(place) ?? ""),
  );
}

/** Declares keys that are looked up by name at run time, where the test for missing texts would not see them. */
export const phraseKeys = <const Keys extends readonly string[] | Record<string, unknown>>(keys: Keys): Keys => keys;

/** The language in which most texts will stand, for screen readers to pronounce them. */
export const phraseLanguage = (lang?: string): string =>
  lang && Object.hasOwn(files, `./${lang}.json`) ? lang.replace("_", "-") : "en";

/** What was asked for at the start, so that a page's own texts follow in the same language. */
let inForce: PhraseRequest = {};

/** Kinds of clinics that treat customers, not patients, and have specialists in place of doctors. */
const OF_CUSTOMERS = ["beauty", "company"];

/** The address carries a stamp of the file's content, so that new phrases are never taken from a cache. */
export async function readTexts(address: string): Promise<Phrases> {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`The phrases could not be loaded (${answer.status})`);
  return answer.json();
}

async function readPhrases(folder: string, request: PhraseRequest): Promise<Phrases> {
  const { lang, defaultLang, instanceType = "" } = request;
  const names = ["en", defaultLang, lang];
  // A later one wins, so that a name that comes twice counts at its last place.
  const addresses = names
    .filter((name, at) => names.lastIndexOf(name) === at)
    .flatMap((name) => files[`./${folder}${name}.json`] ?? []);
  const [customers, ...loaded] = await Promise.all([
    OF_CUSTOMERS.includes(instanceType) && import("./customers.ts"),
    ...addresses.map(readTexts),
  ]);
  const texts: Phrases = Object.assign({}, ...loaded);
  return customers ? customers.toCustomers(texts, `./${folder}${lang}`) : texts;
}

/**
 * The phrases of a language. English carries every text, so what a language lacks shows in English and never as a
 * bare key.
 */
export function loadPhrases(request: PhraseRequest): Promise<Phrases> {
  inForce = request;
  return readPhrases("", request);
}

/** The texts that only some pages need come with their code. What the clinic has worded itself stays. */
export async function loadPagePhrases(folder: string): Promise<void> {
  const texts = await readPhrases(`${folder}/`, inForce);
  for (const [key, text] of Object.entries(texts)) if (!phrases.has(key)) phrases.set(key, text);
}

export const Translator = { t, extendPhrases: wordAsClinic, loadPhrases };
export type Translator = typeof Translator;

declare global {
  interface Window {
    /** For the scripts that clinics and phone shells add to the page. */
    QVPolyglot?: Translator;
  }
}
