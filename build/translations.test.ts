import { readdirSync, readFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { expect, it } from "vitest";
import { pages } from "../src/pages/index.ts";

const source = join(import.meta.dirname, "../src");
const LITERAL = /"(?:[^"\\\n]|\\.)*"|'(?:[^'\\\n]|\\.)*'/g;

const unquote = (literal: string) => literal.slice(1, -1).replace(/\\(.)/g, "$1");

/** Returns the source code of each argument of a call. `start` is the position after the opening bracket. */
function parseArguments(code: string, start: number): string[] {
  const pieces = [""];
  let depth = 0;
  for (const [token] of code.slice(start).matchAll(new RegExp(`${LITERAL.source}|[\\s\\S]`, "g"))) {
    if (")]}".includes(token) && depth-- === 0) break;
    if ("([{".includes(token)) depth++;
    if (token === "," && depth === 0) pieces.push("");
    else pieces[pieces.length - 1] += token;
  }
  return pieces;
}

/**
 * Returns the texts that an expression such as `isNew ? "Add" : "Change"` can result in, without those in comparisons
 * or nested calls.
 */
function findPossibleTexts(expression: string): string[] {
  const outermost = expression.replace(/[!=]==?\s*("[^"]*"|'[^']*')/g, "").replace(/[([][^()[\]]*[)\]]/g, "");
  return (outermost.match(LITERAL) ?? []).map(unquote);
}

/** Returns the texts in a list or record of translation keys. Names before a colon are property names, not keys. */
const findListedTexts = (list: string) =>
  [...list.matchAll(new RegExp(`(${LITERAL.source})(\\s*:)?`, "g"))].flatMap(([, literal = "", colon]) =>
    colon ? [] : unquote(literal),
  );

const calls: [RegExp, (args: string[]) => string[]][] = [
  [/(?<![\w$])t\(/g, ([key = ""]) => findPossibleTexts(key)],
  [/\binfoForNext\(/g, ([key = ""]) => findPossibleTexts(key)],
  [/\bgetMenuPageTitle\(/g, ([, key = ""]) => findPossibleTexts(key)],
  [/\bdeclareTranslationKeys\(/g, (args) => args.flatMap(findListedTexts)],
];

const findKeysInCode = (code: string) =>
  calls.flatMap(([call, getKeys]) =>
    [...code.matchAll(call)].flatMap((match) => getKeys(parseArguments(code, match.index + match[0].length))),
  );

const findKeysInTemplate = (markup: string) =>
  [...markup.matchAll(/\b(?:translate|getMenuPageTitle\s+\S+)\s+("[^"]*"|'[^']*')/g)].map(([, key = ""]) =>
    unquote(key),
  );

it("finds the translation keys in code and templates", () => {
  const code = `t("Plain", [t("Inner")]); t(kind === "x" ? "One" : 'Two "2"'); t(config.get("no")); start("no");
    const days = declareTranslationKeys({ "no": "Monday, day", other: "Tuesday" }); TM.getMenuPageTitle("no", "Search");`;
  expect(findKeysInCode(code).sort()).toEqual(
    ["Inner", "Monday, day", "One", "Plain", "Search", "Tuesday", 'Two "2"'].sort(),
  );
  const markup = `{{translate "Close"}} {{#if (translate 'Ok')}} {{getMenuPageTitle "no" "Menu"}}`;
  expect(findKeysInTemplate(markup)).toEqual(["Close", "Ok", "Menu"]);
});

type Translations = Record<string, string>;

const files = readdirSync(join(source, "translations"), { recursive: true, encoding: "utf8" }).filter((file) =>
  file.endsWith(".json"),
);
const loadTranslations = (file: string): Translations =>
  JSON.parse(readFileSync(join(source, "translations", file), "utf8"));

/**
 * Other folders whose translations a page also uses. Both versions of the health record share one, and so do the staff
 * pages.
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

/** Files of other pages that only staff see. They also use the translations for staff. */
const SEEN_BY_STAFF = ["pages/booking/patient/website-request-notice.tsx"];

/** English texts by folder. Those in the main folder are loaded on every page. */
const englishByFolder = new Map(
  files.filter((file) => basename(file) === "en.json").map((file) => [dirname(file), loadTranslations(file)]),
);
const common = englishByFolder.get(".") ?? {};

const getPlaceholders = (text = "") => (text.match(/%\{\w+\}/g) ?? []).sort().join(" ");

it("has only keys in other languages that English has, with the same placeholders", () => {
  const unexpectedKeys = files.flatMap((file) => {
    const originals = englishByFolder.get(dirname(file)) ?? {};
    return Object.entries(loadTranslations(file))
      .filter(
        ([key, text]) => !Object.hasOwn(originals, key) || getPlaceholders(text) !== getPlaceholders(originals[key]),
      )
      .map(([key]) => `${key} (${file})`);
  });
  expect(unexpectedKeys).toEqual([]);
});

it("has an Italian text for every English one", () => {
  const missing = [...englishByFolder].flatMap(([folder, phrases]) => {
    const file = join(folder, "it.json");
    const italian = files.includes(file) ? loadTranslations(file) : {};
    return Object.keys(phrases)
      .filter((key) => !italian[key])
      .map((key) => `${key} (${file})`);
  });
  expect(missing).toEqual([]);
});

/**
 * Texts that ask patients to call but do not contain the clinic's number as text: one links to the contact page, the
 * other contains the number as a link.
 */
const WITHOUT_NUMBER = ["Center Contact For Password", "Delay Call"];

it("contains the clinic's phone number in every text that asks patients to call", () => {
  const keysWithoutNumber = [...englishByFolder].flatMap(([, phrases]) =>
    Object.entries(phrases)
      .filter(
        ([key, text]) => /(call|contact) (the|your) clinic(?!%\{phone\})/i.test(text) && !WITHOUT_NUMBER.includes(key),
      )
      .map(([key]) => key),
  );
  expect(keysWithoutNumber).toEqual([]);
});

/** Texts that staff never see, because only visitors or patients reach them. */
const NOT_FOR_STAFF = [
  ...WITHOUT_NUMBER,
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
  const missing = [...englishByFolder].flatMap(([, phrases]) =>
    Object.keys(phrases).filter(
      (key) =>
        mentionsCalling(phrases[key]) &&
        !NOT_FOR_STAFF.includes(key) &&
        mentionsCalling(phrases[`${key} Staff`] ?? phrases[key]),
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
])("mentions no doctor, referral or report in the texts for a clinic's customers: %s", (language, medical) => {
  const medicalKeys = [...englishByFolder.keys()].flatMap((folder) => {
    const customersFile = join(folder, `${language}_customers.json`);
    const texts = {
      ...loadTranslations(join(folder, `${language}.json`)),
      ...(files.includes(customersFile) && loadTranslations(customersFile)),
    };
    return Object.keys(texts).filter(
      (key) => medical.test(texts[key] ?? "") && !isStaffOrPrescriptionText(folder, key),
    );
  });
  expect(medicalKeys).toEqual([]);
});

it("does not repeat a common text in the translations of a page", () => {
  const repeatedKeys = [...englishByFolder].flatMap(([folder, phrases]) =>
    folder === "." ? [] : Object.keys(phrases).filter((key) => Object.hasOwn(common, key)),
  );
  expect(repeatedKeys).toEqual([]);
});

it("has the same text for a key on all pages that use it", () => {
  const inconsistentKeys = ["en.json", "it.json"].map((name) => {
    const texts = new Map<string, Set<string>>();
    for (const file of files.filter((file) => basename(file) === name)) {
      for (const [key, text] of Object.entries(loadTranslations(file)))
        texts.set(key, (texts.get(key) ?? new Set()).add(text));
    }
    return [...texts].flatMap(([key, variants]) => (variants.size > 1 ? key : []));
  });
  expect(inconsistentKeys.flat()).toEqual([]);
});

it("has the general key for each key with an addition after a colon", () => {
  const keys = [...englishByFolder.values()].flatMap((phrases) => Object.keys(phrases));
  expect(keys.filter((key) => key.includes(":") && !keys.includes(key.replace(/: .*/, "")))).toEqual([]);
});

it("has an English text for every key that the app uses", () => {
  const missing = readdirSync(source, { recursive: true, encoding: "utf8" })
    .filter((file) => /\.(tsx?|hbs)$/.test(file) && !/\.test\.tsx?$/.test(file))
    .flatMap((file) => {
      const [room, page = ""] = file.split("/");
      const folder = room === "pages" ? (translationFolders[page] ?? page) : (room ?? "");
      const staffTexts = SEEN_BY_STAFF.includes(file) && englishByFolder.get("staff");
      const phrases = { ...common, ...englishByFolder.get(page), ...englishByFolder.get(folder), ...staffTexts };
      const text = readFileSync(join(source, file), "utf8");
      const keys = file.endsWith(".hbs") ? findKeysInTemplate(text) : findKeysInCode(text);
      return keys.filter((key) => key !== "" && !Object.hasOwn(phrases, key)).map((key) => `${key} (${file})`);
    });
  expect([...new Set(missing)]).toEqual([]);
});

it("has common texts for the menu entries and back links of every page", () => {
  const keys = Object.values(pages).flatMap(({ links = [], backTitle = "", backTitles = {} }) => [
    ...links.map(({ label }) => label),
    backTitle,
    ...Object.values(backTitles).flatMap((title) => (typeof title === "string" ? title : Object.values(title))),
  ]);
  expect(keys.filter((key) => key !== "" && !Object.hasOwn(common, key))).toEqual([]);
});
