/** Values for the placeholders `%{0}`, `%{1}` … of a text, as a list or by number. */
export type TranslationParameters = readonly unknown[] | Record<number, unknown>;

export interface TranslationFileOptions {
  lang?: string;
  defaultLang?: string;
  /** Kind of clinic, such as "beauty". Some kinds use other words. */
  instanceType?: string;
  basePath?: string;
}

type Translations = Record<string, string>;

const files = import.meta.glob<string>(["./**/*.json", "!./**/*_customers.json"], {
  query: "?url&no-inline",
  import: "default",
  eager: true,
});

const phrases = new Map<string, string>();

/** Adds translations and replaces existing ones. */
export function extendPhrases(more: Translations | undefined | null): void {
  for (const [key, text] of Object.entries(more ?? {})) phrases.set(key, String(text));
}

/** Keys whose text the clinic has written. */
const clinicTranslationKeys = new Set<string>();

/**
 * Adds the clinic's texts. They replace all texts of the app for the same key, including versions for staff and the
 * singular.
 */
export function addClinicTranslations(clinicTexts: Translations | undefined | null): void {
  for (const key in clinicTexts) clinicTranslationKeys.add(key);
  extendPhrases(clinicTexts);
}

let isStaffSignedIn = () => false;

/** Sets the check for staff, who get other versions of some texts, for example instead of "call the clinic". */
export function setStaffCheck(isStaff: () => boolean): void {
  isStaffSignedIn = isStaff;
}

/**
 * Returns the translation of a key, or the key itself if there is none. Uses the version "key One" if the first value
 * is 1, and "key Staff" for staff, if they exist. The clinic's own text for "Total" is also used for keys such as
 * "Total: price", unless the clinic has written a text for that key. A placeholder such as `%{phone}` is replaced with
 * the text that has the key "%{phone}".
 */
export function t(key: string, parameters: TranslationParameters = [], _asKey = false): string {
  const values = parameters as Record<string, unknown>;
  const countKey = Number(values[0]) === 1 && phrases.has(`${key} One`) ? `${key} One` : key;
  const defaultKey = phrases.has(`${countKey} Staff`) && isStaffSignedIn() ? `${countKey} Staff` : countKey;
  const generalKey = phrases.has(defaultKey) ? key.replace(/: .*/, "") : key;
  const chosenKey =
    [defaultKey, countKey, key, generalKey].find((name) => clinicTranslationKeys.has(name)) ?? defaultKey;
  return (phrases.get(chosenKey) ?? key).replace(/%\{(\w+)\}/g, (placeholder, name: string) =>
    String(values[name] ?? phrases.get(placeholder) ?? ""),
  );
}

/** Marks keys that are passed to `t` through a variable, so that the test for missing translations finds them. */
export const declareTranslationKeys = <const Keys extends readonly string[] | Record<string, unknown>>(
  keys: Keys,
): Keys => keys;

/**
 * Returns the value for the page's `lang` attribute, so that screen readers pronounce the texts correctly: the given
 * language if the app has texts in it, otherwise "en".
 */
export const getTranslationLanguage = (lang?: string): string =>
  lang && Object.hasOwn(files, `./${lang}.json`) ? lang.replace("_", "-") : "en";

/** Options of the latest `loadPhrases` call. The texts of single pages are loaded with them later. */
let latestOptions: TranslationFileOptions = {};

/** Kinds of clinics that have customers and specialists instead of patients and doctors. */
const INSTANCE_TYPES_WITHOUT_PATIENTS = ["beauty", "company"];

/** Fetches translations. The file's URL contains a hash, so that an old version is never read from a cache. */
export async function fetchTranslationFile(url: string): Promise<Translations> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`The phrases could not be loaded (${response.status})`);
  return response.json();
}

async function fetchTranslations(folder: string, options: TranslationFileOptions): Promise<Translations> {
  const { lang, defaultLang, instanceType = "" } = options;
  const names = ["en", defaultLang, lang];
  // Keeps the last occurrence of each language, because later files replace earlier texts.
  const urls = names
    .filter((name, index) => names.lastIndexOf(name) === index)
    .flatMap((name) => files[`./${folder}${name}.json`] ?? []);
  const [patientWords, ...loaded] = await Promise.all([
    INSTANCE_TYPES_WITHOUT_PATIENTS.includes(instanceType) && import("./patient-words.ts"),
    ...urls.map(fetchTranslationFile),
  ]);
  const texts: Translations = Object.assign({}, ...loaded);
  return patientWords ? patientWords.replacePatientWords(texts, `./${folder}${lang}`) : texts;
}

/**
 * Fetches the texts that all pages share. Includes the English texts, so that a missing translation is shown in English
 * and not as its key.
 */
export function loadPhrases(options: TranslationFileOptions): Promise<Translations> {
  latestOptions = options;
  return fetchTranslations("", options);
}

/** Loads the texts that only one page needs. Does not replace existing texts, such as the clinic's own. */
export async function loadPageTranslations(folder: string): Promise<void> {
  const texts = await fetchTranslations(`${folder}/`, latestOptions);
  for (const [key, text] of Object.entries(texts)) if (!phrases.has(key)) phrases.set(key, text);
}

export const Translator = { t, extendPhrases: addClinicTranslations, loadPhrases };
export type Translator = typeof Translator;

declare global {
  interface Window {
    /** Used by scripts that clinics and phone apps add to the page. */
    QVPolyglot?: Translator;
  }
}
