import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** The widths of the five bars and four gaps of each character in a Code 39 barcode. "w" is wide, "n" is narrow. */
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

const NARROW_BAR_WIDTH_PX = 4;
const IMAGE_SIZE_PX = 1200;
const BACKGROUND_BRIGHTNESS = 235;
const BAR_BRIGHTNESS = 16;

/**
 * Returns one row of pixels across the barcode, which is centred in the image. Each byte is the brightness of a pixel.
 */
function createBarcodeRow(code: string): Buffer {
  const bars = [...`*${code}*`].flatMap((character) => {
    const pattern = barPatterns[character];
    if (!pattern) throw new Error(`The test knows no bars for "${character}"`);
    const widths = [...pattern].map((width) => (width === "w" ? 3 : 1));
    return [...widths, 1].map((width, index) =>
      Buffer.alloc(width * NARROW_BAR_WIDTH_PX, index % 2 === 0 ? BAR_BRIGHTNESS : BACKGROUND_BRIGHTNESS),
    );
  });
  const row = Buffer.alloc(IMAGE_SIZE_PX, BACKGROUND_BRIGHTNESS);
  const barPixels = Buffer.concat(bars);
  barPixels.copy(row, (IMAGE_SIZE_PX - barPixels.length) >> 1);
  return row;
}

/** Writes a video of a barcode for the browser's fake camera, and returns the file's path. */
export function writeBarcodeVideo(code: string): string {
  const [barcodeRow, blankRow] = [createBarcodeRow(code), Buffer.alloc(IMAGE_SIZE_PX, BACKGROUND_BRIGHTNESS)];
  const rows = Array.from({ length: IMAGE_SIZE_PX }, (_, row) =>
    Math.abs(row - IMAGE_SIZE_PX / 2) < 150 ? barcodeRow : blankRow,
  );
  const frame = Buffer.concat([Buffer.from("FRAME\n"), ...rows, Buffer.alloc(IMAGE_SIZE_PX ** 2 / 2, 128)]);
  const file = join(mkdtempSync(join(tmpdir(), "camera-")), "barcode.y4m");
  writeFileSync(
    file,
    Buffer.concat([
      Buffer.from(`YUV4MPEG2 W${IMAGE_SIZE_PX} H${IMAGE_SIZE_PX} F10:1 Ip A1:1 C420jpeg\n`),
      frame,
      frame,
    ]),
  );
  return file;
}
