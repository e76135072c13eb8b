/** Patients upload scans, photos and letters. Staff may also upload files from the clinic's other systems. */
const PATIENT_FILE_EXTENSIONS = ["pdf", "jpg", "jpeg", "png"];
const STAFF_FILE_EXTENSIONS = [...PATIENT_FILE_EXTENSIONS, "bmp", "tiff", "doc", "docx", "zip"];

export const getSupportedExtensions = (isAdmin: boolean): readonly string[] =>
  isAdmin ? STAFF_FILE_EXTENSIONS : PATIENT_FILE_EXTENSIONS;

/** Returns the `accept` attribute for a file input, such as ".pdf,.jpg". */
export const getAcceptAttribute = (isAdmin: boolean): string =>
  getSupportedExtensions(isAdmin)
    .map((extension) => `.${extension}`)
    .join(",");

/** Also returns false for an empty file, because such a file is usually still being downloaded. */
export const isFileSupported = (file: File, isAdmin: boolean): boolean =>
  file.size > 0 &&
  getSupportedExtensions(isAdmin).some((extension) => file.name.toLowerCase().endsWith(`.${extension}`));
