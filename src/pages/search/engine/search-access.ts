import type { Kiv } from "../../../core/kiv.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { encodeQuery } from "../../../utilities/query.ts";
import type {} from "../page-state.ts";
import type { SearchField } from "./types.ts";

/** How a widget reads and writes the search that the page collects. */
export abstract class SearchAccess {
  constructor(protected readonly KIV: Kiv) {}

  protected get search() {
    const { searchObject } = this.KIV;
    if (!searchObject) throw new Error("No search is open");
    return searchObject;
  }

  /** Ids arrive as numbers or texts; the same id in another form is no change, and must not start the widgets over. */
  protected writeFields(fields: Partial<Record<SearchField, unknown>>): void {
    const changed = Object.entries(fields).filter(
      ([field, value]) => String(this.search.get(field) ?? "") !== String(value ?? ""),
    );
    this.search.set(Object.fromEntries(changed.map(([field, value]) => [field, value ?? ""])));
  }

  protected clearFields(fields: readonly SearchField[]): void {
    this.writeFields(Object.fromEntries(fields.map((field) => [field, ""])));
  }

  /** What should be chosen, from the preselection, which gives it only once, or else from the search. */
  protected retrieveFiltersSelected(fields: readonly SearchField[]): Partial<Record<SearchField, unknown>> {
    const { preselectionObject } = this.KIV;
    const wanted = fields.map((field) => {
      const preselected = preselectionObject?.get(field);
      preselectionObject?.unset(field);
      return [field, realEmpty(preselected) ? this.search.get(field) : preselected];
    });
    return Object.fromEntries(wanted.filter(([, value]) => !realEmpty(value)));
  }

  /** Keeps the whole search in the address, for a reload, the way back and a shared link. */
  updateQuerystringRoute(): void {
    const { KIV, search } = this;
    const route = `search/${KIV.SearchApp.entity}/query/${encodeQuery(search.toQuerystring())}`;
    KIV.navigate(route, { replace: true, trigger: false }, true);
  }

  updateQuerystringRouteAndSearchAgain(): void {
    this.updateQuerystringRoute();
    this.KIV.searchRun.run();
  }
}
