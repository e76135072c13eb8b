import { type Fields, toText } from "../kernel/fields.ts";
import { refusal } from "../kernel/responses.ts";

const MAX_FILE_BYTES = 10 * 1024 * 1024;

/** Parses the file fields of a form. Throws a refusal if the file is unreadable or too large. */
export const parseUploadedFile = (data: Fields) => {
  const [filename, content] = [toText(data.filename), toText(data.content)];
  if (!filename || !content.startsWith("data:")) throw refusal("This file could not be read.");
  if (content.length * 0.75 > MAX_FILE_BYTES) throw refusal("This file is too large. It can have 10 MB.");
  return { filename, content, type: toText(data.type) || "3", custom_field: toText(data.custom_field) };
};
