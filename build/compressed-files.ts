import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import type { Plugin } from "vite";

const brotli = promisify(brotliCompress);
const zip = promisify(gzip);

const pays = /\.(js|css|json|svg|html)$/;

const LARGE = 400_000;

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
          // The highest level saves a slow phone a twelfth of the way, but takes seconds for the few largest files.
          const quality = { [constants.BROTLI_PARAM_QUALITY]: content.length < LARGE ? 11 : 6 };
          await writeFile(`${file}.br`, await brotli(content, { params: quality }));
          await writeFile(`${file}.gz`, await zip(content));
        }),
      );
    },
  };
}
