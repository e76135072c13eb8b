/**
 * Keeps the arrows between the folders pointing one way. Type imports are free; code that loads on demand too, since
 * it costs the first page nothing.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize, relative } from "node:path";

const shared: Record<string, string[]> = {
  screen: [],
  // The translator holds no state of the app, so the helpers may word their own texts.
  utilities: ["core/translator.ts"],
  bridge: ["utilities", "screen", "core/translator.ts"],
  core: ["screen", "utilities", "bridge"],
  records: ["screen", "utilities", "core"],
  kit: ["screen", "utilities", "core", "records"],
  shell: ["screen", "utilities", "core", "records", "kit"],
  phrases: [],
  styles: [],
};
const everyPage = ["screen", "utilities", "core", "records", "kit", "shell", "bridge"];

const staticImport = /^\s*(?:import|export)\s+(?!type\b)(?:[^"';]*?\sfrom\s+)?["'](\.{1,2}\/[^"']+)["']/gm;

function allowed(from: string, target: string): boolean {
  const room = from.split("/")[0] ?? "";
  const targetRoom = target.split("/")[0] ?? "";
  if (!from.includes("/") || room === targetRoom) return true;
  const doors = shared[room] ?? everyPage;
  if (doors.some((door) => target === door || target.startsWith(`${door}/`))) return true;
  return !shared[room] && !shared[targetRoom] && /^[^/]+\/index\.tsx?$/.test(target);
}

const faults: string[] = [];
for (const name of readdirSync("src", { recursive: true, encoding: "utf8" })) {
  if (!/\.tsx?$/.test(name) || /\.test\.tsx?$|testing\.tsx?$/.test(name)) continue;
  const file = `src/${name}`;
  const text = readFileSync(file, "utf8");
  for (const [, specifier = ""] of text.matchAll(staticImport)) {
    const from = relative("src", file);
    const target = relative("src", normalize(join(dirname(file), specifier)));
    if (!allowed(from, target)) faults.push(`${file} must not import ${target}`);
  }
}

for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exit(1);
