/**
 * Looks through the built files for what the oldest supported browsers lack. A method is known by its name only, so that
 * just those of the language and of page elements are looked for, and no names that other objects have as well.
 */
import { readdirSync, readFileSync } from "node:fs";
import { newerMembers, newerObjects, olderNames } from "./newer-features.ts";
import { oldestBrowsers } from "./oldest-browsers.ts";

const folder = process.env.DIST ?? "dist";

const harmless = new Set([
  // Added where they are missing
  "AbortSignal.timeout",
  // Used only where the browser has them
  "captureStackTrace",
  "checkVisibility",
  "requestIdleCallback",
  "startViewTransition",
  "toHex",
  "Error.captureStackTrace",
  "Uint8Array.fromHex",
  // Names that objects of the libraries have too
  "grow",
  "intersection",
  "maximize",
  "requestSubmit",
  "union",
]);

/** The PDF library brings along whatever a browser lacks; a journey reads a document without it. */
const selfSufficient = /^(open-pdf|pdf\.worker)-/;

const page =
  /^(Document|Element|HTML\w*Element|Node|Window|Response|Request|Blob|AbortSignal|URL|URLSearchParams|Event)$/;
const language = /^(Array|ArrayBuffer|Atomics|BigInt|Date|Map|Math|Number|Object|Promise|RegExp|Set|String|\w+Array)$/;

const members = new Set(newerMembers.map(({ owner, name }) => `${owner}.${name}`));
const methods = new Set(
  newerMembers
    .filter(({ owner, name }) => !newerObjects.has(owner) && !olderNames.has(name))
    .flatMap(({ owner, name }) => (page.test(owner) || language.test(owner) ? name : [])),
);

/**
 * Uses of `inert` that lose nothing where it is missing: overlays and the phone's menu hide the page from screen readers
 * too, and keep the focus by themselves; a list's own measure of how far it is scrolled holds nothing to reach; and the
 * menu itself is gone in a moment.
 */
const harmlessInert = [
  /instanceof \w+\.HTMLElement(\?|&&\()\w+\.inert=/g,
  /\w+\.inert=(?=\w+,\w+\?\w+\.setAttribute\(`aria-hidden`)/g,
  /width:0,height:0\},inert:/g,
  /this\.el\.inert=/g,
];

function* uses(script: string): Generator<string> {
  for (const [, owner, name] of script.matchAll(/(?<![\w$.])([A-Z]\w+)\??\.(\w+)/g)) {
    if (members.has(`${owner}.${name}`)) yield `${owner}.${name}`;
  }
  for (const [, name = ""] of script.matchAll(/\bnew ([A-Z]\w+)/g)) if (newerObjects.has(name)) yield `new ${name}`;
  for (const [, name = ""] of script.matchAll(/\.(\w+)\(/g)) if (methods.has(name)) yield name;
  if (/\(\?<[=!]/.test(script)) yield "a lookbehind";
  if (script.includes(":has(")) yield ":has()";
  const rest = harmlessInert.reduce((text, use) => text.replace(use, ""), script);
  if (/\.inert=[^=]|[{,]inert:|Attribute\([`"']inert|<[^<>]* inert[\s=>]/.test(rest)) yield "inert";
}

/**
 * Such a value voids its line, so that another one has to stand before it. With a variable not even that helps. A selector
 * that is not understood takes its whole rule away. What only adds to the looks asks by `@supports` first.
 */
function* looks(sheet: string): Generator<string> {
  const plain = sheet.replace(/@supports[^{]*\{(?:[^{}]*\{[^{}]*\})*[^{}]*\}/g, "");
  for (const [selector] of plain.matchAll(/[^{}]*(?::has\(|\[inert)[^{}]*(?=\{)/g)) yield selector;
  for (const [, rule = ""] of plain.matchAll(/\{([^{}]*)\}/g)) {
    const seen: string[] = [];
    for (const line of rule.split(";")) {
      const property = line.split(":")[0] ?? "";
      const isNew = /color-mix\(|\d[dsl]v[hw]\b/.test(line);
      if (isNew && (line.includes("var(") || !seen.some((before) => property.startsWith(before)))) yield line;
      if (!isNew && property) seen.push(property);
    }
  }
}

const faults = new Set<string>();
for (const name of readdirSync(`${folder}/assets`).filter(
  (file) => /\.(js|css)$/.test(file) && !selfSufficient.test(file),
)) {
  const text = readFileSync(`${folder}/assets/${name}`, "utf8");
  for (const use of name.endsWith(".js") ? uses(text) : looks(text)) {
    if (!harmless.has(use)) faults.add(`${use} (${name})`);
  }
}

if (faults.size > 0) {
  const browsers = Object.entries(oldestBrowsers).map((browser) => browser.join(" "));
  console.error(`Missing in one of ${browsers.join(", ")}:\n${[...faults].join("\n")}`);
  process.exitCode = 1;
}
