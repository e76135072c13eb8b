import { mkdtempSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Code 39: five bars and the four gaps between them; "w" is wide. */
const patterns: Record<string, string> = {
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

const MODULE = 4;
const SIDE = 1200;
const WHITE = 235;
const BLACK = 16;

/** The brightness of a line across the barcode, in the middle of the picture. */
function barcodeLine(code: string): Buffer {
  const bars = [...`*${code}*`].flatMap((letter) => {
    const pattern = patterns[letter];
    if (!pattern) throw new Error(`The test knows no bars for "${letter}"`);
    const widths = [...pattern].map((width) => (width === "w" ? 3 : 1));
    return [...widths, 1].map((width, index) => Buffer.alloc(width * MODULE, index % 2 === 0 ? BLACK : WHITE));
  });
  const line = Buffer.alloc(SIDE, WHITE);
  const drawn = Buffer.concat(bars);
  drawn.copy(line, (SIDE - drawn.length) >> 1);
  return line;
}

/** A film for the browser's pretended camera: it looks at a barcode all the time. Answers with the file. */
export function filmOfBarcode(code: string): string {
  const [line, blank] = [barcodeLine(code), Buffer.alloc(SIDE, WHITE)];
  const picture = Array.from({ length: SIDE }, (_, row) => (Math.abs(row - SIDE / 2) < 150 ? line : blank));
  const frame = Buffer.concat([Buffer.from("FRAME\n"), ...picture, Buffer.alloc(SIDE ** 2 / 2, 128)]);
  const file = join(mkdtempSync(join(tmpdir(), "camera-")), "barcode.y4m");
  writeFileSync(
    file,
    Buffer.concat([Buffer.from(`YUV4MPEG2 W${SIDE} H${SIDE} F10:1 Ip A1:1 C420jpeg\n`), frame, frame]),
  );
  return file;
}
