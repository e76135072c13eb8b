/*
 * Checks the order and distance texts of `sortLocations` and the address format of
 * `formatFullAddress`.
 */
import { expect, it } from "vitest";
import { formatFullAddress, sortLocations } from "./clinic-locations.ts";

// Capitals come first because `>` compares character codes: "Z" is 90 and "a" is 97.
it.each([
  ["nearest first, also with a distance of 0", [12.34, 0, 0.2, 1], ["", "200 m", "1 km", "12.3 km"]],
  ["by name without distances, capitals first", ["alpha", "Zeta"], ["Zeta", "alpha"]],
])("sorts locations: %s", (_, distancesOrTitles, expected) => {
  // One row must not mix numbers and names, because `hasDistances` looks only at the first
  // location.
  const locations = distancesOrTitles.map((item) =>
    typeof item === "number" ? { distance: item } : { areaTitle: item },
  );
  expect(sortLocations(locations).map((location) => location.areaTitle ?? location.distanceText ?? "")).toEqual(
    expected,
  );
});

it('returns the full address, or "" if the street is missing', () => {
  expect(formatFullAddress({ city: "Verona", cp: "37121" })).toBe("");
  expect(formatFullAddress({ address: "Via Roma 1", cp: "37121", country: "IT" })).toBe("Via Roma 1, 37121, IT");
});
