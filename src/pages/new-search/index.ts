import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../screen/index.ts";
import { menuGuard } from "../../shell/menu-guard.ts";
import { decodeQuery, encodeQuery } from "../../utilities/query.ts";
import { sendWaitingRequest } from "../../visit/deferred/waiting-request.ts";
import { showSearch } from "./page/view.tsx";

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "search:show": [];
  }
}

type Segment = string | null | undefined;

const NOTHING_SEARCHED = "&";
const readQuery = (encoded: Segment) => decodeQuery(encoded ?? "");

export function register(KIV: Kiv): void {
  const app = KIV.registerSubApp({ name: "SearchApp", page: "search", title: "App Title Searching" });

  const searchRouteGuard = menuGuard(KIV, "search", "search");

  const show = (query: Segment, force?: Segment) =>
    KIV.executeAction(app.name, showSearch, [KIV, readQuery(query), readQuery(force)], searchRouteGuard);

  const showSearchQuery = (query?: string | null, force?: string | null) => {
    const encoded = encodeQuery(query || NOTHING_SEARCHED);
    const forced = force ? encodeQuery(force) : undefined;
    KIV.navigate(`search/query/${encoded}${forced ? `/forceQuery/${forced}` : ""}`, { replace: true, trigger: false });
    show(encoded, forced);
  };

  const index = () => showSearchQuery();
  /** Links to the search by service, doctor or place. */
  const olderSearch = (query: Segment) => showSearchQuery(readQuery(query));

  KIV.addInitializer(() =>
    addRoutes({
      search: index,
      "search/": index,
      "search/deferred": () => KIV.executeAction(app.name, sendWaitingRequest, [KIV], searchRouteGuard),
      "search/query(/:encoded_querystring)(/forceQuery/:encoded_forcequerystring)": show,
      "search/:entity/query(/:encoded_querystring)": (_entity, query) => olderSearch(query),
      "search/:entity/preselectionQuery(/:encoded_querystring)": (_entity, query) => olderSearch(query),
      "search_:entity/query(/:encoded_querystring)": (_entity, query) => olderSearch(query),
      "search_:entity/preselectionQuery(/:encoded_querystring)": (_entity, query) => olderSearch(query),
      // A clinic's own site goes on linking to the search that it had before.
      "search/:entity(/*rest)": index,
      "search_:entity": index,
    }),
  );

  KIV.on("search:query", showSearchQuery);
  KIV.on("search:reset", index);
  KIV.on("search:show", () => {
    KIV.navigate("search", { trigger: false });
    index();
  });
}
