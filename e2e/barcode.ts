import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Code 39: five bars and the four gaps between them for each character; "w" is wide, "n" narrow. */
const barPatterns: Record<string, string> = {
  "0": "nnnwwnwnn",
  "1": "wnnwnnnnw",
  "2": "nnwwnnnnw",
  "3": "wnwwnnnnn",
  "4": "nnnwwnnnw",
  "5": "wnnwwnnnn",
  "6": "nnwwwnnnn",
  "7": "nnnwnnwnw",
  "8": "wnnwnnwnn",
  "9": "nnwwnnwnn",
  A: "wnnnnwnnw",
  "*": "nwnnwnwnn",
};

const BAR_WIDTH = 4;
const IMAGE_SIZE = 1200;
const WHITE = 235;
const BLACK = 16;

/** Returns the brightness of one row of pixels across the barcode, centred in the image. */
function createBarcodeRow(code: string): Buffer {
  const bars = [...`*${code}*`].flatMap((letter) => {
    const pattern = barPatterns[letter];
    if (!pattern) throw new Error(`The test knows no bars for "${letter}"`);
    const widths = [...pattern].map((width) => (width === "w" ? 3 : 1));
    return [...widths, 1].map((width, index) => Buffer.alloc(width * BAR_WIDTH, index % 2 === 0 ? BLACK : WHITE));
  });
  const line = Buffer.alloc(IMAGE_SIZE, WHITE);
  const barPixels = Buffer.concat(bars);
  barPixels.copy(line, (IMAGE_SIZE - barPixels.length) >> 1);
  return line;
}

/** Writes a video of a barcode for the browser's fake camera, and returns the file's path. */
export function createBarcodeVideo(code: string): string {
  const [line, blankLine] = [createBarcodeRow(code), Buffer.alloc(IMAGE_SIZE, WHITE)];
  const rows = Array.from({ length: IMAGE_SIZE }, (_, row) =>
    Math.abs(row - IMAGE_SIZE / 2) < 150 ? line : blankLine,
  );
  const frame = Buffer.concat([Buffer.from("FRAME\n"), ...rows, Buffer.alloc(IMAGE_SIZE ** 2 / 2, 128)]);
  const file = join(mkdtempSync(join(tmpdir(), "camera-")), "barcode.y4m");
  writeFileSync(
    file,
    Buffer.concat([Buffer.from(`YUV4MPEG2 W${IMAGE_SIZE} H${IMAGE_SIZE} F10:1 Ip A1:1 C420jpeg\n`), frame, frame]),
  );
  return file;
}
