/**
 * Larger images are reduced to this width or height. This is enough for a sharp print, because images are small on the
 * receipt.
 */
const MAX_IMAGE_SIDE_PX = 600;

async function load(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = "anonymous";
  image.src = url;
  await image.decode();
  return image;
}

/**
 * Loads an image and converts it to a PNG data URL, because the PDF supports only some formats. Returns undefined if
 * the image cannot be loaded.
 */
export async function loadImageAsDataUrl(url: string | null | undefined): Promise<string | undefined> {
  if (!url) return undefined;
  try {
    const image = await load(url);
    const scale = Math.min(1, MAX_IMAGE_SIDE_PX / Math.max(image.naturalWidth, image.naturalHeight));
    const canvas = document.createElement("canvas");
    canvas.width = Math.round(image.naturalWidth * scale);
    canvas.height = Math.round(image.naturalHeight * scale);
    canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/png");
  } catch {
    return undefined;
  }
}

export function convertToHexColor(color: string): string {
  const context = document.createElement("canvas").getContext("2d");
  if (!context) return "#000000";
  context.fillStyle = color;
  // The browser returns semi-transparent colors as "rgba(…)". The receipt uses black instead.
  return context.fillStyle.startsWith("#") ? context.fillStyle : "#000000";
}
