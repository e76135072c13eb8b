/** Matches the route of an invitation that interrupted a search, and captures the search criteria. */
const INVITATION_WITH_SEARCH_PATTERN = /^profile\/invitation\/search-fallback\/(query.*)$/;

/** Returns the page that opens after a user has accepted an invitation: the interrupted search, or the appointments. */
export function getPageAfterInvitation(route: string): { page: string; route?: string } {
  const [, searchQuery] = INVITATION_WITH_SEARCH_PATTERN.exec(route) ?? [];
  return searchQuery ? { page: "search", route: `search/${searchQuery}` } : { page: "reservations" };
}
