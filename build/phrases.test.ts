/*
 * Checks the JSON texts under `src/phrases` against each other and against the code that asks for
 * them. The files are listed and the English texts loaded once, into a map from folder to texts
 * that most tests share. Keys in code are found by regular expressions and a count of brackets,
 * not by a parser, so the first test tries this search on small samples. The other tests collect
 * the offending keys and expect an empty list, so that a failure prints those keys.
 */
import { readdirSync, readFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { expect, it } from "vitest";
import { pages } from "../src/pages/index.ts";

const source = join(import.meta.dirname, "../src");
/**
 * Either kind of quotes, with escaped characters inside, but no template strings. Other patterns
 * are built from its `source`, so it must not contain capturing groups: they would shift the
 * groups that `declaredTexts` reads.
 */
const LITERAL = /"(?:[^"\\\n]|\\.)*"|'(?:[^'\\\n]|\\.)*'/g;

/**
 * Drops the quotes and each escaping backslash, but keeps the character behind it: `'it\'s'` gives
 * `it's`.
 */
const unquote = (literal: string) => literal.slice(1, -1).replace(/\\(.)/g, "$1");

/** The arguments of a call as written, from behind its opening bracket. */
function argumentsAt(code: string, start: number): string[] {
  const pieces = [""];
  let depth = 0;
  // A whole literal is tried before a single character, so a comma or bracket inside a string
  // neither splits an argument nor changes the depth.
  for (const [token] of code.slice(start).matchAll(new RegExp(`${LITERAL.source}|[\\s\\S]`, "g"))) {
    // A closing bracket at depth 0 is that of the call itself. At any other depth the same
    // condition also counts it down. From `"Plain", [t("Inner")]); more` come the two pieces
    // `"Plain"` and ` [t("Inner")]`.
    if (")]}".includes(token) && depth-- === 0) break;
    if ("([{".includes(token)) depth++;
    if (token === "," && depth === 0) pieces.push("");
    else pieces[pieces.length - 1] += token;
  }
  return pieces;
}

/** The texts that an expression such as `isNew ? "Add" : "Change"` can give, not those that it compares or passes on. */
function possibleTexts(expression: string): string[] {
  // First the literals behind a comparison go, then bracketed parts such as the arguments of
  // another call. `kind === "x" ? "One" : 'Two "2"'` leaves One and Two "2", while
  // `config.get("no")` leaves nothing.
  const outermost = expression.replace(/[!=]==?\s*("[^"]*"|'[^']*')/g, "").replace(/[([][^()[\]]*[)\]]/g, "");
  return (outermost.match(LITERAL) ?? []).map(unquote);
}

/** In a record of keys the names left of a colon are no phrases. */
const declaredTexts = (list: string) =>
  [...list.matchAll(new RegExp(`(${LITERAL.source})(\\s*:)?`, "g"))].flatMap(([, literal = "", colon]) =>
    colon ? [] : unquote(literal),
  );

/**
 * Each pattern ends with the opening bracket, because `keysInCode` reads the arguments from the
 * end of the match. The function beside it picks the arguments that hold keys: the second one for
 * `getMenuPageTitle`, all of them for `phraseKeys`. The patterns need the `g` flag, without which
 * `matchAll` throws.
 */
const calls: [RegExp, (args: string[]) => string[]][] = [
  [/(?<![\w$])t\(/g, ([key = ""]) => possibleTexts(key)],
  [/\binfoForNext\(/g, ([key = ""]) => possibleTexts(key)],
  [/\bgetMenuPageTitle\(/g, ([, key = ""]) => possibleTexts(key)],
  [/\bphraseKeys\(/g, (args) => args.flatMap(declaredTexts)],
];

/**
 * Searches the whole code once per kind of call. A call nested in the arguments of another is
 * therefore found by itself, and `possibleTexts` may leave it out.
 */
const keysInCode = (code: string) =>
  calls.flatMap(([call, keysOf]) =>
    [...code.matchAll(call)].flatMap((found) => keysOf(argumentsAt(code, found.index + found[0].length))),
  );

/**
 * In a template the arguments are separated by spaces, and the first one of `getMenuPageTitle` is
 * skipped.
 */
const keysInTemplate = (markup: string) =>
  [...markup.matchAll(/\b(?:translate|getMenuPageTitle\s+\S+)\s+("[^"]*"|'[^']*')/g)].map(([, key = ""]) =>
    unquote(key),
  );

it("finds the keys that the app uses", () => {
  const code = `t("Plain", [t("Inner")]); t(kind === "x" ? "One" : 'Two "2"'); t(config.get("no")); start("no");
    const days = phraseKeys({ "no": "Monday, day", other: "Tuesday" }); TM.getMenuPageTitle("no", "Search");`;
  // Sorted on both sides, because the keys come grouped by kind of call, not in the order of the
  // code.
  expect(keysInCode(code).sort()).toEqual(
    ["Inner", "Monday, day", "One", "Plain", "Search", "Tuesday", 'Two "2"'].sort(),
  );
  const markup = `{{translate "Close"}} {{#if (translate 'Ok')}} {{getMenuPageTitle "no" "Menu"}}`;
  expect(keysInTemplate(markup)).toEqual(["Close", "Ok", "Menu"]);
});

type Phrases = Record<string, string>;

/**
 * Paths are relative to `phrases`, so `dirname` gives the page's folder, or "." for the texts that
 * everybody has.
 */
const files = readdirSync(join(source, "phrases"), { recursive: true, encoding: "utf8" }).filter((file) =>
  file.endsWith(".json"),
);
const phrasesOf = (file: string): Phrases => JSON.parse(readFileSync(join(source, "phrases", file), "utf8"));

/** Both front ends of the health record, and all that they share, speak in the same texts; so do the pages of staff. */
const phraseFolders: Record<string, string> = {
  // The free times lead to it.
  booking: "availabilities",
  dossier: "health-record",
  "new-dossier": "health-record",
  "document-viewer": "health-record",
  agenda: "staff",
  patients: "staff",
  "voip-widget": "staff",
};

/** What only staff see of another page: they have their own texts there, too. */
const SEEN_BY_STAFF = ["pages/booking/patient/request-notice.tsx"];

/** The English texts that everybody has, and those that come with a page. */
const english = new Map(
  files.filter((file) => basename(file) === "en.json").map((file) => [dirname(file), phrasesOf(file)]),
);
const common = english.get(".") ?? {};

/**
 * Sorted, since another language may need the details in a different order. A detail used twice
 * must appear twice in the translation, too.
 */
const placeholders = (text = "") => (text.match(/%\{\w+\}/g) ?? []).sort().join(" ");

it("says in other languages only what English says, with the same details", () => {
  // Covers every JSON file, also the variants for customers. Where a folder has no `en.json`, all
  // keys of its other files count as strays.
  const strays = files.flatMap((file) => {
    const originals = english.get(dirname(file)) ?? {};
    return Object.entries(phrasesOf(file))
      .filter(([key, text]) => !Object.hasOwn(originals, key) || placeholders(text) !== placeholders(originals[key]))
      .map(([key]) => `${key} (${file})`);
  });
  expect(strays).toEqual([]);
});

it("has an Italian text for every English one", () => {
  const missing = [...english].flatMap(([folder, phrases]) => {
    const file = join(folder, "it.json");
    const italian = files.includes(file) ? phrasesOf(file) : {};
    // An empty Italian text counts as missing, and without an `it.json` every key of the folder
    // does.
    return Object.keys(phrases)
      .filter((key) => !italian[key])
      .map((key) => `${key} (${file})`);
  });
  expect(missing).toEqual([]);
});

/** One leads to the contact page by a link, the other writes the number as a link. */
const WITHOUT_NUMBER = ["Center Contact For Password", "Delay Call"];

it("gives the clinic's number wherever a patient is asked to call", () => {
  const silent = [...english].flatMap(([, phrases]) =>
    Object.entries(phrases)
      .filter(
        ([key, text]) => /(call|contact) (the|your) clinic(?!%\{phone\})/i.test(text) && !WITHOUT_NUMBER.includes(key),
      )
      .map(([key]) => key),
  );
  expect(silent).toEqual([]);
});

/** Nobody has signed in yet, or only a patient can come there. */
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

it("sends the clinic's own staff nowhere to call", () => {
  // Only a text with a placeholder right behind "clinic" counts, as in `call the clinic%{phone}`.
  const asks = (text = "") => /(call|contact|ask) (the|your) clinic%/i.test(text);
  // A key passes if the same folder has a variant ending in " Staff" that does not ask for a call.
  // Without a variant the text itself is tested again and reported. A variant that still asks is
  // reported as well, under both keys.
  const missing = [...english].flatMap(([, phrases]) =>
    Object.keys(phrases).filter(
      (key) => asks(phrases[key]) && !NOT_FOR_STAFF.includes(key) && asks(phrases[`${key} Staff`] ?? phrases[key]),
    ),
  );
  expect(missing).toEqual([]);
});

/** Customers read nothing of these, or a doctor has indeed written what they copy from. */
const ofDoctors = (folder: string, key: string) =>
  ["agenda", "patients", "staff"].includes(folder) || / Staff$|^Prescription Doctor/.test(key);

it.each([
  ["en", /\bdoctor|\breferral|\breports?\b/i],
  ["it", /\bmedic[oi]\b|\bdottor|\bimpegnativ/i],
])("names no doctor, referral or report to a clinic's customers: %s", (language, medical) => {
  const named = [...english.keys()].flatMap((folder) => {
    const own = join(folder, `${language}_customers.json`);
    // Wording for customers replaces the general one, so only what they would read is tested. The
    // general file is read without a check: a folder that lacks it in either language makes the
    // test throw.
    const texts = { ...phrasesOf(join(folder, `${language}.json`)), ...(files.includes(own) && phrasesOf(own)) };
    return Object.keys(texts).filter((key) => medical.test(texts[key] ?? "") && !ofDoctors(folder, key));
  });
  expect(named).toEqual([]);
});

it("words each text once: what everybody has is not said anew by a page", () => {
  const repeated = [...english].flatMap(([folder, phrases]) =>
    folder === "." ? [] : Object.keys(phrases).filter((key) => Object.hasOwn(common, key)),
  );
  expect(repeated).toEqual([]);
});

it("gives a key that several pages use the same text on all of them", () => {
  // Each language gets its own map, or every translation would count as a second wording.
  const worded = ["en.json", "it.json"].map((name) => {
    const texts = new Map<string, Set<string>>();
    for (const file of files.filter((file) => basename(file) === name)) {
      for (const [key, text] of Object.entries(phrasesOf(file)))
        texts.set(key, (texts.get(key) ?? new Set()).add(text));
    }
    return [...texts].flatMap(([key, said]) => (said.size > 1 ? key : []));
  });
  expect(worded.flat()).toEqual([]);
});

it("names before a colon the key whose wording by the clinic would win", () => {
  const keys = [...english.values()].flatMap((phrases) => Object.keys(phrases));
  // `Dossier Missing Patient Datum: of relative` needs the key `Dossier Missing Patient Datum`, in
  // whichever folder.
  expect(keys.filter((key) => key.includes(":") && !keys.includes(key.replace(/: .*/, "")))).toEqual([]);
});

it("has an English text for every key that the app uses", () => {
  const missing = readdirSync(source, { recursive: true, encoding: "utf8" })
    .filter((file) => /\.(tsx?|hbs)$/.test(file) && !/\.test\.tsx?$/.test(file))
    .flatMap((file) => {
      const [room, page = ""] = file.split("/");
      // `pages/agenda/index.ts` looks in `staff`, a page without an entry in `phraseFolders` in
      // the folder of its own name, and `shell/frame.ts` in `shell`.
      const folder = room === "pages" ? (phraseFolders[page] ?? page) : (room ?? "");
      const ofStaff = SEEN_BY_STAFF.includes(file) && english.get("staff");
      // Only the presence of a key matters here, so the order of merging does not. Folders without
      // texts add nothing.
      const phrases = { ...common, ...english.get(page), ...english.get(folder), ...ofStaff };
      const text = readFileSync(join(source, file), "utf8");
      const keys = file.endsWith(".hbs") ? keysInTemplate(text) : keysInCode(text);
      return keys.filter((key) => key !== "" && !Object.hasOwn(phrases, key)).map((key) => `${key} (${file})`);
    });
  expect([...new Set(missing)]).toEqual([]);
});

it("words the menu entries and the ways back of every page", () => {
  // A title in `backTitles` is either one key or a record of several, and both are flattened into
  // the list.
  const keys = Object.values(pages).flatMap(({ links = [], backTitle = "", backTitles = {} }) => [
    ...links.map(({ label }) => label),
    backTitle,
    ...Object.values(backTitles).flatMap((title) => (typeof title === "string" ? title : Object.values(title))),
  ]);
  // Tested against the common texts alone: a key that only a page's own folder words fails here.
  expect(keys.filter((key) => key !== "" && !Object.hasOwn(common, key))).toEqual([]);
});
