/** What a patient has at hand: a scan, a photo, a letter. The clinic's staff also attach files of its own systems. */
const FOR_PATIENTS = ["pdf", "jpg", "jpeg", "png"];
const FOR_STAFF = [...FOR_PATIENTS, "bmp", "tiff", "doc", "docx", "zip"];

export const supportedExtensions = (isAdmin: boolean): readonly string[] => (isAdmin ? FOR_STAFF : FOR_PATIENTS);

/** For the `accept` attribute of a file input. */
export const acceptedTypes = (isAdmin: boolean): string =>
  supportedExtensions(isAdmin)
    .map((extension) => `.${extension}`)
    .join(",");

/** An empty file is mostly one that is still being downloaded. */
export const isFileSupported = (file: File, isAdmin: boolean): boolean =>
  file.size > 0 && supportedExtensions(isAdmin).some((extension) => file.name.toLowerCase().endsWith(`.${extension}`));
