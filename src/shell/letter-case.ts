export function ucOnlyFirst(value: unknown): string {
  const text = String(value);
  return text.charAt(0).toUpperCase() + text.slice(1);
}

export const ucFirst = (text: string | null | undefined): string => (text ? ucOnlyFirst(text.toLowerCase()) : "");

/** Names arrive in capitals from many clinics; initials such as "a.b.c." stay as the clinic wrote them. */
export function ucFirstAll<Text extends string | null | undefined>(text: Text): Text | string {
  if (!text) return text;
  return text
    .split(" ")
    .map((word) => (word.split(".").length > 2 ? word : ucFirst(word)))
    .join(" ")
    .trim();
}
