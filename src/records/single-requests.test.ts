/*
 * Checks which request each tested function hands to a mocked `ajaxRest`, and how the user
 * functions turn its answer into a result or a rejection. A table of cases drives one parametrised
 * test for method, path and payload; the tests after it cover the session argument, the search in
 * the clinic's own system and failures. They share one fake `KIV`, one mock and one setting, which
 * are put back before each test.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import { fakeKiv } from "../core/testing.ts";
import * as reservations from "./reservation-requests.ts";
import { getToken29 } from "./sso-requests.ts";
import * as users from "./user-requests.ts";

let legacySearchSetting: number;
const ajaxRest = vi.fn();
/**
 * The setting is read through a function at call time, so a test can change it although `KIV` is
 * built only once.
 */
const KIV = fakeKiv({ ajaxRest, constants, config: { getInstanceConfig: () => legacySearchSetting } });

beforeEach(() => {
  legacySearchSetting = 0;
  // The reset also drops recorded calls, so `calls[0]` belongs to the current test, and answers
  // that an earlier test has configured.
  ajaxRest.mockReset().mockResolvedValue({ result: "OK", return: { userid: 3 } });
});

/**
 * Each row holds the title, the method and path, the call, and the part of the request that must
 * match. Ids are expected in encoded form: "L/1" becomes "L%2F1", while the "@" in "7@db" stays.
 */
const cases: [string, string, (KIV: Kiv) => Promise<unknown>, object][] = [
  [
    "the booking of a slot that is reserved for the front desk",
    "POST reserved",
    (KIV) => reservations.createReservation(KIV, { reserved: "1" }),
    { data: { reserved: "1" } },
  ],
  [
    "the booking of any other slot",
    "POST reservations",
    (KIV) => reservations.createReservation(KIV, { reserved: 0 }),
    {},
  ],
  [
    "a change of an appointment in a reserved slot",
    "PUT reserved/L%2F1",
    (KIV) =>
      reservations.updateReservation(KIV, { reserved: "1", reserved_legacyid: "L/1", resid: 7 }, { reserved: 0 }),
    { data: { reserved: 0 } },
  ],
  [
    "the move of an appointment to a reserved slot",
    "PUT reservations/7",
    (KIV) => reservations.updateReservation(KIV, { resid: 7 }, { reserved: 1 }),
    { data: { reserved: 1 } },
  ],
  [
    "the replacement of an appointment",
    "PUT reservations/7/_replace",
    (KIV) => reservations.replaceReservationById(KIV, 7, 6),
    { data: { replaceable_resid: 6 } },
  ],
  [
    "the search for one appointment",
    "GET reservations/7@db",
    (KIV) => reservations.getReservationById(KIV, "7@db", 3, { userid: 4, x: 1 }),
    { querystring: { userid: 3, x: 1 } },
  ],
  [
    "the search for all appointments",
    "GET reservations",
    (KIV) => reservations.searchReservations(KIV),
    { querystring: {} },
  ],
  [
    "the check whether there is still time to pay",
    "PUT reservations/7/_payment_timeout",
    (KIV) => reservations.setReservationPaymentTimeout(KIV, 7),
    {},
  ],
  [
    "the activation of a health record",
    "POST users/3/_dossier_strong_auth",
    (KIV) => users.confirmDossierStrongAuthRequest(KIV, 3, "id", "e1", false),
    {
      data: { user_identification_field: "id", episode_legacyid: "e1" },
      loading: { enabled: false },
      bypassCheckResponse: true,
    },
  ],
  [
    "the registration with a digital identity",
    "POST spid/users",
    (KIV) => users.registerSpidUser(KIV, "t", { fname: "Ana" }),
    { data: { tokenid: "t", fname: "Ana" } },
  ],
  [
    "the search for patients",
    "GET users",
    (KIV) => users.searchPatients(KIV, { query: "ana", optFutureRes: true }),
    { querystring: { textToSearch: "ana", profile: 0, with_future_reservations: 1, with_reservations: 0 } },
  ],
  ["the search for the session of a sign-in by link", "GET token/29/a%2Fb", (KIV) => getToken29(KIV, "a/b"), {}],
];

it.each(cases)("%s sends %s", async (_, expectedRequest, sendRequest, expected) => {
  await sendRequest(KIV);
  // If nothing was sent, destructuring the empty array throws, so the test fails here.
  const [{ ajax, ...request }] = ajaxRest.mock.calls[0] ?? [];
  expect(`${ajax.options.method} ${request.searchPath}`).toBe(expectedRequest);
  // Extra properties are ignored, so a row with `{}` checks only method and path. `data` is lifted
  // out of `ajax` to keep the rows flat.
  expect({ data: ajax.data, ...request }).toMatchObject(expected);
});

it("requests the cancellation reasons without a session", async () => {
  await reservations.getCancellationReasons(KIV);
  expect(ajaxRest.mock.calls[0]?.[1]).toBe(false);
});

it("sends only the search text if patients are searched in the clinic's own system", async () => {
  legacySearchSetting = 1;
  await users.searchPatients(KIV, { query: "ana", optFutureRes: true });
  expect(ajaxRest.mock.calls[0]?.[0]).toMatchObject({
    searchPath: "users/_legacy_n_upsert",
    querystring: { textToSearch: "ana" },
  });
});

it("rejects if the platform refuses the request or cannot be reached", async () => {
  expect(await users.getUserById(KIV, 3)).toEqual({ userid: 3 });
  const refusal = { result: "ERROR", msg: "Wrong code" };
  ajaxRest.mockResolvedValue(refusal);
  // The refusal carries no `exception`, so `error` is null; `payload` is the requested user id.
  await expect(users.getUserById(KIV, 3)).rejects.toEqual({ payload: 3, error: null });
  // `toBe` demands the very same response object, because callers read the reason from its `msg`.
  await expect(users.verifyLoginOtp(KIV, 3, "1")).rejects.toBe(refusal);
  ajaxRest.mockRejectedValue("down");
  // A rejected request passes its reason on as `error`, which distinguishes it from a refusal.
  await expect(users.updateUserById(KIV, 3, {})).rejects.toEqual({ payload: 3, error: "down" });
});
