/*
 * Checks the JSON translation files against each other and against the keys that the source code
 * uses. The file list and the English texts by folder are read once, when the module loads, and
 * the tests share them. To find used keys, the call patterns locate a call, `parseArguments` cuts
 * out its arguments, and the string literals in these are taken as keys. Except for the test of
 * this search itself, each test collects the offending keys and expects an empty list, so that a
 * failure names them all.
 */
import { readdirSync, readFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { expect, it } from "vitest";
import { pages } from "../src/pages/index.ts";

const sourceFolder = join(import.meta.dirname, "../src");
/**
 * Takes a backslash together with the character after it, so an escaped quote does not end the
 * literal. Text in backticks does not match, so a key has to stand in single or double quotes to
 * be found.
 */
const STRING_LITERAL = /"(?:[^"\\\n]|\\.)*"|'(?:[^'\\\n]|\\.)*'/g;

const unquote = (literal: string) => literal.slice(1, -1).replace(/\\(.)/g, "$1");

/** Returns the source code of each argument of a call. `start` is the position after the opening bracket. */
function parseArguments(code: string, start: number): string[] {
  const argumentTexts = [""];
  let depth = 0;
  // Literals are tried before single characters, so brackets and commas within a text are never
  // counted.
  for (const [token] of code.slice(start).matchAll(new RegExp(`${STRING_LITERAL.source}|[\\s\\S]`, "g"))) {
    // The bracket that closes the call is the one met at depth 0. In `"Plain", [t("Inner")])` the
    // depth rises to 2 and is back at 0 before the last bracket, which ends the loop.
    if (")]}".includes(token) && depth-- === 0) break;
    if ("([{".includes(token)) depth++;
    // Only a comma outside nested brackets starts a new argument, so `"no", { a, b }` gives two.
    if (token === "," && depth === 0) argumentTexts.push("");
    else argumentTexts[argumentTexts.length - 1] += token;
  }
  return argumentTexts;
}

/**
 * Returns the texts that an expression such as `isNew ? "Add" : "Change"` can result in, without those in comparisons
 * or nested calls.
 */
function findPossibleTexts(expression: string): string[] {
  // Comparisons go first: `kind === "x" ? "One" : "Two"` keeps only "One" and "Two". Then bracket
  // pairs are cut out with their contents, so `config.get("no")` leaves no text.
  const codeWithoutNestedCalls = expression
    .replace(/[!=]==?\s*("[^"]*"|'[^']*')/g, "")
    .replace(/[([][^()[\]]*[)\]]/g, "");
  return (codeWithoutNestedCalls.match(STRING_LITERAL) ?? []).map(unquote);
}

/** Returns the texts in a list or record of translation keys. Names before a colon are property names, not keys. */
const findListedTexts = (list: string) =>
  [...list.matchAll(new RegExp(`(${STRING_LITERAL.source})(\\s*:)?`, "g"))].flatMap(([, literal = "", colon]) =>
    colon ? [] : unquote(literal),
  );

/**
 * Each pattern ends just after the opening bracket, where `parseArguments` has to start. The
 * function beside it picks the arguments that hold keys, which is the second one for
 * `getMenuPageTitle`. The lookbehind keeps `start(` from passing as `t(`.
 */
const keyExtractors: [RegExp, (args: string[]) => string[]][] = [
  [/(?<![\w$])t\(/g, ([key = ""]) => findPossibleTexts(key)],
  [/\binfoForNext\(/g, ([key = ""]) => findPossibleTexts(key)],
  [/\bgetMenuPageTitle\(/g, ([, key = ""]) => findPossibleTexts(key)],
  [/\bdeclareTranslationKeys\(/g, (args) => args.flatMap(findListedTexts)],
];

/**
 * A match covers only the name and opening bracket of a call, so a `t(` within the arguments of
 * another call gets its own match. That is why `findPossibleTexts` can drop nested calls without
 * losing their keys.
 */
const findKeysInCode = (code: string) =>
  keyExtractors.flatMap(([callPattern, getKeys]) =>
    [...code.matchAll(callPattern)].flatMap((match) => getKeys(parseArguments(code, match.index + match[0].length))),
  );

const findKeysInTemplate = (markup: string) =>
  [...markup.matchAll(/\b(?:translate|getMenuPageTitle\s+\S+)\s+("[^"]*"|'[^']*')/g)].map(([, key = ""]) =>
    unquote(key),
  );

it("finds the translation keys in code and templates", () => {
  // Each "no" stands where a key must not be found: in a nested call, after a name that merely
  // ends in "t", before a colon, and as the first argument of `getMenuPageTitle`.
  const code = `t("Plain", [t("Inner")]); t(kind === "x" ? "One" : 'Two "2"'); t(config.get("no")); start("no");
    const days = declareTranslationKeys({ "no": "Monday, day", other: "Tuesday" }); TM.getMenuPageTitle("no", "Search");`;
  expect(findKeysInCode(code).sort()).toEqual(
    ["Inner", "Monday, day", "One", "Plain", "Search", "Tuesday", 'Two "2"'].sort(),
  );
  const markup = `{{translate "Close"}} {{#if (translate 'Ok')}} {{getMenuPageTitle "no" "Menu"}}`;
  expect(findKeysInTemplate(markup)).toEqual(["Close", "Ok", "Menu"]);
});

type Translations = Record<string, string>;

/**
 * Paths are relative to the translations folder, so `dirname` gives "." for the common texts and
 * the folder name for the others.
 */
const files = readdirSync(join(sourceFolder, "translations"), { recursive: true, encoding: "utf8" }).filter((file) =>
  file.endsWith(".json"),
);
const loadTranslations = (file: string): Translations =>
  JSON.parse(readFileSync(join(sourceFolder, "translations", file), "utf8"));

/**
 * The folder whose translations a page also uses. Both versions of the health record use the same folder, and so do the
 * pages for staff.
 */
const translationFolders: Record<string, string> = {
  // Patients reach the booking page through the page with free slots, whose texts are then already loaded.
  booking: "availabilities",
  dossier: "health-record",
  "new-dossier": "health-record",
  "document-viewer": "health-record",
  agenda: "staff",
  patients: "staff",
  "voip-widget": "staff",
};

/** Files that only staff see, in the folders of pages for patients. They also use the translations for staff. */
const STAFF_ONLY_FILES = ["pages/booking/patient/website-request-notice.tsx"];

/** English texts by folder. Those in the main folder are loaded on every page. */
const englishByFolder = new Map(
  files.filter((file) => basename(file) === "en.json").map((file) => [dirname(file), loadTranslations(file)]),
);
const commonTranslations = englishByFolder.get(".") ?? {};

/**
 * Sorted, because a translation may put the placeholders in another order. Each must still occur
 * equally often.
 */
const getPlaceholders = (text = "") => (text.match(/%\{\w+\}/g) ?? []).sort().join(" ");

it("translates only keys that exist in English, with the same placeholders", () => {
  const unexpectedKeys = files.flatMap((file) => {
    // Variants such as `en_customers.json` are also compared with the `en.json` beside them. In a
    // folder without one, every key is reported.
    const englishTexts = englishByFolder.get(dirname(file)) ?? {};
    return Object.entries(loadTranslations(file))
      .filter(
        ([key, text]) =>
          !Object.hasOwn(englishTexts, key) || getPlaceholders(text) !== getPlaceholders(englishTexts[key]),
      )
      .map(([key]) => `${key} (${file})`);
  });
  expect(unexpectedKeys).toEqual([]);
});

it("has an Italian text for every English text", () => {
  const missing = [...englishByFolder].flatMap(([folder, translations]) => {
    const file = join(folder, "it.json");
    // Without an Italian file all keys of the folder count as missing, and so does a key whose
    // text is empty.
    const italianTexts = files.includes(file) ? loadTranslations(file) : {};
    return Object.keys(translations)
      .filter((key) => !italianTexts[key])
      .map((key) => `${key} (${file})`);
  });
  expect(missing).toEqual([]);
});

/**
 * Texts that ask patients to call but do not contain the clinic's number as text: one links to the contact page, the
 * other contains the number as a link.
 */
const LINKED_NUMBER_KEYS = ["Center Contact For Password", "Delay Call"];

it("contains the clinic's phone number in every text that asks patients to call", () => {
  // The placeholder has to follow the word directly: "call the clinic%{phone}" passes, "call the
  // clinic today" is reported.
  const keysWithoutNumber = [...englishByFolder].flatMap(([, translations]) =>
    Object.entries(translations)
      .filter(
        ([key, text]) =>
          /(call|contact) (the|your) clinic(?!%\{phone\})/i.test(text) && !LINKED_NUMBER_KEYS.includes(key),
      )
      .map(([key]) => key),
  );
  expect(keysWithoutNumber).toEqual([]);
});

/** Texts that staff never see, because only visitors or patients reach them. */
const PATIENT_ONLY_KEYS = [
  ...LINKED_NUMBER_KEYS,
  "Device Not Secure",
  "Dossier Missing Patient Datum",
  "Kiv Document Perhaps Own",
  "Dossier Missing Patient Datum: of relative",
  "Dossier Payment Returned",
  "KIV Forgot User Not Retrieved",
  "KIV Max Attempts Description Two",
  "KIV User Blocked Description Two",
  "Kiv Card Needed",
  "Kiv Code Receiver Gone",
  "Kiv Forgot Contact Changed",
  "Kiv Pay By Phone",
  "Kiv Pay Once Identified",
  "Kiv Payment Arrived After Cancellation",
  "Kiv Payment Under Way Cancel",
  "Kiv Payment Under Way Cancelled",
  "Kiv Visit End Unpaid",
  "Kiv Visit End Unpaid Deadline",
  "Kiv Visit Removed",
  "Memo Off Register And Forgot Disabled",
];

it("has a separate text for staff wherever patients are asked to call the clinic", () => {
  const mentionsCalling = (text = "") => /(call|contact|ask) (the|your) clinic%/i.test(text);
  // The lookup falls back to the text itself, so a key is reported both when it has no " Staff"
  // counterpart and when that counterpart still asks to call.
  const missing = [...englishByFolder].flatMap(([, translations]) =>
    Object.keys(translations).filter(
      (key) =>
        mentionsCalling(translations[key]) &&
        !PATIENT_ONLY_KEYS.includes(key) &&
        mentionsCalling(translations[`${key} Staff`] ?? translations[key]),
    ),
  );
  expect(missing).toEqual([]);
});

/** Returns true for texts that only staff see, and for texts about a prescription that a doctor has really written. */
const isStaffOrPrescriptionText = (folder: string, key: string) =>
  ["agenda", "patients", "staff"].includes(folder) || / Staff$|^Prescription Doctor/.test(key);

it.each([
  ["en", /\bdoctor|\breferral|\breports?\b/i],
  ["it", /\bmedic[oi]\b|\bdottor|\bimpegnativ/i],
])("mentions no doctor, referral or report in the texts for a clinic's customers: %s", (language, medicalPattern) => {
  const medicalKeys = [...englishByFolder.keys()].flatMap((folder) => {
    const customersFile = join(folder, `${language}_customers.json`);
    // The customers' texts replace the general ones before the check, so a general text may
    // mention a doctor if the customers' file has another text for its key.
    const texts = {
      ...loadTranslations(join(folder, `${language}.json`)),
      ...(files.includes(customersFile) && loadTranslations(customersFile)),
    };
    return Object.keys(texts).filter(
      (key) => medicalPattern.test(texts[key] ?? "") && !isStaffOrPrescriptionText(folder, key),
    );
  });
  expect(medicalKeys).toEqual([]);
});

it("does not repeat the key of a common text in the translations of a page", () => {
  const repeatedKeys = [...englishByFolder].flatMap(([folder, translations]) =>
    folder === "." ? [] : Object.keys(translations).filter((key) => Object.hasOwn(commonTranslations, key)),
  );
  expect(repeatedKeys).toEqual([]);
});

it("has the same text for a key on all pages that use it", () => {
  const inconsistentKeys = ["en.json", "it.json"].map((name) => {
    // Equal texts collapse in the set, so a size above 1 means that two files differ. Each
    // language is compared by itself.
    const texts = new Map<string, Set<string>>();
    for (const file of files.filter((file) => basename(file) === name)) {
      for (const [key, text] of Object.entries(loadTranslations(file)))
        texts.set(key, (texts.get(key) ?? new Set()).add(text));
    }
    return [...texts].flatMap(([key, variants]) => (variants.size > 1 ? key : []));
  });
  expect(inconsistentKeys.flat()).toEqual([]);
});

it('has a general key ("Delay") for each more specific key ("Delay: today")', () => {
  const keys = [...englishByFolder.values()].flatMap((translations) => Object.keys(translations));
  // The general key may be in any folder, because the keys of all folders are pooled.
  expect(keys.filter((key) => key.includes(":") && !keys.includes(key.replace(/: .*/, "")))).toEqual([]);
});

it("has an English text for every key that the app uses", () => {
  const missing = readdirSync(sourceFolder, { recursive: true, encoding: "utf8" })
    .filter((file) => /\.(tsx?|hbs)$/.test(file) && !/\.test\.tsx?$/.test(file))
    .flatMap((file) => {
      // For `pages/booking/index.ts` the page is "booking" and the folder "availabilities".
      // Outside `pages`, the top folder itself is looked up.
      const [topFolder, page = ""] = file.split("/");
      const folder = topFolder === "pages" ? (translationFolders[page] ?? page) : (topFolder ?? "");
      const staffTexts = STAFF_ONLY_FILES.includes(file) && englishByFolder.get("staff");
      // Only the presence of a key matters here, not which text wins. Spreading `undefined` or
      // `false` adds nothing.
      const translations = {
        ...commonTranslations,
        ...englishByFolder.get(page),
        ...englishByFolder.get(folder),
        ...staffTexts,
      };
      const text = readFileSync(join(sourceFolder, file), "utf8");
      const keys = file.endsWith(".hbs") ? findKeysInTemplate(text) : findKeysInCode(text);
      // An empty string is no key; it comes from expressions such as `isNew ? "Add" : ""`.
      return keys.filter((key) => key !== "" && !Object.hasOwn(translations, key)).map((key) => `${key} (${file})`);
    });
  expect([...new Set(missing)]).toEqual([]);
});

it("has the menu links and back button titles of all pages among the common texts", () => {
  // Reads the keys from the page definitions themselves. A back title can be one key or a record
  // of several, and a page without one yields the empty string that is filtered out below.
  const keys = Object.values(pages).flatMap(({ links = [], backTitle = "", backTitles = {} }) => [
    ...links.map(({ label }) => label),
    backTitle,
    ...Object.values(backTitles).flatMap((title) => (typeof title === "string" ? title : Object.values(title))),
  ]);
  expect(keys.filter((key) => key !== "" && !Object.hasOwn(commonTranslations, key))).toEqual([]);
});
