/** Encodes an id as one segment of a REST path or route. Keeps the "@" in ids of portals readable. */
export function encodePathSegment(id: unknown): string {
  const text = String(id ?? "");
  // Encodes "." and ".." twice. If they were encoded once, browsers would still treat them as relative paths.
  if (/^\.{1,2}$/.test(text)) return text.replaceAll(".", "%252E");
  return encodeURIComponent(text).replaceAll("%40", "@");
}
