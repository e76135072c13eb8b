import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import type { Plugin } from "vite";

const brotli = promisify(brotliCompress);
const zip = promisify(gzip);

const pays = /\.(js|css|json|svg|html)$/;

/** Lays a compressed copy beside each built file, so that a server has nothing to do but to send it. */
export function compressedFiles(): Plugin {
  return {
    name: "compressed-files",
    apply: "build",
    async writeBundle({ dir = "dist" }) {
      const names = (await readdir(dir, { recursive: true })).filter((name) => pays.test(name));
      await Promise.all(
        names.map(async (name) => {
          const file = join(dir, name);
          const content = await readFile(file);
          // Higher levels take seconds for one hundredth less.
          const quality = { [constants.BROTLI_PARAM_QUALITY]: 6 };
          await writeFile(`${file}.br`, await brotli(content, { params: quality }));
          await writeFile(`${file}.gz`, await zip(content));
        }),
      );
    },
  };
}
