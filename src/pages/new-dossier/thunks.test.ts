/*
 * Tests `fetchEpisodes` with a real store and a fake KIV whose requests stay open until a test
 * answers them. Each request adds its resolve function to `respondFunctions`, so a test chooses by
 * index which request is answered and in what order. Results are checked through the state of the
 * store, the types of the alerts and the event that asks for a code.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { HandledException } from "../../core/requests/response-check.ts";
import { createTestWindowStore, fakeKiv } from "../../core/testing.ts";
import { clearEpisodes, clearEpisodesAndIgnoreResponse, createDossierStore } from "./store.ts";
import { fetchEpisodes } from "./thunks.ts";

type EpisodesResponse = ResponseEnvelope<{ results: { episodeid: string }[] }>;

let respondFunctions: ((response: EpisodesResponse) => void)[];
/**
 * This setting and the next are read by functions inside the fake, so a test can change them
 * although the fake is built only once.
 */
let dossierOTPVerification: number;
let isIntegrated: boolean;
const alert = vi.fn();
const onCodeRequired = vi.fn();
const KIV = fakeKiv({
  querystring: { enableNewDossier: "1" },
  localStorage: createTestWindowStore(),
  permanentLocalStorage: { get: () => undefined, set: () => {}, has: () => false },
  config: {
    getInstanceConfig: (name: string) => ({ dossierOTPVerification })[name],
    isDossierIntegrated: () => isIntegrated,
  },
  // User 7 is both signed in and the owner of the record in every test. The missing
  // `dossier_syncd` makes a synchronisation count as the first one, which is the only kind that
  // shows messages.
  getLoggedUser: () => ({
    id: "7",
    _getDossierUsers: () => [{ id: "7" }],
    // Resolves at once, as if the clinic's system had already delivered its documents.
    _confirmDossierSyncronization: async () => {},
  }),
  getCurrentRoute: () => "dossier/user/7",
  ajaxRest: () => new Promise<EpisodesResponse>((resolve) => respondFunctions.push(resolve)),
  // Only the result "EXCEPTION" throws. A response that has just an `exception` field is returned,
  // which covers the other way an error can arrive.
  checkAjaxResponse(response: EpisodesResponse) {
    if (response.result === "EXCEPTION") throw new HandledException(response);
    return response;
  },
});
KIV.on("new-dossier:auth", onCodeRequired);
// Both commands go to the same mock, with "none" for a removed alert, so its calls show the order
// of showing and removing.
KIV.commands.setHandlers({ "KIV:alert": (options) => alert(options?.type), "KIV:clearAlert": () => alert("none") });

beforeEach(() => {
  respondFunctions = [];
  dossierOTPVerification = 1;
  isIntegrated = false;
  alert.mockClear();
  onCodeRequired.mockClear();
});

const createListResponse = (...ids: string[]): EpisodesResponse => ({
  result: "OK",
  return: { results: ids.map((episodeid) => ({ episodeid })) },
});

it("uses only the response of the latest request, and none after the record is closed", async () => {
  const store = createDossierStore(KIV, "7");
  const getEpisodeIds = () => store.getState().episodes.data?.map(({ episodeid }) => episodeid);
  // Neither request is awaited, so both are open together with the numbers 1 and 2. The newer one
  // is answered first, and the older list must not replace it.
  const requests = [store.dispatch(fetchEpisodes(KIV)), store.dispatch(fetchEpisodes(KIV))];
  respondFunctions[1]?.(createListResponse("new"));
  await requests[1];
  respondFunctions[0]?.(createListResponse("old"));
  await requests[0];
  expect(getEpisodeIds()).toEqual(["new"]);

  // This request gets number 3, and leaving the record raises the counter to 4. The late response
  // therefore no longer matches and the list stays cleared.
  const lateRequest = store.dispatch(fetchEpisodes(KIV));
  store.dispatch(clearEpisodesAndIgnoreResponse());
  respondFunctions[2]?.(createListResponse("late"));
  await lateRequest;
  expect(getEpisodeIds()).toBeUndefined();
});

// The columns are the test name, the code setting, the response, the expected error message and
// the expected number of redirects. The redirect leaves the message undefined because that path
// returns before an error is stored.
it.each<[string, number, EpisodesResponse, string | undefined, number]>([
  ["stores the error message", 1, { result: "ERROR", msg: "Busy" }, "Busy", 0],
  ["stores the message of an exception", 1, { result: "EXCEPTION", exception: "X", msg: "Late" }, "Late", 0],
  [
    "redirects to the code page if a new code is required",
    1,
    { exception: "VELQUIN_DOSSIER_OTP_NOT_VERIFIED" },
    undefined,
    1,
  ],
  [
    "stores the error message if the clinic uses no codes",
    0,
    { exception: "VELQUIN_DOSSIER_OTP_NOT_VERIFIED", msg: "No" },
    "No",
    0,
  ],
])("if the episodes cannot be fetched, %s", async (_, requiresCode, response, expectedError, redirectCount) => {
  // Set before the store is created, because the store copies the access data at that moment and
  // `fetchEpisodes` looks for `otp` in the copy.
  dossierOTPVerification = requiresCode;
  const store = createDossierStore(KIV, "7");
  const fetchPromise = store.dispatch(fetchEpisodes(KIV));
  respondFunctions[0]?.(response);
  await fetchPromise;
  expect(store.getState().episodes.errorMessage).toBe(expectedError);
  expect(onCodeRequired).toHaveBeenCalledTimes(redirectCount);
});

// A failure changes the message and the loading state but not the list. Only the explicit clearing
// at the end removes it.
it("keeps the episodes when a refresh fails", async () => {
  const store = createDossierStore(KIV, "7");
  const fetchPromise = store.dispatch(fetchEpisodes(KIV));
  respondFunctions[0]?.(createListResponse("1"));
  await fetchPromise;
  const refreshPromise = store.dispatch(fetchEpisodes(KIV));
  respondFunctions[1]?.({ result: "ERROR", msg: "Busy" });
  await refreshPromise;
  expect(store.getState().episodes.data).toHaveLength(1);
  store.dispatch(clearEpisodes());
  expect(store.getState().episodes.data).toBeUndefined();
});

it.each<[string, EpisodesResponse, string]>([
  ["shows a success message when the list contains the documents", createListResponse("1", "2"), "success"],
  ["removes the loading message when the list cannot be fetched", { result: "ERROR" }, "none"],
])("after the first synchronisation, %s", async (_, response, expectedAlert) => {
  isIntegrated = true;
  const store = createDossierStore(KIV, "7");
  // The synchronisation runs on its own after the first list has arrived, and no promise for it is
  // returned. The test therefore polls for its effects instead of awaiting them.
  void store.dispatch(fetchEpisodes(KIV, true));
  respondFunctions[0]?.(createListResponse("1"));
  // The second request is the refresh that follows the synchronisation. Until it is answered, only
  // the loading warning may have been shown.
  await vi.waitFor(() => expect(respondFunctions).toHaveLength(2));
  expect(alert.mock.calls).toEqual([["warning"]]);
  respondFunctions[1]?.(response);
  // In the failing case the first list is still there and the stored error message is empty text.
  // That still differs from undefined, so the loading message is removed and no success is
  // reported.
  await vi.waitFor(() => expect(alert).toHaveBeenCalledTimes(2));
  expect(alert).toHaveBeenLastCalledWith(expectedAlert);
});
