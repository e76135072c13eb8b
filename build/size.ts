/** Prints the compressed code and styles that each page adds, and what a person loads on the way to what they want. */
import { readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";

interface Chunk {
  name?: string;
  file: string;
  css?: string[];
  imports?: string[];
  isEntry?: boolean;
  isDynamicEntry?: boolean;
}

const manifest: Record<string, Chunk> = JSON.parse(readFileSync("dist/.vite/manifest.json", "utf8"));

function filesOf(name: string, found = new Set<string>()): Set<string> {
  const chunk = manifest[name];
  if (!chunk || found.has(chunk.file)) return found;
  found.add(chunk.file);
  for (const style of chunk.css ?? []) found.add(style);
  for (const each of chunk.imports ?? []) filesOf(each, found);
  return found;
}

const kilobytes = (files: Iterable<string>) =>
  [...files].reduce((sum, file) => sum + gzipSync(readFileSync(`dist/${file}`)).length, 0) / 1024;

const entry = Object.keys(manifest).find((name) => manifest[name]?.isEntry) ?? "";
const first = filesOf(entry);
/** What stands around every page; a chunk of its own, so that it is found by its name. */
const frame = Object.keys(manifest).find((name) => manifest[name]?.name === "frame");

for (const [name, chunk] of Object.entries(manifest)) {
  if (!chunk.isDynamicEntry) continue;
  const own = [...filesOf(name)].filter((file) => !first.has(file));
  console.log(
    `${name.replace("src/", "").replace("pages/", "").padEnd(56)}${kilobytes(own).toFixed(1).padStart(8)} KB`,
  );
}

const freeTimes = ["src/pages/availabilities/index.ts"];
/** Without the texts, and without what comes ahead in idle time. */
const ways: [name: string, parts: string[], limit: number, isCounted?: RegExp][] = [
  // The first page a visitor meets is a classic one.
  ["first page, code alone", ["src/pages/login/index.ts"], 130, /\.js$/],
  ["link to free times", freeTimes, 285],
  [
    "whole booking",
    ["src/pages/search/index.ts", "src/pages/login/index.ts", ...freeTimes, "src/pages/booking/index.ts"],
    389,
  ],
];

console.log("");
for (const [name, parts, limit, isCounted = /./] of ways) {
  const files = new Set(first);
  for (const part of [frame, ...parts]) {
    if (!part || !manifest[part]) throw new Error(`The build has no part ${part}`);
    filesOf(part, files);
  }
  const total = kilobytes([...files].filter((file) => isCounted.test(file)));
  console.log(`${name.padEnd(56)}${total.toFixed(1).padStart(8)} KB (at most ${limit})`);
  if (total > limit) process.exitCode = 1;
}
if (process.exitCode) console.error("Too heavy.");
