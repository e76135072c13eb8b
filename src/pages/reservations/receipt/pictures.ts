/** Pictures are small on the sheet, so this is sharp in print. */
const LARGEST_SIDE = 600;

async function load(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.crossOrigin = "anonymous";
  image.src = address;
  await image.decode();
  return image;
}

/** The picture in a form that the receipt can hold, whatever the clinic has uploaded; nothing where it cannot be had. */
export async function pictureFor(address: string | null | undefined): Promise<string | undefined> {
  if (!address) return undefined;
  try {
    const image = await load(address);
    const scale = Math.min(1, LARGEST_SIDE / Math.max(image.naturalWidth, image.naturalHeight));
    const canvas = document.createElement("canvas");
    canvas.width = Math.round(image.naturalWidth * scale);
    canvas.height = Math.round(image.naturalHeight * scale);
    canvas.getContext("2d")?.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL("image/png");
  } catch {
    return undefined;
  }
}

/** Any colour of a style sheet in hexadecimal digits. */
export function hexColor(color: string): string {
  const context = document.createElement("canvas").getContext("2d");
  if (!context) return "#000000";
  context.fillStyle = color;
  // One that lets the ground shine through comes as "rgba(…)".
  return context.fillStyle.startsWith("#") ? context.fillStyle : "#000000";
}
