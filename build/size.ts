/**
 * Prints the compressed size of the code and styles that each lazy part of the app adds, and of what users load on
 * typical ways through the app. Fails if one of these ways exceeds its maximum size.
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

const entryChunkName = Object.keys(manifest).find((name) => manifest[name]?.isEntry) ?? "";
const initialFiles = collectFiles(entryChunkName);
/** The chunk with the header and menu around every page. */
const frameChunkName = Object.keys(manifest).find((name) => manifest[name]?.name === "frame");

for (const [name, chunk] of Object.entries(manifest)) {
  if (!chunk.isDynamicEntry) continue;
  const own = [...collectFiles(name)].filter((file) => !initialFiles.has(file));
  console.log(
    `${name.replace("src/", "").replace("pages/", "").padEnd(56)}${getCompressedKilobytes(own).toFixed(1).padStart(8)} KB`,
  );
}

const slotPageChunkNames = ["src/pages/availabilities/index.ts"];
/**
 * What users load on typical ways through the app, with the maximum size in KB. Translations and files that are
 * preloaded in idle time are not counted.
 */
const userJourneys: [name: string, parts: string[], limit: number, countedFilePattern?: RegExp][] = [
  // Counts the sign-in page, because it is the first page of most visitors.
  ["first page, code alone", ["src/pages/login/index.ts"], 132, /\.js$/],
  ["link to free slots", slotPageChunkNames, 287],
  [
    "whole booking",
    ["src/pages/search/index.ts", "src/pages/login/index.ts", ...slotPageChunkNames, "src/pages/booking/index.ts"],
    391,
  ],
];

console.log("");
for (const [name, chunkNames, limit, countedFilePattern = /./] of userJourneys) {
  const files = new Set(initialFiles);
  for (const chunkName of [frameChunkName, ...chunkNames]) {
    if (!chunkName || !manifest[chunkName]) throw new Error(`The build has no part ${chunkName}`);
    collectFiles(chunkName, files);
  }
  const total = getCompressedKilobytes([...files].filter((file) => countedFilePattern.test(file)));
  console.log(`${name.padEnd(56)}${total.toFixed(1).padStart(8)} KB (at most ${limit})`);
  if (total > limit) process.exitCode = 1;
}
if (process.exitCode) console.error("Too heavy.");
