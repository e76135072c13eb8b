/*
 * Checks the texts that `waitingTimeRow` makes for one service and the order that `sortByColumn`
 * gives to a small table in the document.
 */
import { expect, it } from "vitest";
import { shellKiv } from "../../shell/testing.ts";
import { sortByColumn } from "./sorting.ts";
import { waitingTimeRow } from "./table.ts";

// The text "0.00" is a real price and reads €0, while the number 0 counts as no price and gives
// the dash.
it.each([
  [
    { price: "0.00", waiting_time_in_days: 0, first_availability_areaTitle: "Centro" },
    ["€\u00a00", "KIV Waiting Times Today", "Centro"],
  ],
  [{ price: "5.00", waiting_time_in_days: 1, first_availability_areaTitle: "Centro" }, ["€\u00a05", "1 day", "Centro"]],
  [{ price: 0, waiting_time_in_days: null }, [" - ", "No availabilities: waiting time", " - "]],
])("a service of %o reads", (activity, texts) => {
  const { KIV } = shellKiv({ config: { getCurrencySymbol: () => "€" } });
  const { price, waiting_time_in_days, first_availability_areaTitle } = waitingTimeRow(KIV, activity);
  expect([price, waiting_time_in_days, first_availability_areaTitle]).toEqual(texts);
});

it("what is not known stands last in both directions, and 10 after 9", () => {
  // The unknown row has an empty `data-value` but shows "-", so the sort must go by the attribute
  // and not by the visible text.
  document.body.innerHTML = `<table><thead><tr><th><button></button></th></tr></thead><tbody>${["10", "", "9"]
    .map((value) => `<tr><td data-value="${value}">${value || "-"}</td></tr>`)
    .join("")}</tbody></table>`;
  const button = document.querySelector("button") as HTMLElement;
  const order = () => [...document.querySelectorAll("td")].map(({ textContent }) => textContent);
  sortByColumn(button);
  expect(order()).toEqual(["9", "10", "-"]);
  sortByColumn(button);
  expect(order()).toEqual(["10", "9", "-"]);
});
