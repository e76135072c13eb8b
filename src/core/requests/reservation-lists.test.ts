/*
 * Runs fetchFromReservationLists against a fake ajaxRest that records the userid of each request,
 * so a case checks both the appointment found and the lists read to find it.
 */
import { expect, it } from "vitest";
import { fakeKiv } from "../testing.ts";
import type { RequestOptions } from "./request-types.ts";
import { fetchFromReservationLists } from "./reservation-lists.ts";

it.each([
  ["a patient in the list of the whole family", false, false, ["1"]],
  ["a patient of a portal in the relative's own list", true, false, ["1", "2"]],
  ["staff with its id", false, true, [undefined]],
])("finds a relative's appointment for %s", async (_, isPortal, isStaff, expectedUserids) => {
  const requestedUserids: unknown[] = [];
  const KIV = fakeKiv({
    isAdminLoggedIn: () => isStaff,
    getLoggedUserId: () => "1",
    getLoggedUserData: () => ({ parents: { "2": "Leo", "3": "Ida" } }),
    config: { isPortalInstance: () => isPortal },
    ajaxRest: async ({ querystring = {} }: RequestOptions) => {
      requestedUserids.push(querystring.userid);
      // In a portal, appointment 7 is in the list of user 2 alone.
      const hasRelativesAppointment = !isPortal || querystring.userid === "2";
      return { result: "OK", return: { results: [{ resid: 6 }, ...(hasRelativesAppointment ? [{ resid: 7 }] : [])] } };
    },
  });
  expect(await fetchFromReservationLists(KIV, ["7"])).toEqual([{ result: "OK", return: { resid: 7 } }]);
  // The portal case stops after list 2: `??=` skips its right side once a reservation is found, so
  // list 3 is not requested.
  expect(requestedUserids).toEqual(expectedUserids);
});
