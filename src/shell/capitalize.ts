export function ucOnlyFirst(value: unknown): string {
  const text = String(value);
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export const ucFirst = (text: string | null | undefined): string => (text ? ucOnlyFirst(text.toLowerCase()) : "");

/** Capitalizes names, because many clinics store them in capitals. Initials such as "a.b.c." stay unchanged. */
export function ucFirstAll<Text extends string | null | undefined>(text: Text): Text | string {
  if (!text) return text;
  return text
    .split(" ")
    .map((word) => (word.split(".").length > 2 ? word : ucFirst(word)))
    .join(" ")
    .trim();
}
