/*
 * Checks how a prescription becomes a search: first the query and forced criteria alone, then the
 * whole path from fetchPrescriptionDetails to startPrescriptionSearch on a fake KIV. The fake
 * answers decide which services exist and what is booked, and the recorded calls show which page
 * was opened.
 */
import { expect, it, vi } from "vitest";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import { findEnteredPrescription, getPrescriptionSearch } from "../../../records/prescription-search.ts";
import { SearchObject } from "../../../records/search-object.ts";
import { derivePrescriptionFlow } from "../criteria/wizard-state.ts";
import type { Search } from "../store/create-search.ts";
import {
  createPrescriptionQuery,
  fetchPrescriptionDetails,
  startPrescriptionSearch,
} from "./start-prescription-search.ts";

const flow = derivePrescriptionFlow([], "", true);
/**
 * The third entry repeats the first on purpose: activity ids keep the repetition, typology ids are
 * reduced to distinct values.
 */
const services = [
  { activityid: "1", typologyid: "10" },
  { activityid: "2", typologyid: "20" },
  { activityid: "1", typologyid: "10" },
];
const serviceIds = { nre_activityids: ["1", "2", "1"], nre_typologyids: ["10", "20"] };

it.each([
  ["the services of the prescription", {}, serviceIds],
  [
    "the services and the insurance of the prescription",
    { prescriptionInsuranceId: "7", prescriptionInsuranceTags: "North" },
    { ...serviceIds, insuranceid: "7", insurance_tags: "North" },
  ],
])("limits the search to %s", (_, insuranceFields, forced) =>
  expect(createPrescriptionQuery(services, "C", "I", { ...flow, ...insuranceFields })).toEqual({
    query: { prescription_code: "C", user_idnumber: "I" },
    forced,
  }),
);

it.each([
  [
    "without booked services opens a search for its services, and is not saved for other searches",
    { booked: 0 },
    "search:query",
    2,
  ],
  ["with a booked service opens the page with the other services", { booked: 1 }, "prescriptions", 2],
  ["with an unknown booking state opens a search for its services", undefined, "search:query", undefined],
])("a prescription %s", async (_, firstService, expectedEvent, savedServiceCount) => {
  // One mock serves as both trigger and changePage, so the list of first arguments shows which way
  // was taken and that the other was not.
  const openPage = vi.fn();
  const KIV = fakeKiv({
    localStorage: createTestWindowStore(),
    isLoggedIn: () => false,
    isAdminLoggedIn: () => false,
    isKioskKiv: () => false,
    ajaxRest: async () => ({ result: "OK", return: { results: services } }),
    ajax: async () => {
      // Makes the request for the booking state fail. The details must still resolve, because
      // Promise.all would otherwise reject and no search would open.
      if (!firstService) throw undefined;
      // Has two entries where services has three, so a saved count of 2 shows that the booking
      // state was saved, not the list of services.
      return { result: "OK", return: [{ activityid: "1", ...firstService }, { activityid: "2" }] };
    },
    trigger: openPage,
    changePage: openPage,
  });
  // The cast suffices because both functions read nothing but KIV and searchObject from the
  // search.
  const search = { KIV, searchObject: new SearchObject() } as Search;
  startPrescriptionSearch(search, await fetchPrescriptionDetails(search, "C", "I"), "C", "I", flow);
  expect(openPage.mock.calls.map(([name]) => name)).toEqual([expectedEvent]);
  expect(findEnteredPrescription(KIV)?.activities?.length).toBe(savedServiceCount);
  expect(getPrescriptionSearch(KIV)).toBeUndefined();
});
