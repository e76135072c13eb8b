import { beforeEach, describe, expect, it, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import { fakeKiv } from "../../core/testing.ts";
import type { DossierDocumentFields } from "../../health-record/document.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { showAccess } from "./access/access.ts";
import { type DossierApp, routes } from "./app.ts";
import { orderDocuments, rowState } from "./episode/documents.ts";
import { groupByTags } from "./lists/groups.ts";
import { refreshRecord, withEpisodes } from "./record.ts";
import { showSendByEmail } from "./sharing/send-by-email.ts";

it.each<[string, Partial<DossierDocumentFields>]>([
  ["open", { is_downloadable: 1, payment_required: 1, price: "9", payment_status: 0 }],
  ["expired", { expired: 1, is_downloadable: 1 }],
  ["payable", { payment_required: 1, price: "9", payment_status: 0, ondemand: 1 }],
  ["submitted", { payment_required: 1, price: "9", payment_status: 1 }],
  ["payable", { payment_required: 1, price: "9", payment_status: 3 }],
  ["locked", { payment_required: 1, price: "9", payment_status: 5 }],
  ["locked", { payment_required: 1, price: "" }],
  ["onRequest", { ondemand: 1, demanded: "" }],
  ["requested", { ondemand: 1, demanded: "01/02/2026 10:00" }],
  ["locked", {}],
])("offers one thing for a document: %s", (state, fields) => {
  expect(rowState({ downloadid: 1, expired: 0, is_downloadable: 0, ondemand: 0, ...fields })).toBe(state);
});

it("orders documents by kind, and episodes under all of their tags", () => {
  const documents = ["4", "1", "0", "2", "3", "7", ""].map((category) => ({ downloadid: category, category }));
  expect(orderDocuments(documents).map(({ category }) => category)).toEqual(["0", "", "2", "1", "3", "4", "7"]);
  const episodes = ["x, 10", "2,x", "", "10"].map((tags, position) => ({ episodeid: position, tags }));
  expect(
    groupByTags(episodes).map(({ tag, episodes }) => [tag, episodes.map((one) => one.episodeid).join("")]),
  ).toEqual([
    ["2", "12"],
    ["10", "032"],
    ["x", "012"],
  ]);
});

it("keeps a tag in one part of its address", () => {
  expect(routes.episode("7", "../1", "50% / a__/b.png")).toBe(
    "dossier/user/7/timeline/tag/50%25%20%2F%20a__%2Fb.png/episodes/..%2F1",
  );
});

describe("the episodes of a person", () => {
  const answers: ((episodes: EpisodeFields[]) => void)[] = [];
  let route: string;
  let app: DossierApp;
  const reset = vi.fn();
  const page = fakeKiv({
    getCurrentRoute: () => route,
    getSessionid: () => "s",
    log: () => {},
    mainRegion: { reset },
    checkAjaxResponse: (answer: unknown) => answer,
    getLoggedUser: () => ({ isDossierSynced: () => true, updateDossierLastAccess: async () => {} }),
    ajaxRest: () => new Promise((resolve) => answers.push((results) => resolve({ result: "OK", return: { results } }))),
  });
  const answer = async (request: number, episodeid: string) => {
    answers[request]?.([{ episodeid }]);
    await new Promise((resolve) => setTimeout(resolve));
  };

  beforeEach(() => {
    answers.length = 0;
    route = "dossier/user/1/timeline";
    app = { name: "DossierApp", page: "dossier", state: {} };
  });

  it("are shown at once when they are known, and never under another name", async () => {
    const show = vi.fn();
    withEpisodes(page, app, "1", show);
    await answer(0, "a");
    withEpisodes(page, app, "1", show);
    expect(show).toHaveBeenCalledTimes(2);
    withEpisodes(page, app, "2", show);
    expect(show).toHaveBeenCalledTimes(2);
    expect([app.state.record, reset.mock.calls.length]).toEqual([undefined, 2]);
  });

  it("are taken from the latest answer only, while its page is on show", async () => {
    const show = vi.fn();
    withEpisodes(page, app, "1", show);
    const refreshed = refreshRecord(page, app, "1");
    await answer(1, "new");
    await answer(0, "old");
    expect(show).not.toHaveBeenCalled();
    expect(await refreshed).toMatchObject([{ episodeid: "new" }]);
    withEpisodes(page, app, "2", show);
    route = "search";
    await answer(2, "late");
    expect(show).not.toHaveBeenCalled();
  });

  it("that cannot be drawn are told of in a person's words", async () => {
    const shown = vi.fn();
    Object.assign(page.mainRegion, { show: shown });
    withEpisodes(page, app, "1", () => {
      throw new TypeError("Cannot read properties of undefined");
    });
    await answer(0, "a");
    expect(shown.mock.lastCall?.[0].data()).toMatchObject({ msg: "Something Went Wrong", canRetry: true });
  });
});

it("offers nobody else a document that the patient cannot open", () => {
  const navigate = vi.fn();
  const episodes = [{ episodeid: "3", downloads: [{ downloadid: "9", is_downloadable: 0 as const }] }];
  const state = { record: { userid: "1", episodes, fetched: 0 } };
  showSendByEmail(fakeKiv({ constants, navigate }), { name: "DossierApp", page: "dossier", state }, "1", "9");
  expect(navigate).toHaveBeenCalledWith("dossier/user/1/documents/9", { trigger: true, replace: true });
});

it("opens nothing over the page that the person has gone to while the terms were on their way", async () => {
  const show = vi.fn();
  let route = "dossier/user/1/auth";
  const page = fakeKiv({
    getCurrentRoute: () => route,
    getSessionid: () => "s",
    getLoggedUserId: () => "1",
    getLoggedUserData: () => ({}),
    getLoggedUser: () => ({ confirmDossierPrivacy: async () => ({}) }),
    permanentLocalStorage: { get: () => undefined },
    config: { getInstanceConfig: () => undefined, isMobileApp: () => false },
    mainRegion: { show },
  });
  page.commands.setHandler("KIV:clearAlert", () => {});
  const submit = async () => {
    show.mock.lastCall?.[0].trigger("dossier:privacy:submit");
    await new Promise((resolve) => setTimeout(resolve));
  };
  showAccess(page, { name: "DossierApp", page: "dossier", state: {} }, "1");
  await submit();
  expect(show).toHaveBeenCalledTimes(2);
  route = "search";
  await submit();
  expect(show).toHaveBeenCalledTimes(2);
});
