import { refusal } from "../kernel/answers.ts";
import { type Fields, text } from "../kernel/fields.ts";

const largest = 10 * 1024 * 1024;

/** A file as forms send it. */
export const readFile = (data: Fields) => {
  const [filename, content] = [text(data.filename), text(data.content)];
  if (!filename || !content.startsWith("data:")) throw refusal("This file could not be read.");
  if (content.length * 0.75 > largest) throw refusal("This file is too large. It can have 10 MB.");
  return { filename, content, type: text(data.type) || "3", custom_field: text(data.custom_field) };
};
