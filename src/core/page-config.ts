/**
 * Plain pairs that join a route to a `page` or `pageConfig`.
 */
export interface PageEntry {
  pageConfig: string;
  route: string;
}

export interface PageRoute {
  page: string;
  route: string;
}
