/*
 * Tests how the pages of the health record choose a document's state, sort and group, build URLs,
 * and guard against late responses. The platform is replaced by fake objects with just the members
 * that each test needs. Where timing matters, the tests hold back responses or change the current
 * route by hand, then check what was shown.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import { fakeKiv } from "../../core/testing.ts";
import type { DossierDocumentFields } from "../../health-record/document.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { showNextAccessStep } from "./access/show-next-access-step.ts";
import { type DossierApp, routeBuilders } from "./dossier-app.ts";
import { getDocumentState, orderDocuments } from "./episode/document-rows.ts";
import { showWithEpisodes, tryRefetchRecord } from "./fetch-record.ts";
import { groupByTags } from "./lists/tag-groups.ts";
import { showSendByEmail } from "./sharing/send-by-email.ts";

// Each row gives a name, the expected state and the fields that differ from the defaults below.
// The rows also fix which field wins: a downloadable document is "open" although its payment
// status is 0, and an expired one is "expired" although it is downloadable.
it.each<[string, string, Partial<DossierDocumentFields>]>([
  ["a downloadable document", "open", { is_downloadable: 1, payment_required: 1, price: "9", payment_status: 0 }],
  ["an expired document", "expired", { expired: 1, is_downloadable: 1 }],
  ["an unpaid document", "payable", { payment_required: 1, price: "9", payment_status: 0, ondemand: 1 }],
  [
    "a document whose payment is not confirmed yet",
    "submitted",
    { payment_required: 1, price: "9", payment_status: 1 },
  ],
  ["a document whose payment was refunded", "payable", { payment_required: 1, price: "9", payment_status: 3 }],
  ["a paid document that is not released yet", "locked", { payment_required: 1, price: "9", payment_status: 5 }],
  ["a document without a price", "locked", { payment_required: 1, price: "" }],
  ["a document that is created on request", "onRequest", { ondemand: 1, demanded: "" }],
  ["a document that the patient has requested", "requested", { ondemand: 1, demanded: "01/02/2026 10:00" }],
  ["a document that is not released yet", "locked", {}],
])("the row of %s has the state '%s'", (_, state, fields) => {
  // The defaults describe a document that is neither expired, downloadable nor made on request,
  // which is why the row with no fields gives "locked".
  expect(getDocumentState({ downloadid: 1, expired: 0, is_downloadable: 0, ondemand: 0, ...fields })).toBe(state);
});

it("sorts documents by category, and adds episodes to the groups of all their tags", () => {
  const documents = ["4", "1", "0", "2", "3", "7", ""].map((category) => ({ downloadid: category, category }));
  // The empty category counts as "0" and stays behind it because the sort is stable. Categories 4
  // and 7 are not in the fixed order, so they come last and keep their input order.
  expect(orderDocuments(documents).map(({ category }) => category)).toEqual(["0", "", "2", "1", "3", "4", "7"]);
  // The ids are the positions 0 to 3. Episode 0 is in the groups "x" and "10", as the space after
  // the comma is ignored. Episode 2 has no tags and is expected at the end of every group, which
  // gives "12", "032" and "012". The group "2" comes before "10", so tags are not sorted as plain
  // text.
  const episodes = ["x, 10", "2,x", "", "10"].map((tags, position) => ({ episodeid: position, tags }));
  expect(
    groupByTags(episodes).map(({ tag, episodes }) => [tag, episodes.map((episode) => episode.episodeid).join("")]),
  ).toEqual([
    ["2", "12"],
    ["10", "032"],
    ["x", "012"],
  ]);
});

it("encodes tags and ids, so that each is one segment of the URL", () => {
  // Slashes within the tag and the id become %2F, so neither "a__/b.png" nor "../1" can add or
  // climb a path level.
  expect(routeBuilders.episode("7", "../1", "50% / a__/b.png")).toBe(
    "dossier/user/7/timeline/tag/50%25%20%2F%20a__%2Fb.png/episodes/..%2F1",
  );
});

describe("fetching a person's episodes", () => {
  // Holds one function per request, in the order of the requests, so that a test can answer them
  // late or in reverse.
  const respondFunctions: ((episodes: EpisodeFields[]) => void)[] = [];
  let route: string;
  let app: DossierApp;
  const resetRegion = vi.fn();
  const KIV = fakeKiv({
    getCurrentRoute: () => route,
    getSessionid: () => "s",
    log: () => {},
    mainRegion: { reset: resetRegion },
    checkAjaxResponse: (response: unknown) => response,
    getLoggedUser: () => ({ isDossierSynced: () => true, updateDossierLastAccess: async () => {} }),
    ajaxRest: () =>
      new Promise((resolve) => respondFunctions.push((results) => resolve({ result: "OK", return: { results } }))),
  });
  const respond = async (requestIndex: number, episodeid: string) => {
    respondFunctions[requestIndex]?.([{ episodeid }]);
    // The timer fires after the pending promise callbacks have run, so the code under test has
    // handled the response when respond returns.
    await new Promise((resolve) => setTimeout(resolve));
  };

  beforeEach(() => {
    // Emptied so that request indexes start at 0 in each test. The app is also made anew, which
    // leaves no cached record.
    respondFunctions.length = 0;
    route = "dossier/user/1/timeline";
    app = { name: "DossierApp", page: "dossier", state: {} };
  });

  it("shows cached episodes at once, but never those of another person", async () => {
    const show = vi.fn();
    showWithEpisodes(KIV, app, "1", show);
    await respond(0, "a");
    showWithEpisodes(KIV, app, "1", show);
    // One response led to two calls, so the second call was served from the cache.
    expect(show).toHaveBeenCalledTimes(2);
    showWithEpisodes(KIV, app, "2", show);
    expect(show).toHaveBeenCalledTimes(2);
    // Asking for person 2 has already dropped the record of person 1, although no answer has come.
    // The reset count covers all three calls, and beforeEach does not set it back, so it relies on
    // this test being the first to load episodes.
    expect([app.state.record, resetRegion.mock.calls.length]).toEqual([undefined, 2]);
  });

  it("ignores responses of earlier requests and of pages that the user has left", async () => {
    const show = vi.fn();
    showWithEpisodes(KIV, app, "1", show);
    const refreshedEpisodes = tryRefetchRecord(KIV, app, "1");
    // Request 1 is answered before request 0. The older answer then comes last and must not be
    // shown, while the caller of the newer request still gets its episodes.
    await respond(1, "new");
    await respond(0, "old");
    expect(show).not.toHaveBeenCalled();
    expect(await refreshedEpisodes).toMatchObject([{ episodeid: "new" }]);
    showWithEpisodes(KIV, app, "2", show);
    // The user leaves before request 2 is answered, so its episodes no longer belong to the
    // current page.
    route = "search";
    await respond(2, "late");
    expect(show).not.toHaveBeenCalled();
  });

  it("shows a readable error and a retry button if drawing the episodes fails", async () => {
    const showView = vi.fn();
    Object.assign(KIV.mainRegion, { show: showView });
    showWithEpisodes(KIV, app, "1", () => {
      throw new TypeError("Cannot read properties of undefined");
    });
    await respond(0, "a");
    // The view must carry the general message, not the text of the TypeError, which would mean
    // nothing to the user.
    expect(showView.mock.lastCall?.[0].data()).toMatchObject({ msg: "Something Went Wrong", canRetry: true });
  });
});

it("redirects from the share form if the patient cannot open the document", () => {
  const navigate = vi.fn();
  // With is_downloadable 0 and no payment or request fields, the state of this document is
  // "locked".
  const episodes = [{ episodeid: "3", downloads: [{ downloadid: "9", is_downloadable: 0 as const }] }];
  const state = { record: { userid: "1", episodes, fetchedAt: 0 } };
  showSendByEmail(fakeKiv({ constants, navigate }), { name: "DossierApp", page: "dossier", state }, "1", "9");
  // The target is the document's own route, which decides in turn where a document that is not
  // open leads.
  expect(navigate).toHaveBeenCalledWith("dossier/user/1/documents/9", { trigger: true, replace: true });
});

it("does not show the next step if the user has left the page while accepting the terms", async () => {
  const show = vi.fn();
  let route = "dossier/user/1/auth";
  const KIV = fakeKiv({
    getCurrentRoute: () => route,
    getSessionid: () => "s",
    getLoggedUserId: () => "1",
    getLoggedUserData: () => ({}),
    getLoggedUser: () => ({ confirmDossierPrivacy: async () => ({}) }),
    permanentLocalStorage: { get: () => undefined },
    config: { getInstanceConfig: () => undefined, isMobileApp: () => false },
    mainRegion: { show },
  });
  KIV.commands.setHandler("KIV:clearAlert", () => {});
  const submit = async () => {
    // Triggers the event on the view shown last, as if the user had accepted the terms on the page
    // now on screen.
    show.mock.lastCall?.[0].trigger("dossier:privacy:submit");
    await new Promise((resolve) => setTimeout(resolve));
  };
  showNextAccessStep(KIV, { name: "DossierApp", page: "dossier", state: {} }, "1");
  await submit();
  // The first call shows one step, and the submit on the same route shows the next, which makes
  // two.
  expect(show).toHaveBeenCalledTimes(2);
  route = "search";
  await submit();
  // The route is now "search", so the second submit must not add a third call.
  expect(show).toHaveBeenCalledTimes(2);
});
