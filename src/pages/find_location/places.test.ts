/*
 * Checks the order of places with and without distances, and the address for navigation apps.
 */
import { expect, it } from "vitest";
import { addressForMap, inOrder } from "./places.ts";

it.each([
  ["nearest first, though the nearest is right here", [12.34, 0, 0.2, 1], ["", "200 m", "1 km", "12.3 km"]],
  ["by name without distances, capitals first", ["alpha", "Zeta"], ["Zeta", "alpha"]],
])("places stand %s", (_, given, expected) => {
  const places = given.map((one) => (typeof one === "number" ? { distance: one } : { areaTitle: one }));
  // Named places yield their title and measured ones their distance text, so one expression serves
  // both rows. A distance of 0 yields an empty text.
  expect(inOrder(places).map((place) => place.areaTitle ?? place.distanceText ?? "")).toEqual(expected);
});

it("a navigation app gets no address without a street", () => {
  expect(addressForMap({ city: "Verona", cp: "37121" })).toBe("");
  expect(addressForMap({ address: "Via Roma 1", cp: "37121", country: "IT" })).toBe("Via Roma 1, 37121, IT");
});
