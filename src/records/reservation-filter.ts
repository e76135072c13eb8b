import type { Kiv } from "../core/kiv.ts";
import type { Id, NumericValue } from "../core/platform-data.ts";
import { BaseModel } from "../core/requests/base-records.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodePlatformQuery } from "../utilities/query.ts";

export interface ReservationFilterFields {
  orderWay: "ASC" | "DESC";
  /** Columns by which the list is ordered, the most important one first. */
  orders: string[];
  current_page: NumericValue;
  /** 0: no limit. */
  pager_limit: NumericValue;
  pastRes: unknown;
  futureRes: unknown;
  search: string;
  /** Empty: all patients. */
  userid: Id;
  is_pending: NumericValue[];
  start_date: string;
  end_date: string;
  startDateTime: string;
  /** Only appointments that can be checked in now. */
  checkinable: 1;
}

/** The query of a page. `orderBy` is the column that the user has chosen for sorting. */
export type ReservationQuery = Partial<ReservationFilterFields> & { orderBy?: string; [name: string]: unknown };

const createDefaultFilters = (): Omit<ReservationFilterFields, "checkinable"> => ({
  orderWay: "ASC",
  orders: [],
  current_page: 1,
  pager_limit: 5,
  pastRes: null,
  futureRes: null,
  search: "",
  userid: "",
  is_pending: [],
  start_date: "",
  end_date: "",
  startDateTime: "",
});

const START_COLUMNS = ["start_date", "startTime"];
const ORDER_BY_START = [...START_COLUMNS, "name", "activityTitle", "modified", "typologyTitle", "areaTitle"];
const ORDER_BY_ACTIVITY = ["activity_web_title", ...START_COLUMNS, "name", "modified", "typologyTitle", "areaTitle"];

const ORDERS_BY_COLUMN: Record<string, string[] | undefined> = {
  typologyTitle: ["typologyTitle", ...START_COLUMNS, "name", "activityTitle", "modified", "areaTitle"],
  activityTitle: ORDER_BY_ACTIVITY,
  activity_web_title: ORDER_BY_ACTIVITY,
  resourceName: ["name", ...START_COLUMNS, "activityTitle", "modified", "typologyTitle", "areaTitle"],
  start_date: ORDER_BY_START,
  startTime: ORDER_BY_START,
};

export class ReservationFilter extends BaseModel<ReservationFilterFields> {
  readonly defaultOrderBy = "start_date";

  override defaults(): Partial<ReservationFilterFields> {
    return createDefaultFilters();
  }

  getOrders(sortKey: string): string[] {
    const knownOrders = Object.hasOwn(ORDERS_BY_COLUMN, sortKey) ? ORDERS_BY_COLUMN[sortKey] : undefined;
    return [...(knownOrders ?? ["created", ...ORDER_BY_START])];
  }

  /**
   * Returns the known filters of the query, and the columns for sorting as `orders`. Also changes `orders` in the given
   * query.
   */
  format(query: ReservationQuery): Partial<ReservationFilterFields> {
    if (query.orderBy) query.orders = this.getOrders(query.orderBy);
    else query.orders ??= this.getOrders(this.defaultOrderBy);
    return this.clean(query);
  }

  clean(query: ReservationQuery): Partial<ReservationFilterFields> {
    const knownFields = createDefaultFilters();
    return Object.fromEntries(Object.entries(query).filter(([name]) => Object.hasOwn(knownFields, name)));
  }

  load(query: ReservationQuery): this {
    return this.set(this.format(query));
  }

  /**
   * Sets the period and the page size for the user's role, and for staff also the order. Replaces such values in the
   * query. Without a `userid`, patients get their own appointments, and staff those of all patients. Call this before
   * `load`.
   */
  formatDefaultParams(KIV: Kiv, query: ReservationQuery): void {
    const hasPatient = Object.hasOwn(query, "userid");
    if (KIV.isAdminLoggedIn()) {
      Object.assign(query, { futureRes: true, orderBy: "start_date", orderWay: "DESC" });
      Object.assign(query, hasPatient ? { pager_limit: 0 } : { pager_limit: 5, userid: "" });
      return;
    }
    Object.assign(query, { pastRes: true, pager_limit: 0 });
    if (!hasPatient) query.userid = KIV.getLoggedUserId();
  }

  getFiltersToSearch(_KIV?: Kiv): Partial<ReservationFilterFields> {
    const filters = this.toJSON();
    for (const name of ["pastRes", "futureRes"] as const) if (empty(filters[name])) delete filters[name];
    return filters;
  }

  toQuerystring(): string {
    return encodePlatformQuery(this.attributes);
  }
}
