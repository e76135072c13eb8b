/*
 * Checks how queries become nested objects, and that parsing restores what was formatted.
 */
import { expect, test } from "vitest";
import { formatNestedQuery, parseNestedQuery } from "./nested-query.ts";

// Indices only give the order: 5 and 2 become a list of two, sorted by number, without gaps.
test.each<[string, object]>([
  ["", {}],
  ["activityid=12&areaid[0]=3&areaid[1]=5", { activityid: "12", areaid: ["3", "5"] }],
  ["areaid[]=3&areaid[]=5", { areaid: ["3", "5"] }],
  ["areaid=3&areaid=5", { areaid: ["3", "5"] }],
  ["areaid%5B5%5D=late&areaid%5B2%5D=early", { areaid: ["early", "late"] }],
  ["all[0][id]=1&all[0][title]=Eye+test&all[1][id]=2", { all: [{ id: "1", title: "Eye test" }, { id: "2" }] }],
  ["q=a%3Db=c&broken=%zz&flag&=lost", { q: "a=b=c", broken: "%zz", flag: "" }],
])("parses '%s' as %o", (query, expected) => {
  expect(parseNestedQuery(query)).toEqual(expected);
});

test("a link cannot change the prototype of all objects", () => {
  const parsedQuery = parseNestedQuery("__proto__[x]=1&a[__proto__][x]=1&constructor=2");
  // `Object.assign` works by assignment, so an own `__proto__` key in the result would replace the
  // new object's prototype here.
  expect(Object.keys(Object.assign({}, parsedQuery))).toEqual(["a"]);
  expect((Object.assign({}, parsedQuery.a) as { x?: unknown }).x).toBeUndefined();
});

test("parses the queries that it has formatted, with all characters", () => {
  const criteria = { areaid: ["3", "5"], title: "50% & more + [é]", all: [{ id: "1" }], none: "" };
  // `left` and `empty` yield no pairs, so they are gone after the round trip, whereas `none`
  // survives as an empty string.
  expect(parseNestedQuery(formatNestedQuery({ ...criteria, left: undefined, empty: [] }))).toEqual(criteria);
  expect(formatNestedQuery({ areaid: [3], to: null })).toBe("areaid%5B0%5D=3&to=");
});
