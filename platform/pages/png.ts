/*
 * Draws greyscale images in code and encodes them as PNG files in memory. A brightness function is
 * sampled once for each pixel, and the samples are compressed and wrapped in the chunks that the
 * format requires. The X-ray is such a function: a formula for body, lungs, ribs and spine.
 */
import { crc32, deflateSync } from "node:zlib";

/**
 * Creates a greyscale PNG file. `getBrightness` returns the brightness of a pixel, 0 to 1; its coordinates are also
 * from 0 to 1.
 */
export const createGreyscalePng = (
  width: number,
  height: number,
  getBrightness: (x: number, y: number) => number,
): Buffer => {
  const createChunk = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type, "latin1"), data]);
    const frame = Buffer.alloc(8);
    frame.writeUInt32BE(data.length, 0);
    // The checksum covers the type and the data, while the length before it counts the data alone.
    frame.writeUInt32BE(crc32(body), 4);
    return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
  };
  const header = Buffer.alloc(13);
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Eight bits per pixel, greyscale.
  header[8] = 8;
  // Each row starts with one extra byte, left at 0, which tells PNG readers that the row is
  // unfiltered. With width 900, pixel (0, 1) is therefore at 901 + 1 = 902.
  const pixels = Buffer.alloc((width + 1) * height);
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      pixels[y * (width + 1) + x + 1] = Math.round(
        255 * Math.min(1, Math.max(0, getBrightness(x / width, y / height))),
      );
    }
  }
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
  return Buffer.concat([
    signature,
    createChunk("IHDR", header),
    createChunk("IDAT", deflateSync(pixels)),
    createChunk("IEND", Buffer.alloc(0)),
  ]);
};

export const createChestXrayPng = (): Buffer =>
  createGreyscalePng(900, 1100, (x, y) => {
    const getLungDarkness = (centre: number) => Math.exp(-(((x - centre) / 0.13) ** 4) - ((y - 0.47) / 0.3) ** 4);
    const ribs = 0.04 * Math.cos(70 * (y - 0.9 * Math.abs(x - 0.5))) * Math.exp(-(((x - 0.5) / 0.34) ** 8));
    const spine = 0.25 * Math.exp(-(((x - 0.5) / 0.045) ** 4));
    const body = Math.exp(-(((x - 0.5) / 0.46) ** 8));
    return body * (0.62 - 0.5 * (getLungDarkness(0.31) + getLungDarkness(0.69)) + ribs + spine);
  });
