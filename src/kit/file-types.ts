/** What a patient has at hand: a scan, a photo, a letter. The clinic's staff also attach files of its own systems. */
const FOR_PATIENTS = ["pdf", "jpg", "jpeg", "png"];
const FOR_STAFF = [...FOR_PATIENTS, "bmp", "tiff", "doc", "docx", "zip"];

export const supportedExtensions = (isAdmin: boolean): readonly string[] => (isAdmin ? FOR_STAFF : FOR_PATIENTS);

/** For the `accept` attribute of a file input. */
export const acceptedTypes = (isAdmin: boolean): string =>
  supportedExtensions(isAdmin)
    .map((extension) => `.${extension}`)
    .join(",");

/** Whether the platform takes the file. It also wants to be read once: a file may be gone by the time it is sent. */
export async function isFileSupported(file: File, isAdmin: boolean): Promise<boolean> {
  const extension = /\.([^.]+)$/.exec(file.name)?.[1]?.toLowerCase() ?? "";
  if (!supportedExtensions(isAdmin).includes(extension)) return false;
  const start = await file
    .slice(0, 1)
    .arrayBuffer()
    .catch(() => undefined);
  return !!start?.byteLength;
}
