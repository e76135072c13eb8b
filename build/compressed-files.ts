import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { brotliCompress, constants, gzip } from "node:zlib";
import type { Plugin } from "vite";

const compressWithBrotli = promisify(brotliCompress);
const compressWithGzip = promisify(gzip);

const compressiblePattern = /\.(js|css|json|svg|html)$/;

const LARGE_FILE_BYTES = 400_000;

/**
 * Creates compressed copies of the built files, so that the web server does not have to compress them for each request.
 */
export function writeCompressedFiles(): Plugin {
  return {
    name: "compressed-files",
    apply: "build",
    async writeBundle({ dir = "dist" }) {
      const names = (await readdir(dir, { recursive: true })).filter((name) => compressiblePattern.test(name));
      await Promise.all(
        names.map(async (name) => {
          const file = join(dir, name);
          const content = await readFile(file);
          // Uses the highest level only for smaller files. Large files would become about 8% smaller, but would take
          // seconds to compress.
          const quality = { [constants.BROTLI_PARAM_QUALITY]: content.length < LARGE_FILE_BYTES ? 11 : 6 };
          await writeFile(`${file}.br`, await compressWithBrotli(content, { params: quality }));
          await writeFile(`${file}.gz`, await compressWithGzip(content));
        }),
      );
    },
  };
}
