/*
 * Checks how the query of a page becomes the filters sent to the platform: the choice of sort
 * columns, the defaults for each role, and the removal of filters that are not set.
 * `formatDefaultParams` and `load` are tested separately, although a page calls them in that
 * order.
 */
import { describe, expect, it } from "vitest";
import { fakeKiv } from "../core/testing.ts";
import { ReservationFilter, type ReservationQuery } from "./reservation-filter.ts";

const createKiv = (isAdmin: boolean) => fakeKiv({ isAdminLoggedIn: () => isAdmin, getLoggedUserId: () => 3 });
const LAST_COLUMNS = ["activityTitle", "modified", "typologyTitle", "areaTitle"];

describe("the filter of an appointment list", () => {
  // "constructor" is a name that plain objects inherit, so it must be treated as an unknown column
  // and sorted by `created` first. Without `orderBy`, given `orders` stay as they are.
  it.each([
    [{ orderBy: "resourceName" }, ["name", "start_date", "startTime", ...LAST_COLUMNS]],
    [{ orderBy: "startTime" }, ["start_date", "startTime", "name", ...LAST_COLUMNS]],
    [{ orderBy: "constructor" }, ["created", "start_date", "startTime", "name", ...LAST_COLUMNS]],
    [{}, ["start_date", "startTime", "name", ...LAST_COLUMNS]],
    [{ orders: ["created"] }, ["created"]],
  ])("orders %o by %o", (query: ReservationQuery, orders) => {
    const filter = new ReservationFilter().load({ ...query, page: "x" });
    expect(filter.get("orders")).toEqual(orders);
    // `page` and `orderBy` have no default, so `load` drops them and only the 12 default fields
    // remain.
    expect(Object.keys(filter.toJSON())).toHaveLength(12);
  });

  // An empty `userid` still counts as present, which changes the page size for staff from 5 to 0.
  it.each([
    ["staff", true, {}, { futureRes: true, pager_limit: 5, userid: "", orderBy: "start_date", orderWay: "DESC" }],
    [
      "staff if the query contains a patient",
      true,
      { userid: "" },
      { futureRes: true, pager_limit: 0, userid: "", orderBy: "start_date", orderWay: "DESC" },
    ],
    ["a patient", false, {}, { pastRes: true, pager_limit: 0, userid: 3 }],
    ["a patient if the query contains a relative", false, { userid: 8 }, { pastRes: true, pager_limit: 0, userid: 8 }],
  ])("adds the defaults for %s", (_, isAdmin, query: ReservationQuery, expected) => {
    new ReservationFilter().formatDefaultParams(createKiv(isAdmin), query);
    expect(query).toEqual(expected);
  });

  it("sends only filters that are set, including those that a page adds", () => {
    const filter = new ReservationFilter();
    expect(filter.getFiltersToSearch()).not.toHaveProperty("pastRes");
    // `checkinable` has no default either, so `load` would drop it. It has to be added with `set`.
    filter.load({ pastRes: true, is_pending: [0, 2] }).set({ checkinable: 1 });
    expect(filter.getFiltersToSearch()).toMatchObject({ pastRes: true, checkinable: 1, current_page: 1 });
    expect(filter.getFiltersToSearch()).not.toHaveProperty("futureRes");
    expect(filter.toQuerystring()).toContain("is_pending%5B%5D=0&is_pending%5B%5D=2");
  });
});
