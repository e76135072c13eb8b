/**
 * Returns the index of the page that the user is reading: the one whose top edge is nearest to the top of the visible
 * area. At the end of the document it is always the last page. `pageTops` contains the position of each page's top
 * edge.
 */
export function getVisiblePageIndex(pageTops: number[], scrollTop: number, isAtEnd: boolean): number {
  if (isAtEnd) return Math.max(0, pageTops.length - 1);
  let nearestPage = 0;
  pageTops.forEach((top, page) => {
    if (Math.abs(top - scrollTop) < Math.abs((pageTops[nearestPage] ?? 0) - scrollTop)) nearestPage = page;
  });
  return nearestPage;
}
