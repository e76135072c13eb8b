/**
 * The page that a person reads, counted from 0: the one whose border lies nearest to the top of what they see. At the
 * end it is the last, however short that page is. `tops` holds where each page begins.
 */
export function pageInView(tops: number[], scrolled: number, isAtEnd: boolean): number {
  if (isAtEnd) return Math.max(0, tops.length - 1);
  let nearest = 0;
  tops.forEach((top, page) => {
    if (Math.abs(top - scrolled) < Math.abs((tops[nearest] ?? 0) - scrolled)) nearest = page;
  });
  return nearest;
}
