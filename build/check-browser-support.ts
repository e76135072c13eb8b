/**
 * Searches the built files for features that the oldest supported browsers lack. Finds methods by their name only, and
 * skips names that other objects have in all supported browsers.
 */
import { readdirSync, readFileSync } from "node:fs";
import { oldestBrowsers } from "./oldest-browsers.ts";
import { supportedMemberNames, unsupportedMembers, unsupportedObjects } from "./unsupported-features.ts";

const builtAppFolder = process.env.DIST ?? "dist";

const ignoredFeatures = new Set([
  // Features that the app adds if the browser lacks them.
  "AbortSignal.timeout",
  // Features that the code uses only if the browser has them.
  "captureStackTrace",
  "checkVisibility",
  "requestIdleCallback",
  "startViewTransition",
  "toHex",
  "Error.captureStackTrace",
  "Uint8Array.fromHex",
  // Names that libraries use for methods of their own objects.
  "grow",
  "intersection",
  "maximize",
  "requestSubmit",
  "union",
]);

/**
 * Files of the PDF library. This check skips them, because the library contains its own polyfills. Instead,
 * `e2e/older-browser.test.ts` opens a document in a browser without the newer features.
 */
const filesWithPolyfillsPattern = /^(open-pdf|pdf\.worker)-/;

const webApiObjectPattern =
  /^(Document|Element|HTML\w*Element|Node|Window|Response|Request|Blob|AbortSignal|URL|URLSearchParams|Event)$/;
const languageObjectPattern =
  /^(Array|ArrayBuffer|Atomics|BigInt|Date|Map|Math|Number|Object|Promise|RegExp|Set|String|\w+Array)$/;

const unsupportedMemberNames = new Set(unsupportedMembers.map(({ owner, name }) => `${owner}.${name}`));
const unsupportedMethodNames = new Set(
  unsupportedMembers
    .filter(({ owner, name }) => !unsupportedObjects.has(owner) && !supportedMemberNames.has(name))
    .flatMap(({ owner, name }) => (webApiObjectPattern.test(owner) || languageObjectPattern.test(owner) ? name : [])),
);

/**
 * Uses of `inert` that do no harm in browsers without it: dialogs and the phone's menu also set `aria-hidden` and keep
 * the focus themselves, and the other elements contain nothing to focus or disappear at once.
 */
const harmlessInertPatterns = [
  /instanceof \w+\.HTMLElement(\?|&&\()\w+\.inert=/g,
  /\w+\.inert=(?=\w+,\w+\?\w+\.setAttribute\(`aria-hidden`)/g,
  /width:0,height:0\},inert:/g,
  /this\.el\.inert=/g,
];

function* findUnsupportedScriptFeatures(script: string): Generator<string> {
  for (const [, owner, name] of script.matchAll(/(?<![\w$.])([A-Z]\w+)\??\.(\w+)/g)) {
    if (unsupportedMemberNames.has(`${owner}.${name}`)) yield `${owner}.${name}`;
  }
  for (const [, name = ""] of script.matchAll(/\bnew ([A-Z]\w+)/g))
    if (unsupportedObjects.has(name)) yield `new ${name}`;
  for (const [, name = ""] of script.matchAll(/\.(\w+)\(/g)) if (unsupportedMethodNames.has(name)) yield name;
  if (/\(\?<[=!]/.test(script)) yield "a lookbehind";
  if (script.includes(":has(")) yield ":has()";
  const rest = harmlessInertPatterns.reduce((text, use) => text.replace(use, ""), script);
  if (/\.inert=[^=]|[{,]inert:|Attribute\([`"']inert|<[^<>]* inert[\s=>]/.test(rest)) yield "inert";
}

/**
 * Finds new CSS features without a fallback for older browsers. A fallback is an older declaration of the property
 * before the new one. New selectors and values with variables are always reported, because they cannot have a fallback.
 * Skips styles inside `@supports`.
 */
function* findUnsupportedStyles(sheet: string): Generator<string> {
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
for (const name of readdirSync(`${builtAppFolder}/assets`).filter(
  (fileName) => /\.(js|css)$/.test(fileName) && !filesWithPolyfillsPattern.test(fileName),
)) {
  const text = readFileSync(`${builtAppFolder}/assets/${name}`, "utf8");
  for (const feature of name.endsWith(".js") ? findUnsupportedScriptFeatures(text) : findUnsupportedStyles(text)) {
    if (!ignoredFeatures.has(feature)) problems.add(`${feature} (${name})`);
  }
}

if (problems.size > 0) {
  const browsers = Object.entries(oldestBrowsers).map((browser) => browser.join(" "));
  console.error(`Missing in one of ${browsers.join(", ")}:\n${[...problems].join("\n")}`);
  process.exitCode = 1;
}
