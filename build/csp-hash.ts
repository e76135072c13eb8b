import { createHash } from "node:crypto";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Plugin } from "vite";

/**
 * Writes the hash of the inline script in the start page to `scripts.conf`, for web servers with a Content Security
 * Policy. The script and its hash change with every build.
 */
export function writeCspHash(): Plugin {
  return {
    name: "csp-hash",
    apply: "build",
    async writeBundle({ dir = "dist" }) {
      const page = await readFile(join(dir, "index.html"), "utf8");
      const hashes = [...page.matchAll(/<script>([\s\S]*?)<\/script>/g)].map(
        ([, script = ""]) => `'sha256-${createHash("sha256").update(script).digest("base64")}'`,
      );
      await writeFile(join(dir, "scripts.conf"), `set $app_scripts "${["'self'", ...hashes].join(" ")}";\n`);
    },
  };
}
