/*
 * Registers the search page with its routes and events. Queries from events and older links pass
 * through showSearchQuery, which writes the current form of the URL and then shows the search. A
 * URL already in that form goes straight to showEncodedQuery, which decodes it and runs the page
 * action with the sign-in guard.
 */
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../framework/index.ts";
import { sendSavedDeferredRequest } from "../../scheduling/deferred/send-saved-request.ts";
import { createSignInGuard } from "../../shell/sign-in-guard.ts";
import { decodeQuery, encodeQuery } from "../../utilities/query.ts";
import { showSearch } from "./page/show-search.tsx";

/**
 * Adds the event to the shared map, with an empty list because its listeners get no arguments.
 */
declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "search:show": [];
  }
}

type RouteSegment = string | null | undefined;

/**
 * Takes the place of a missing or empty query, so that the URL has something to encode after
 * search/query/.
 */
const EMPTY_QUERY_PLACEHOLDER = "&";
const decodeSegment = (encoded: RouteSegment) => decodeQuery(encoded ?? "");

export function register(KIV: Kiv): void {
  const app = KIV.registerSubApp({ name: "SearchApp", page: "search", title: "App Title Searching" });

  const searchRouteGuard = createSignInGuard(KIV, "search", "search");

  // Expects encoded segments, unlike showSearchQuery, which takes plain text and encodes it.
  const showEncodedQuery = (query: RouteSegment, forcedQuery?: RouteSegment) =>
    KIV.executeAction(app.name, showSearch, [KIV, decodeSegment(query), decodeSegment(forcedQuery)], searchRouteGuard);

  const showSearchQuery = (query?: string | null, forcedQuery?: string | null) => {
    const encoded = encodeQuery(query || EMPTY_QUERY_PLACEHOLDER);
    const encodedForcedQuery = forcedQuery ? encodeQuery(forcedQuery) : undefined;
    // Without trigger: false the route could show the search a second time, next to the direct
    // call below. Replacing the entry keeps the older URL out of the history.
    KIV.navigate(`search/query/${encoded}${encodedForcedQuery ? `/forceQuery/${encodedForcedQuery}` : ""}`, {
      replace: true,
      trigger: false,
    });
    showEncodedQuery(encoded, encodedForcedQuery);
  };

  const showEmptySearch = () => showSearchQuery();
  /** Shows the search for older links, whose route names the first criterion: a service, a doctor or a location. */
  const showOlderRoute = (query: RouteSegment) => showSearchQuery(decodeSegment(query));

  KIV.addInitializer(() =>
    addRoutes({
      search: showEmptySearch,
      "search/": showEmptySearch,
      "search/deferred": () => KIV.executeAction(app.name, sendSavedDeferredRequest, [KIV], searchRouteGuard),
      "search/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)": showEncodedQuery,
      "search/:entity/query(/:encoded_querystring)": (_entity, query) => showOlderRoute(query),
      "search/:entity/preselectionQuery(/:encoded_querystring)": (_entity, query) => showOlderRoute(query),
      "search_:entity/query(/:encoded_querystring)": (_entity, query) => showOlderRoute(query),
      "search_:entity/preselectionQuery(/:encoded_querystring)": (_entity, query) => showOlderRoute(query),
      // Shows an empty search for all other older links, because the websites of clinics still contain them.
      "search/:entity(/*rest)": showEmptySearch,
      "search_:entity": showEmptySearch,
    }),
  );

  KIV.on("search:query", showSearchQuery);
  KIV.on("search:reset", showEmptySearch);
  KIV.on("search:show", () => {
    // Adds a history entry first. showEmptySearch replaces the current entry, which would
    // otherwise be the page that the user came from.
    KIV.navigate("search", { trigger: false });
    showEmptySearch();
  });
}
