/*
 * Follows a prescription from verifyPrescription into startPrescriptionSearch against a fake
 * platform, after checking the query builder by itself. The kept prescription is read back from
 * the fake's local storage at the end. One import is renamed to usedPrescription because both
 * modules export a prescriptionSearch.
 */
import { expect, it, vi } from "vitest";
import { fakeKiv, windowStore } from "../../../core/testing.ts";
import { keptPrescription, prescriptionSearch as usedPrescription } from "../../../records/prescription-search.ts";
import { SearchObject } from "../../../records/search-object.ts";
import { derivePrescriptionFlow } from "../criteria/wizard.ts";
import type { Search } from "../store/search.ts";
import { prescriptionSearch, startPrescriptionSearch, verifyPrescription } from "./verification.ts";

const flow = derivePrescriptionFlow([], "", true);
const services = [
  { activityid: "1", typologyid: "10" },
  { activityid: "2", typologyid: "20" },
  { activityid: "1", typologyid: "10" },
];
/**
 * Three services give three activity ids but two typology ids, since the latter pass through a
 * Set.
 */
const lists = { nre_activityids: ["1", "2", "1"], nre_typologyids: ["10", "20"] };

// The insurance fields are spread over flow, and each reaches the forced filters under its own
// name only when it is not empty.
it.each([
  ["nothing else", {}, lists],
  [
    "the insurance",
    { prescriptionInsuranceId: "7", prescriptionInsuranceTags: "North" },
    { ...lists, insuranceid: "7", insurance_tags: "North" },
  ],
])("fixes the services of the prescription and %s", (_, chosen, forced) =>
  expect(prescriptionSearch(services, "C", "I", { ...flow, ...chosen })).toEqual({
    query: { prescription_code: "C", user_idnumber: "I" },
    forced,
  }),
);

// The columns after the title are the booking fields of the first service, the expected first
// argument of the call, and the number of activities kept. An undefined second column makes the
// booking request fail.
it.each([
  ["with nothing booked leads to what it covers, and is known to no other search", { booked: 0 }, "search:query", 2],
  ["with a booked service leads to the rest", { booked: 1 }, "prescriptions", 2],
  ["of which nobody tells what is booked leads to what it covers", undefined, "search:query", undefined],
])("a prescription %s", async (_, first, expected, kept) => {
  const leadOn = vi.fn();
  const KIV = fakeKiv({
    localStorage: windowStore(),
    isLoggedIn: () => false,
    isAdminLoggedIn: () => false,
    isKioskKiv: () => false,
    ajaxRest: async () => ({ result: "OK", return: { results: services } }),
    ajax: async () => {
      if (!first) throw undefined;
      return { result: "OK", return: [{ activityid: "1", ...first }, { activityid: "2" }] };
    },
    trigger: leadOn,
    changePage: leadOn,
  });
  // A fresh SearchObject, so no patient has been chosen before the search starts.
  const search = { KIV, searchObject: new SearchObject() } as Search;
  startPrescriptionSearch(search, await verifyPrescription(search, "C", "I"), "C", "I", flow);
  expect(leadOn.mock.calls.map(([name]) => name)).toEqual([expected]);
  expect(keptPrescription(KIV)?.activities?.length).toBe(kept);
  // What was found is kept apart from the prescription of a running search, so this second lookup
  // must stay empty even when the first one has a value.
  expect(usedPrescription(KIV)).toBeUndefined();
});
