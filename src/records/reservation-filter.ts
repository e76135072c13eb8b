import type { Digits, Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { BaseModel } from "../core/requests/base-records.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodeFormData } from "../utilities/query.ts";

export interface ReservationFilterFields {
  orderWay: "ASC" | "DESC";
  /** Ordering columns, most significant first. */
  orders: string[];
  current_page: Digits;
  /** 0 for all. */
  pager_limit: Digits;
  pastRes: unknown;
  futureRes: unknown;
  search: string;
  /** Empty for all patients. */
  userid: Id;
  is_pending: Digits[];
  start_date: string;
  end_date: string;
  startDateTime: string;
  /** Only appointments that can be checked in now. */
  checkinable: 1;
}

/** A page's query; `orderBy` names the column that the person sorts by. */
export type ReservationQuery = Partial<ReservationFilterFields> & { orderBy?: string; [name: string]: unknown };

const fields = (): Omit<ReservationFilterFields, "checkinable"> => ({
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

const START = ["start_date", "startTime"];
const BY_START = [...START, "name", "activityTitle", "modified", "typologyTitle", "areaTitle"];
const BY_ACTIVITY = ["activity_web_title", ...START, "name", "modified", "typologyTitle", "areaTitle"];

const ORDERS: Record<string, string[] | undefined> = {
  typologyTitle: ["typologyTitle", ...START, "name", "activityTitle", "modified", "areaTitle"],
  activityTitle: BY_ACTIVITY,
  activity_web_title: BY_ACTIVITY,
  resourceName: ["name", ...START, "activityTitle", "modified", "typologyTitle", "areaTitle"],
  start_date: BY_START,
  startTime: BY_START,
};

/** What a list of appointments asks the platform for. */
export class ReservationFilter extends BaseModel<ReservationFilterFields> {
  readonly defaultOrderBy = "start_date";

  override defaults(): Partial<ReservationFilterFields> {
    return fields();
  }

  getOrders(sortKey: string): string[] {
    const known = Object.hasOwn(ORDERS, sortKey) ? ORDERS[sortKey] : undefined;
    return [...(known ?? ["created", ...BY_START])];
  }

  /** The given query receives its `orders` too. */
  format(query: ReservationQuery): Partial<ReservationFilterFields> {
    if (query.orderBy) query.orders = this.getOrders(query.orderBy);
    else query.orders ??= this.getOrders(this.defaultOrderBy);
    return this.clean(query);
  }

  clean(query: ReservationQuery): Partial<ReservationFilterFields> {
    const known = fields();
    return Object.fromEntries(Object.entries(query).filter(([name]) => Object.hasOwn(known, name)));
  }

  load(query: ReservationQuery): this {
    return this.set(this.format(query));
  }

  /** Fills in what the person's role starts with; to be called before `load`. */
  formatDefaultParams(KIV: Kiv, query: ReservationQuery): void {
    const namesPatient = Object.hasOwn(query, "userid");
    if (KIV.isAdminLoggedIn()) {
      Object.assign(query, { futureRes: true, orderBy: "start_date", orderWay: "DESC" });
      Object.assign(query, namesPatient ? { pager_limit: 0 } : { pager_limit: 5, userid: "" });
      return;
    }
    Object.assign(query, { pastRes: true, pager_limit: 0 });
    if (!namesPatient) query.userid = KIV.getLoggedUserId();
  }

  getFiltersToSearch(_KIV?: Kiv): Partial<ReservationFilterFields> {
    const filters = this.toJSON();
    for (const name of ["pastRes", "futureRes"] as const) if (empty(filters[name])) delete filters[name];
    return filters;
  }

  toQuerystring(): string {
    return encodeFormData(this.attributes);
  }
}
