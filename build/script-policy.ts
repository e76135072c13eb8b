import { createHash } from "node:crypto";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Plugin } from "vite";

/**
 * The start page holds one script of its own, which changes with every build. A server that allows no other written
 * into the page reads here how to know it.
 */
export function scriptPolicy(): Plugin {
  return {
    name: "script-policy",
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
