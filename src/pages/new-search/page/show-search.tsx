import type { Kiv } from "../../../core/kiv.ts";
import { createKitView } from "../../../kit/index.ts";
import { createSearchFromRoute } from "../store/create-search.ts";
import { fetchMissingTitles } from "../store/missing-titles.ts";
import { SearchProvider } from "../store/search-context.ts";
import { SearchPage } from "./search-page.tsx";

/** Shows the search that the route describes. Each visit and reload creates a new search. */
export function showSearch(KIV: Kiv, querystring: string, forceQuerystring: string): void {
  const search = createSearchFromRoute(KIV, querystring, forceQuerystring);
  const page = (
    <SearchProvider value={search}>
      <SearchPage />
    </SearchProvider>
  );
  KIV.mainRegion.show(createKitView(KIV, page, search.store), "never ages");
  KIV.trigger("showBack", false);
  void fetchMissingTitles(search).catch(KIV.log);
  preloadSlotList(KIV);
}

/** Loads the code of the slot list in advance, while the user selects criteria. */
function preloadSlotList(KIV: Kiv): void {
  setTimeout(() => KIV.pageLoader(KIV, "availabilities")?.catch(KIV.log), 500);
}
