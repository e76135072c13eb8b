/*
 * Computes grey pictures point by point and encodes them as PNG files without an image library.
 * `greyPicture` calls a brightness function for each point, compresses the rows and wraps them in
 * chunks; `chestPicture` supplies such a function.
 */
import { crc32, deflateSync } from "node:zlib";

/** A grey picture as a PNG file; `shade` gives each point's brightness, 0 to 1, for places from 0 to 1. */
export const greyPicture = (width: number, height: number, shade: (x: number, y: number) => number): Buffer => {
  const chunk = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type, "latin1"), data]);
    const frame = Buffer.alloc(8);
    frame.writeUInt32BE(data.length, 0);
    // The checksum covers the type and the data, but not the length.
    frame.writeUInt32BE(crc32(body), 4);
    return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
  };
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Eight bits a point, grey.
  header[8] = 8;
  // Each row starts with a filter byte, left at 0 for no filter, hence `width + 1`.
  const points = Buffer.alloc((width + 1) * height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // Without the limits, a brightness of 1.01 would give 258, which a byte stores as 2, almost
      // black.
      points[y * (width + 1) + x + 1] = Math.round(255 * Math.min(1, Math.max(0, shade(x / width, y / height))));
    }
  }
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([
    signature,
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(points)),
    chunk("IEND", Buffer.alloc(0)),
  ]);
};

/** Two lungs between ribs, as an X-ray shows them. */
export const chestPicture = (): Buffer =>
  greyPicture(900, 1100, (x, y) => {
    // The fourth powers give an even centre with a soft edge.
    const lung = (centre: number) => Math.exp(-(((x - centre) / 0.13) ** 4) - ((y - 0.47) / 0.3) ** 4);
    const ribs = 0.04 * Math.cos(70 * (y - 0.9 * Math.abs(x - 0.5))) * Math.exp(-(((x - 0.5) / 0.34) ** 8));
    const spine = 0.25 * Math.exp(-(((x - 0.5) / 0.045) ** 4));
    const body = Math.exp(-(((x - 0.5) / 0.46) ** 8));
    // Lungs darken the base of 0.62 to about 0.12, and `body` fades the sides to black.
    return body * (0.62 - 0.5 * (lung(0.31) + lung(0.69)) + ribs + spine);
  });
