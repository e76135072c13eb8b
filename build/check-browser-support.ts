/**
 * Searches the built files for features that the oldest supported browsers lack. Methods are found by name only, so
 * names that other objects also have are not checked.
 */
import { readdirSync, readFileSync } from "node:fs";
import { oldestBrowsers } from "./oldest-browsers.ts";
import { supportedNames, unsupportedMembers, unsupportedObjects } from "./unsupported-features.ts";

const folder = process.env.DIST ?? "dist";

const ignoredFeatures = new Set([
  // The app adds these if they are missing.
  "AbortSignal.timeout",
  // The code uses these only if the browser has them.
  "captureStackTrace",
  "checkVisibility",
  "requestIdleCallback",
  "startViewTransition",
  "toHex",
  "Error.captureStackTrace",
  "Uint8Array.fromHex",
  // Objects of libraries have methods with the same names.
  "grow",
  "intersection",
  "maximize",
  "requestSubmit",
  "union",
]);

/** The PDF library contains its own polyfills. A browser test opens a document without these features. */
const filesWithPolyfills = /^(open-pdf|pdf\.worker)-/;

const page =
  /^(Document|Element|HTML\w*Element|Node|Window|Response|Request|Blob|AbortSignal|URL|URLSearchParams|Event)$/;
const language = /^(Array|ArrayBuffer|Atomics|BigInt|Date|Map|Math|Number|Object|Promise|RegExp|Set|String|\w+Array)$/;

const members = new Set(unsupportedMembers.map(({ owner, name }) => `${owner}.${name}`));
const methods = new Set(
  unsupportedMembers
    .filter(({ owner, name }) => !unsupportedObjects.has(owner) && !supportedNames.has(name))
    .flatMap(({ owner, name }) => (page.test(owner) || language.test(owner) ? name : [])),
);

/**
 * Uses of `inert` that do no harm in browsers without it: dialogs and the phone's menu also set `aria-hidden` and keep
 * the focus themselves, and the other elements contain nothing to focus or disappear at once.
 */
const harmlessInertUses = [
  /instanceof \w+\.HTMLElement(\?|&&\()\w+\.inert=/g,
  /\w+\.inert=(?=\w+,\w+\?\w+\.setAttribute\(`aria-hidden`)/g,
  /width:0,height:0\},inert:/g,
  /this\.el\.inert=/g,
];

function* findScriptFeatures(script: string): Generator<string> {
  for (const [, owner, name] of script.matchAll(/(?<![\w$.])([A-Z]\w+)\??\.(\w+)/g)) {
    if (members.has(`${owner}.${name}`)) yield `${owner}.${name}`;
  }
  for (const [, name = ""] of script.matchAll(/\bnew ([A-Z]\w+)/g))
    if (unsupportedObjects.has(name)) yield `new ${name}`;
  for (const [, name = ""] of script.matchAll(/\.(\w+)\(/g)) if (methods.has(name)) yield name;
  if (/\(\?<[=!]/.test(script)) yield "a lookbehind";
  if (script.includes(":has(")) yield ":has()";
  const rest = harmlessInertUses.reduce((text, use) => text.replace(use, ""), script);
  if (/\.inert=[^=]|[{,]inert:|Attribute\([`"']inert|<[^<>]* inert[\s=>]/.test(rest)) yield "inert";
}

/**
 * Finds new CSS features that have no fallback for older browsers: an older declaration of the same property before the
 * new one. Variables and selectors cannot have such a fallback. Skips styles inside `@supports`.
 */
function* findStyleFeatures(sheet: string): Generator<string> {
  const unconditionalStyles = sheet.replace(/@supports[^{]*\{(?:[^{}]*\{[^{}]*\})*[^{}]*\}/g, "");
  for (const [selector] of unconditionalStyles.matchAll(/[^{}]*(?::has\(|\[inert)[^{}]*(?=\{)/g)) yield selector;
  for (const [, rule = ""] of unconditionalStyles.matchAll(/\{([^{}]*)\}/g)) {
    const olderProperties: string[] = [];
    for (const line of rule.split(";")) {
      const property = line.split(":")[0] ?? "";
      const isUnsupported = /color-mix\(|\d[dsl]v[hw]\b/.test(line);
      if (
        isUnsupported &&
        (line.includes("var(") || !olderProperties.some((previousProperty) => property.startsWith(previousProperty)))
      )
        yield line;
      if (!isUnsupported && property) olderProperties.push(property);
    }
  }
}

const problems = new Set<string>();
for (const name of readdirSync(`${folder}/assets`).filter(
  (fileName) => /\.(js|css)$/.test(fileName) && !filesWithPolyfills.test(fileName),
)) {
  const text = readFileSync(`${folder}/assets/${name}`, "utf8");
  for (const use of name.endsWith(".js") ? findScriptFeatures(text) : findStyleFeatures(text)) {
    if (!ignoredFeatures.has(use)) problems.add(`${use} (${name})`);
  }
}

if (problems.size > 0) {
  const browsers = Object.entries(oldestBrowsers).map((browser) => browser.join(" "));
  console.error(`Missing in one of ${browsers.join(", ")}:\n${[...problems].join("\n")}`);
  process.exitCode = 1;
}
