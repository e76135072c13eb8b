/**
 * Checks that the folders of `src/` import each other in one direction only. This also applies to types, with the
 * exceptions in `isTypeImportAllowed`. Dynamic imports are not checked, because they load their code on demand.
 */
import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize, relative } from "node:path";

const baseFolders = ["framework", "utilities", "translations"];
const allowedFolders: Record<string, string[]> = {
  translations: [],
  framework: [],
  utilities: ["translations"],
  bridge: baseFolders,
  core: [...baseFolders, "bridge"],
  services: [...baseFolders, "bridge", "core"],
  records: [...baseFolders, "core", "services"],
  kit: [...baseFolders, "core", "services", "records"],
  shell: [...baseFolders, "bridge", "core", "services", "records", "kit"],
  scheduling: [...baseFolders, "bridge", "core", "services", "records", "kit", "shell"],
  "health-record": [...baseFolders, "bridge", "core", "services", "records", "kit", "shell"],
  staff: [...baseFolders, "core", "services", "records", "kit", "shell"],
  pages: [
    ...baseFolders,
    "bridge",
    "core",
    "services",
    "records",
    "kit",
    "shell",
    "scheduling",
    "health-record",
    "staff",
  ],
};

const importPattern = /^\s*(?:import|export)\s+(type\b)?(?:[^"';]*?\sfrom\s+)?["'](\.{1,2}\/[^"']+)["']/gm;

const getPageFolder = (file: string) => /^pages\/([^/]+)\//.exec(file)?.[1];

function isImportAllowed(importer: string, target: string): boolean {
  const folder = importer.split("/")[0] ?? "";
  const targetFolder = target.split("/")[0] ?? "";
  // Files directly in `src/` may import everything, and all files may import from `src/styles/`.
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
 * Returns whether a file may import a type although its folder may not import the other folder. The files of the
 * application object and of the stored data combine types from all folders. All files outside of `utilities/` may
 * import the type of the application object.
 */
const isTypeImportAllowed = (importer: string, target: string): boolean =>
  ["core/kiv.ts", "core/create-kiv.ts", "core/storage/stored-values.ts"].includes(importer) ||
  (target === "core/kiv.ts" && !importer.startsWith("utilities/"));

const problems: string[] = [];
for (const name of readdirSync("src", { recursive: true, encoding: "utf8" })) {
  if (!/\.tsx?$/.test(name) || /\.test\.tsx?$|testing\.tsx?$/.test(name)) continue;
  const file = `src/${name}`;
  const text = readFileSync(file, "utf8");
  for (const [, isType, specifier = ""] of text.matchAll(importPattern)) {
    const from = relative("src", file);
    const target = relative("src", normalize(join(dirname(file), specifier)));
    if (isType && isTypeImportAllowed(from, target)) continue;
    if (!isImportAllowed(from, target)) problems.push(`${file} must not import ${target}`);
  }
}

for (const problem of problems) console.error(problem);
if (problems.length > 0) process.exit(1);
