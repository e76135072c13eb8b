/** An id from outside as one segment of a REST path or route. The "@" of portal ids stays readable. */
export function pathSegment(id: unknown): string {
  const text = String(id ?? "");
  // A browser would read a segment of dots as a step through the path.
  if (/^\.{1,2}$/.test(text)) return text.replaceAll(".", "%252E");
  return encodeURIComponent(text).replaceAll("%40", "@");
}
