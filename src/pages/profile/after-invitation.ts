/** The invitation stood in the way of a search, whose criteria follow. */
const OF_A_SEARCH = /^profile\/invitation\/search-fallback\/(query.*)$/;

/** Where somebody goes who has an account now: on with the search, or to the appointments. */
export function afterInvitation(route: string): { page: string; route?: string } {
  const [, query] = OF_A_SEARCH.exec(route) ?? [];
  return query ? { page: "search", route: `search/${query}` } : { page: "reservations" };
}
