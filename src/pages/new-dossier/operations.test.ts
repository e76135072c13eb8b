/*
 * Checks how `fetchEpisodes` treats late answers, failures and the first synchronization. The fake
 * KIV leaves each request pending until a test calls its entry in `answers`, so a test decides in
 * which order answers arrive. Settings are plain variables that the fake reads at the time of the
 * call, and `beforeEach` resets them together with the two mocks.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../core/envelope.ts";
import { HandledException } from "../../core/requests/answer-check.ts";
import { fakeKiv, windowStore } from "../../core/testing.ts";
import { fetchEpisodes } from "./operations.ts";
import { closeRecord, createDossierStore, dropEpisodes } from "./store.ts";

type Answer = ResponseEnvelope<{ results: { episodeid: string }[] }>;

/**
 * Holds one resolver for each request, in the order of sending: `answers[0]` answers the first.
 */
let answers: ((answer: Answer) => void)[];
let dossierOTPVerification: number;
let isIntegrated: boolean;
const alert = vi.fn();
const shown = vi.fn();
const KIV = fakeKiv({
  querystring: { enableNewDossier: "1" },
  localStorage: windowStore(),
  permanentLocalStorage: { get: () => undefined, set: () => {}, has: () => false },
  config: {
    // Any setting other than this one reads as undefined.
    getInstanceConfig: (name: string) => ({ dossierOTPVerification })[name],
    isDossierIntegrated: () => isIntegrated,
  },
  getLoggedUser: () => ({
    id: "7",
    // Has no `dossier_syncd`, so a synchronization counts as this person's first and its messages
    // are shown.
    _getDossierUsers: () => [{ id: "7" }],
    _confirmDossierSyncronization: async () => {},
  }),
  getCurrentRoute: () => "dossier/user/7",
  ajaxRest: () => new Promise<Answer>((resolve) => answers.push(resolve)),
  checkAjaxResponse(answer: Answer) {
    // Throws as a real check would, so that the row with "EXCEPTION" below covers the thrown path
    // too.
    if (answer.result === "EXCEPTION") throw new HandledException(answer);
    return answer;
  },
});
KIV.on("new-dossier:auth", shown);
// Clearing is recorded as "none", so that one mock shows the order of messages and their removal.
KIV.commands.setHandlers({ "KIV:alert": (options) => alert(options?.type), "KIV:clearAlert": () => alert("none") });

beforeEach(() => {
  answers = [];
  dossierOTPVerification = 1;
  isIntegrated = false;
  alert.mockClear();
  shown.mockClear();
});

const list = (...ids: string[]): Answer => ({
  result: "OK",
  return: { results: ids.map((episodeid) => ({ episodeid })) },
});

it("hears only the latest question, and none once the record is closed", async () => {
  const store = createDossierStore(KIV, "7");
  const ids = () => store.getState().episodes.data?.map(({ episodeid }) => episodeid);
  const asked = [store.dispatch(fetchEpisodes(KIV)), store.dispatch(fetchEpisodes(KIV))];
  // The second request is answered first. The answer to the first then arrives last and must not
  // replace "new".
  answers[1]?.(list("new"));
  await asked[1];
  answers[0]?.(list("old"));
  await asked[0];
  expect(ids()).toEqual(["new"]);

  const late = store.dispatch(fetchEpisodes(KIV));
  // Closing happens while the third request is pending, so its answer must leave the store without
  // episodes.
  store.dispatch(closeRecord());
  answers[2]?.(list("late"));
  await late;
  expect(ids()).toBeUndefined();
});

// The last two rows send the same exception. With the setting at 1 it leads to the code page and
// leaves no failure; with 0 its message becomes the failure and no page opens.
it.each<[string, number, Answer, string | undefined, number]>([
  ["a refusal says why", 1, { result: "ERROR", msg: "Busy" }, "Busy", 0],
  ["an exception is told in the same place", 1, { result: "EXCEPTION", exception: "X", msg: "Late" }, "Late", 0],
  ["a code that is wanted again leads to it", 1, { exception: "VELQUIN_DOSSIER_OTP_NOT_VERIFIED" }, undefined, 1],
  ["no code leads to itself", 0, { exception: "VELQUIN_DOSSIER_OTP_NOT_VERIFIED", msg: "No" }, "No", 0],
])("without a list, %s", async (_, asksForCode, answer, failure, leads) => {
  dossierOTPVerification = asksForCode;
  const store = createDossierStore(KIV, "7");
  const fetching = store.dispatch(fetchEpisodes(KIV));
  answers[0]?.(answer);
  await fetching;
  expect(store.getState().episodes.failure).toBe(failure);
  expect(shown).toHaveBeenCalledTimes(leads);
});

it("keeps what stands on the page when a refresh fails", async () => {
  const store = createDossierStore(KIV, "7");
  const fetching = store.dispatch(fetchEpisodes(KIV));
  answers[0]?.(list("1"));
  await fetching;
  const refreshing = store.dispatch(fetchEpisodes(KIV));
  answers[1]?.({ result: "ERROR", msg: "Busy" });
  await refreshing;
  expect(store.getState().episodes.data).toHaveLength(1);
  // Shows that the episodes survived because of the failed refresh's handling, and that they can
  // still be removed on purpose.
  store.dispatch(dropEpisodes());
  expect(store.getState().episodes.data).toBeUndefined();
});

it.each<[string, Answer, string]>([
  ["once they are in the list", list("1", "2"), "success"],
  ["not when the list cannot be fetched", { result: "ERROR" }, "none"],
])("tells that the first documents have arrived %s", async (_, answer, told) => {
  isIntegrated = true;
  const store = createDossierStore(KIV, "7");
  void store.dispatch(fetchEpisodes(KIV, true));
  answers[0]?.(list("1"));
  // The second request is the fetch that follows the synchronization. Until it is answered, only
  // the warning may have been shown.
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  expect(alert.mock.calls).toEqual([["warning"]]);
  answers[1]?.(answer);
  await vi.waitFor(() => expect(alert).toHaveBeenCalledTimes(2));
  expect(alert).toHaveBeenLastCalledWith(told);
});
