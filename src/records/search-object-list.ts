import { constants } from "../core/constants.ts";
import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { BaseCollection, type SetOptions } from "../core/requests/base-records.ts";
import { realEmpty } from "../utilities/emptiness.ts";
import { SearchObject } from "./search-object.ts";

/** What is asked of the platform for one of several services that are booked together. */
export interface ActivityParams {
  activityid: Id;
  resourceids: Id[];
  resource_legacyids: Id[];
  area_legacyids: Id[];
}

type Store = Pick<Kiv, "localStorage">;

/** Where the slot pages learn that several appointments are being booked together. */
const STORED_AS = "searchObjects";

const isApp = (value: object | undefined): value is Store => value !== undefined && "localStorage" in value;

/** The searches of several appointments that are booked together. */
export class SearchObjectList extends BaseCollection<SearchObject> {
  /** What one search of the booking does not hand on to the next. */
  static readonly blackListKey: readonly string[] = constants.MULTIPLE_RESERVATIONS_TARGET_FILTERS;
  static readonly searchParams = ["resourceid", "resource_legacyid", "area_legacyid"] as const;

  override get model() {
    return SearchObject;
  }

  load(items: object[]): void {
    super.add(items);
  }

  /** With the application object, the list is stored for the slot pages. */
  override add(items: object | object[], app?: Store | SetOptions): unknown {
    const added = super.add(items, isApp(app) ? {} : app);
    this.store(app);
    return added;
  }

  override remove(items: string | object | object[], app?: Store | SetOptions): unknown {
    const removed = super.remove(items as object, isApp(app) ? {} : app);
    this.store(app);
    return removed;
  }

  getQuerystringParams(): Record<string, unknown> {
    const leftOut = [...SearchObjectList.blackListKey, ...SearchObjectList.searchParams];
    const entries = Object.entries(this.at(0)?.toJSON() ?? {});
    return Object.fromEntries(entries.filter(([name]) => !leftOut.includes(name)));
  }

  getPostParams(): { activities: ActivityParams[] } {
    // A record lists whole numbers first, in rising order: the order in which the platform wants the services.
    const byActivity: Record<string, ActivityParams> = {};
    for (const search of this) {
      const activityid = search.get("activityid") ?? "";
      byActivity[activityid] ??= { activityid, resourceids: [], resource_legacyids: [], area_legacyids: [] };
      for (const name of SearchObjectList.searchParams) {
        const value = search.get(name) as Id | undefined;
        const values = byActivity[activityid][`${name}s`];
        if (value !== undefined && !realEmpty(value) && !values.includes(value)) values.push(value);
      }
    }
    return { activities: Object.values(byActivity) };
  }

  areMinTimeAndMaxTimeSet(): boolean {
    return this.some((search) => Number(search.get("minTime")) > 0 && Number(search.get("maxTime")) > 0);
  }

  resetAllMinTimeAndMaxTime(app: Store): void {
    for (const search of this) search.set({ minTime: "", maxTime: "" });
    this.store(app);
  }

  private store(app?: object): void {
    if (isApp(app)) app.localStorage.set(STORED_AS, this.toJSON());
  }
}
