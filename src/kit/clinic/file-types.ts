/** MIME types by file extension. Patients upload scans, photos and letters. */
const PATIENT_FILE_TYPES: Readonly<Record<string, string>> = {
  pdf: "application/pdf",
  jpg: "image/jpeg",
  jpeg: "image/jpeg",
  png: "image/png",
};
/** Staff may also upload files from the clinic's other systems. */
const STAFF_FILE_TYPES: typeof PATIENT_FILE_TYPES = {
  ...PATIENT_FILE_TYPES,
  bmp: "image/bmp",
  tiff: "image/tiff",
  doc: "application/msword",
  docx: "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  zip: "application/zip",
};

const getFileTypes = (isAdmin: boolean) => (isAdmin ? STAFF_FILE_TYPES : PATIENT_FILE_TYPES);

export const getSupportedExtensions = (isAdmin: boolean): readonly string[] => Object.keys(getFileTypes(isAdmin));

/**
 * Returns the `accept` attribute for a file input, such as "application/pdf,.pdf". Lists the MIME types too, because
 * Android's web view does not understand extensions, and would offer no file.
 */
export const getAcceptAttribute = (isAdmin: boolean): string =>
  Object.entries(getFileTypes(isAdmin))
    .flatMap(([extension, mimeType]) => [mimeType, `.${extension}`])
    .join(",");

/**
 * Returns whether the file can be uploaded. Also checks the MIME type, because browsers offer all files of the accepted
 * types, such as "scan.tif" or a photo without an extension. Returns false for an empty file, because such a file is
 * usually still being downloaded.
 */
export const isFileSupported = (file: File, isAdmin: boolean): boolean =>
  file.size > 0 &&
  Object.entries(getFileTypes(isAdmin)).some(
    ([extension, mimeType]) => file.type === mimeType || file.name.toLowerCase().endsWith(`.${extension}`),
  );
