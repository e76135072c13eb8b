/*
 * Checks the cell texts from `createWaitingTimeRowData` and the row order after one and two calls
 * of `sortByColumn`. The row cases run on a fake KIV with € as its currency symbol, and the
 * sorting case builds its own table in the document.
 */
import { expect, it } from "vitest";
import { fakeKivWithPageHelpers } from "../../shell/testing.ts";
import { sortByColumn } from "./sort-table.ts";
import { createWaitingTimeRowData } from "./waiting-times.ts";

// A price of "0.00" is shown as €0, but the number 0 is treated as a missing price. For the
// waiting time it is null, not 0, that means there is no free slot.
it.each([
  [
    "a free slot today, with the price 0",
    { price: "0.00", waiting_time_in_days: 0, first_availability_areaTitle: "Centro" },
    ["€\u00a00", "KIV Waiting Times Today", "Centro"],
  ],
  [
    "the number of days until the first free slot",
    { price: "5.00", waiting_time_in_days: 1, first_availability_areaTitle: "Centro" },
    ["€\u00a05", "1 day", "Centro"],
  ],
  [
    "dashes for a missing price and location if there are no free slots",
    { price: 0, waiting_time_in_days: null },
    [" - ", "No availabilities: waiting time", " - "],
  ],
])("the row of a service shows %s", (_, activity, texts) => {
  const { KIV } = fakeKivWithPageHelpers({ config: { getCurrencySymbol: () => "€" } });
  const { price, waiting_time_in_days, first_availability_areaTitle } = createWaitingTimeRowData(KIV, activity);
  expect([price, waiting_time_in_days, first_availability_areaTitle]).toEqual(texts);
});

it("sorts 10 after 9, and rows without a value last in both directions", () => {
  document.body.innerHTML = `<table><thead><tr><th><button></button></th></tr></thead><tbody>${["10", "", "9"]
    .map((value) => `<tr><td data-value="${value}">${value || "-"}</td></tr>`)
    .join("")}</tbody></table>`;
  // The same button is used for both calls, because the second one reverses the order only if it
  // finds `aria-sort` set to ascending on the heading.
  const button = document.querySelector("button") as HTMLElement;
  const getOrder = () => [...document.querySelectorAll("td")].map(({ textContent }) => textContent);
  sortByColumn(button);
  expect(getOrder()).toEqual(["9", "10", "-"]);
  sortByColumn(button);
  expect(getOrder()).toEqual(["10", "9", "-"]);
});
