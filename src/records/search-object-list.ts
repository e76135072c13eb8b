import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { BaseCollection, type SetOptions } from "../core/requests/base-records.ts";
import { realEmpty } from "../utilities/emptiness.ts";
import { SearchObject } from "./search-object.ts";

/** Criteria for one of several services that are booked together. */
export interface ActivitySearchParams {
  activityid: Id;
  resourceids: Id[];
  resource_legacyids: Id[];
  area_legacyids: Id[];
}

type AppWithLocalStorage = Pick<Kiv, "localStorage">;

/** The slot pages load the searches with this key. */
const SEARCHES_STORAGE_KEY = "searchObjects";

const isAppObject = (value: object | undefined): value is AppWithLocalStorage =>
  value !== undefined && "localStorage" in value;

/** The searches for several appointments that are booked together. */
export class SearchObjectList extends BaseCollection<SearchObject> {
  /**
   * Criteria that belong to a single search. Requests for several appointments leave them out of the common criteria.
   */
  static readonly blackListKey: readonly string[] = constants.MULTIPLE_RESERVATIONS_TARGET_FILTERS;
  static readonly searchParams = ["resourceid", "resource_legacyid", "area_legacyid"] as const;

  override get model() {
    return SearchObject;
  }

  load(items: object[]): void {
    super.add(items);
  }

  /** Also saves the list for the slot pages if `app` is given. */
  override add(items: object | object[], app?: AppWithLocalStorage | SetOptions): unknown {
    const added = super.add(items, isAppObject(app) ? {} : app);
    this.store(app);
    return added;
  }

  override remove(items: string | object | object[], app?: AppWithLocalStorage | SetOptions): unknown {
    const removed = super.remove(items as object, isAppObject(app) ? {} : app);
    this.store(app);
    return removed;
  }

  getQuerystringParams(): Record<string, unknown> {
    const excludedNames = [...SearchObjectList.blackListKey, ...SearchObjectList.searchParams];
    const entries = Object.entries(this.at(0)?.toJSON() ?? {});
    return Object.fromEntries(entries.filter(([name]) => !excludedNames.includes(name)));
  }

  getPostParams(): { activities: ActivitySearchParams[] } {
    // Collects the services in an object, because objects list numeric keys in ascending order, which the platform
    // expects.
    const paramsByActivity: Record<string, ActivitySearchParams> = {};
    for (const search of this) {
      const activityid = search.get("activityid") ?? "";
      paramsByActivity[activityid] ??= { activityid, resourceids: [], resource_legacyids: [], area_legacyids: [] };
      for (const name of SearchObjectList.searchParams) {
        const value = search.get(name) as Id | undefined;
        const values = paramsByActivity[activityid][`${name}s`];
        if (value !== undefined && !realEmpty(value) && !values.includes(value)) values.push(value);
      }
    }
    return { activities: Object.values(paramsByActivity) };
  }

  areMinTimeAndMaxTimeSet(): boolean {
    return this.some((search) => Number(search.get("minTime")) > 0 && Number(search.get("maxTime")) > 0);
  }

  resetAllMinTimeAndMaxTime(app: AppWithLocalStorage): void {
    for (const search of this) search.set({ minTime: "", maxTime: "" });
    this.store(app);
  }

  private store(app?: object): void {
    if (isAppObject(app)) app.localStorage.set(SEARCHES_STORAGE_KEY, this.toJSON());
  }
}
