/**
 * Prints the compressed size of the code and styles that each page adds, and of everything that typical journeys load.
 */
import { readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";

interface ManifestChunk {
  name?: string;
  file: string;
  css?: string[];
  imports?: string[];
  isEntry?: boolean;
  isDynamicEntry?: boolean;
}

const manifest: Record<string, ManifestChunk> = JSON.parse(readFileSync("dist/.vite/manifest.json", "utf8"));

function collectFiles(name: string, files = new Set<string>()): Set<string> {
  const chunk = manifest[name];
  if (!chunk || files.has(chunk.file)) return files;
  files.add(chunk.file);
  for (const style of chunk.css ?? []) files.add(style);
  for (const importedChunk of chunk.imports ?? []) collectFiles(importedChunk, files);
  return files;
}

const getCompressedKilobytes = (files: Iterable<string>) =>
  [...files].reduce((sum, file) => sum + gzipSync(readFileSync(`dist/${file}`)).length, 0) / 1024;

const entry = Object.keys(manifest).find((name) => manifest[name]?.isEntry) ?? "";
const first = collectFiles(entry);
/** The chunk with the header and menu around every page, found by its name. */
const frameChunk = Object.keys(manifest).find((name) => manifest[name]?.name === "frame");

for (const [name, chunk] of Object.entries(manifest)) {
  if (!chunk.isDynamicEntry) continue;
  const own = [...collectFiles(name)].filter((file) => !first.has(file));
  console.log(
    `${name.replace("src/", "").replace("pages/", "").padEnd(56)}${getCompressedKilobytes(own).toFixed(1).padStart(8)} KB`,
  );
}

const slotPageChunks = ["src/pages/availabilities/index.ts"];
/** Sizes without translations and without files that are preloaded in idle time. */
const journeys: [name: string, parts: string[], limit: number, isCounted?: RegExp][] = [
  // Counts the sign-in page, because it is the first page of most visitors.
  ["first page, code alone", ["src/pages/login/index.ts"], 130, /\.js$/],
  ["link to free times", slotPageChunks, 285],
  [
    "whole booking",
    ["src/pages/search/index.ts", "src/pages/login/index.ts", ...slotPageChunks, "src/pages/booking/index.ts"],
    389,
  ],
];

console.log("");
for (const [name, chunkNames, limit, isCounted = /./] of journeys) {
  const files = new Set(first);
  for (const chunkName of [frameChunk, ...chunkNames]) {
    if (!chunkName || !manifest[chunkName]) throw new Error(`The build has no part ${chunkName}`);
    collectFiles(chunkName, files);
  }
  const total = getCompressedKilobytes([...files].filter((file) => isCounted.test(file)));
  console.log(`${name.padEnd(56)}${total.toFixed(1).padStart(8)} KB (at most ${limit})`);
  if (total > limit) process.exitCode = 1;
}
if (process.exitCode) console.error("Too heavy.");
