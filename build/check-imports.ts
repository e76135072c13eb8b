/**
 * Checks that the folders of `src/` import each other in one direction only, also for types. Dynamic imports are not
 * checked, because they load their code on demand.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize, relative } from "node:path";

const base = ["screen", "utilities", "translations"];
const allowedFolders: Record<string, string[]> = {
  translations: [],
  screen: [],
  utilities: ["translations"],
  bridge: base,
  core: [...base, "bridge"],
  services: [...base, "bridge", "core"],
  records: [...base, "core", "services"],
  kit: [...base, "core", "services", "records"],
  shell: [...base, "bridge", "core", "services", "records", "kit"],
  scheduling: [...base, "bridge", "core", "services", "records", "kit", "shell"],
  "health-record": [...base, "bridge", "core", "services", "records", "kit", "shell"],
  staff: [...base, "core", "services", "records", "kit", "shell"],
  pages: [...base, "bridge", "core", "services", "records", "kit", "shell", "scheduling", "health-record", "staff"],
};

const importPattern = /^\s*(?:import|export)\s+(type\b)?(?:[^"';]*?\sfrom\s+)?["'](\.{1,2}\/[^"']+)["']/gm;

/** Returns the page folder that a file belongs to, or undefined. */
const getPageFolder = (file: string) => /^pages\/([^/]+)\//.exec(file)?.[1];

function allowed(importer: string, target: string): boolean {
  const folder = importer.split("/")[0] ?? "";
  const targetFolder = target.split("/")[0] ?? "";
  // Files directly in `src/`, and imports of style sheets, are always allowed.
  if (!importer.includes("/") || targetFolder === "styles") return true;
  if (folder !== targetFolder) return allowedFolders[folder]?.includes(targetFolder) ?? false;
  // A page may import only the `index.ts` of another page.
  return (
    folder !== "pages" ||
    getPageFolder(importer) === getPageFolder(target) ||
    /^pages\/[^/]+\/index\.tsx?$/.test(target)
  );
}

/**
 * Type imports are also allowed for the application object, which combines members from all folders, and for the table
 * of stored data. Only `utilities/` must not know the application object.
 */
const canImportAppType = (importer: string, target: string): boolean =>
  ["core/kiv.ts", "core/create-kiv.ts", "core/memory/stored-values.ts"].includes(importer) ||
  (target === "core/kiv.ts" && !importer.startsWith("utilities/"));

const problems: string[] = [];
for (const name of readdirSync("src", { recursive: true, encoding: "utf8" })) {
  if (!/\.tsx?$/.test(name) || /\.test\.tsx?$|testing\.tsx?$/.test(name)) continue;
  const file = `src/${name}`;
  const text = readFileSync(file, "utf8");
  for (const [, isType, specifier = ""] of text.matchAll(importPattern)) {
    const from = relative("src", file);
    const target = relative("src", normalize(join(dirname(file), specifier)));
    if (isType && canImportAppType(from, target)) continue;
    if (!allowed(from, target)) problems.push(`${file} must not import ${target}`);
  }
}

for (const problem of problems) console.error(problem);
if (problems.length > 0) process.exit(1);
