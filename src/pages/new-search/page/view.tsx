import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { SearchProvider } from "../store/context.ts";
import { openSearch } from "../store/search.ts";
import { nameWishes } from "../store/wish-names.ts";
import { SearchPage } from "./search-page.tsx";

/** A search as its route describes it: every visit, reload and step back builds it anew. */
export function showSearch(KIV: Kiv, querystring: string, forceQuerystring: string): void {
  const search = openSearch(KIV, querystring, forceQuerystring);
  const page = (
    <SearchProvider value={search}>
      <SearchPage />
    </SearchProvider>
  );
  KIV.mainRegion.show(kitView(KIV, page, search.store), "never ages");
  KIV.trigger("showBack", false);
  void nameWishes(search).catch(KIV.log);
  prepareResults(KIV);
}

/** The code of the free times is there before the questions are answered. */
function prepareResults(KIV: Kiv): void {
  setTimeout(() => KIV.pageLoader(KIV, "availabilities")?.catch(KIV.log), 500);
}
