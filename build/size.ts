/** Prints the compressed JavaScript that the first page costs, and what each page adds. */
import { readFileSync } from "node:fs";
import { gzipSync } from "node:zlib";

interface Chunk {
  file: string;
  imports?: string[];
  isEntry?: boolean;
  isDynamicEntry?: boolean;
}

const limit = 150;
const manifest: Record<string, Chunk> = JSON.parse(readFileSync("dist/.vite/manifest.json", "utf8"));

function filesOf(name: string, found = new Set<string>()): Set<string> {
  const chunk = manifest[name];
  if (!chunk || found.has(chunk.file)) return found;
  if (chunk.file.endsWith(".js")) found.add(chunk.file);
  for (const each of chunk.imports ?? []) filesOf(each, found);
  return found;
}

const kilobytes = (files: Iterable<string>) =>
  [...files].reduce((sum, file) => sum + gzipSync(readFileSync(`dist/${file}`)).length, 0) / 1024;

const entry = Object.keys(manifest).find((name) => manifest[name]?.isEntry) ?? "";
const first = filesOf(entry);
// The first page a visitor meets is a classic one; its own code and the common views come with it.
const withFirstPage = new Set(first);
for (const name of ["src/shell/frame.ts", "src/pages/login/index.ts"]) {
  filesOf(name, withFirstPage);
}
const total = kilobytes(withFirstPage);

console.log(`first page${" ".repeat(34)}${total.toFixed(1).padStart(8)} KB (at most ${limit})`);
for (const [name, chunk] of Object.entries(manifest)) {
  if (!chunk.isDynamicEntry) continue;
  const own = [...filesOf(name)].filter((file) => !first.has(file));
  console.log(
    `${name.replace("src/", "").replace("pages/", "").padEnd(44)}${kilobytes(own).toFixed(1).padStart(8)} KB`,
  );
}
if (total > limit) {
  console.error("The first page is too heavy.");
  process.exitCode = 1;
}
