/**
 * Keeps the arrows between the folders pointing one way, for types too. Code that loads on demand is free, since it
 * costs the first page nothing.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize, relative } from "node:path";

const base = ["screen", "utilities", "phrases"];
const rooms: Record<string, string[]> = {
  phrases: [],
  screen: [],
  utilities: ["phrases"],
  bridge: base,
  core: [...base, "bridge"],
  services: [...base, "bridge", "core"],
  records: [...base, "core", "services"],
  kit: [...base, "core", "services", "records"],
  shell: [...base, "bridge", "core", "services", "records", "kit"],
  visit: [...base, "bridge", "core", "services", "records", "kit", "shell"],
  "health-record": [...base, "bridge", "core", "services", "records", "kit", "shell"],
  staff: [...base, "core", "services", "records", "kit", "shell"],
  pages: [...base, "bridge", "core", "services", "records", "kit", "shell", "visit", "health-record", "staff"],
};

const anyImport = /^\s*(?:import|export)\s+(type\b)?(?:[^"';]*?\sfrom\s+)?["'](\.{1,2}\/[^"']+)["']/gm;

/** The folder of the page that a file belongs to. */
const pageOf = (file: string) => /^pages\/([^/]+)\//.exec(file)?.[1];

function allowed(from: string, target: string): boolean {
  const room = from.split("/")[0] ?? "";
  const targetRoom = target.split("/")[0] ?? "";
  // Style sheets know no code.
  if (!from.includes("/") || targetRoom === "styles") return true;
  if (room !== targetRoom) return rooms[room]?.includes(targetRoom) ?? false;
  // Of another page only what its index offers; the table of pages itself loads them on demand.
  return room !== "pages" || pageOf(from) === pageOf(target) || /^pages\/[^/]+\/index\.tsx?$/.test(target);
}

/**
 * The type of the application object is put together from every room, and known in all but the utilities, which must
 * not even know that there is one. What the stores hold comes from every room as well.
 */
const knowsApplication = (from: string, target: string): boolean =>
  ["core/kiv.ts", "core/assemble.ts", "core/memory/remembered.ts"].includes(from) ||
  (target === "core/kiv.ts" && !from.startsWith("utilities/"));

const faults: string[] = [];
for (const name of readdirSync("src", { recursive: true, encoding: "utf8" })) {
  if (!/\.tsx?$/.test(name) || /\.test\.tsx?$|testing\.tsx?$/.test(name)) continue;
  const file = `src/${name}`;
  const text = readFileSync(file, "utf8");
  for (const [, isType, specifier = ""] of text.matchAll(anyImport)) {
    const from = relative("src", file);
    const target = relative("src", normalize(join(dirname(file), specifier)));
    if (isType && knowsApplication(from, target)) continue;
    if (!allowed(from, target)) faults.push(`${file} must not import ${target}`);
  }
}

for (const fault of faults) console.error(fault);
if (faults.length > 0) process.exit(1);
