/*
 * Drives the slot list's store as a user would: thunks are dispatched, the fake page queues the
 * requests they send, and a test answers those requests by hand in an order of its choice. State,
 * alerts, opened pages and saved values then show the outcome. `openSlotList` starts with an empty
 * list and leaves the first search to the test, while `chooseSlot` also loads a week and selects a
 * slot, so that its tests begin at the lock or at the confirmation of a move. Dispatches are
 * mostly left unawaited, because their promises depend on answers that the test gives later.
 * Changes with an unknown result are shared by the whole module, so they are cleared before each
 * test.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { markPageAsLeft } from "../../core/page/page-left-check.ts";
import { pendingChanges } from "../../core/page/pending-changes.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { decodeQuery } from "../../utilities/query.ts";
import { getSlots, type SlotResponse } from "../slot.ts";
import { createSlot, createSlotResponse, type FakeSlotRequest, fakeKivWithSlotList } from "../testing.ts";
import { refreshOrAbortRescheduling } from "./fetch-rescheduled.ts";
import * as store from "./index.ts";
import { refreshSlots } from "./refresh-slots.ts";
import { confirmUpdate } from "./send-reschedule.ts";

/**
 * The argument list of the fake page, so that `openSlotList` can pass its setup through unchanged.
 * `Setup[1]` is the second argument, the replaced members of the app, which `chooseSlot` accepts
 * alone.
 */
type Setup = Parameters<typeof fakeKivWithSlotList>;

/**
 * Creates the page and its store for service 12, but does not search yet. Requests therefore begin
 * only when the test runs a thunk, and values can still be saved in the browser before that. A
 * criterion in `query` overrides the default one with the same name.
 */
function openSlotList(query: store.SearchCriteria = {}, ...setup: Setup) {
  const page = fakeKivWithSlotList(...setup);
  const { KIV } = page;
  store.loadAvailabilitiesSearch(KIV, { activityid: "12", ...query }, KIV.AvailabilitiesApp.isMultipleSearch(query));
  const app = KIV.AvailabilitiesApp;
  // Looks up the store at each call instead of keeping a reference, because starting another
  // search replaces it. A kept reference would go on returning the state of the abandoned search.
  const getState = () => {
    if (!app.store) throw new Error("The page has no store");
    return app.store.getState();
  };
  // Puts `KIV` in front of the arguments and drops the promise on purpose. Waiting here would
  // block the test, because a thunk that has sent a request finishes only after the test has
  // answered it. Tests that need the result dispatch on the store directly.
  const run = <Rest extends unknown[]>(action: (KIV: Kiv, ...rest: Rest) => store.StoreThunk<unknown>, ...rest: Rest) =>
    void app.store?.dispatch(action(KIV, ...rest));
  // Gives one string for each row, with the days in order, so that a single comparison covers
  // grouping, order and content. A slot on 02/03/2026 at 09:00 becomes "02/03 09:00". It reads the
  // rows as weeks, so it does not suit staff days or solutions.
  const getShownTimes = () =>
    store.getWeekRows(getState()).map(({ days }) =>
      Object.values(days)
        .flatMap(({ slots, start_date }) => slots.map(({ startTime }) => `${start_date?.slice(0, 5)} ${startTime}`))
        .join(", "),
    );
  return { ...page, getState, run, getShownTimes };
}

// A move whose result stayed unknown remains registered outside the store. Without this, the next
// test that moves appointment 77 would first send a check of the old change, and its requests
// would no longer come in the expected order.
beforeEach(() => pendingChanges.clear());

/**
 * Stands for a request that got no answer, so it stays open whether the platform has carried it
 * out. `createErrorResponse` is the opposite case, in which the platform has answered and refused.
 * The tests for locks and moves depend on this difference.
 */
const noResponse = { result: "ERROR", exception: "NO_ANSWER", msg: "Offline" } as const;
const createErrorResponse = (exception = "SOME_FAILURE"): SlotResponse => ({ result: "ERROR", exception, msg: "No" });
/**
 * Without times, this is a successful response that has no slots, which the store treats
 * differently from a failed search.
 */
const createWeekResponse = (...times: string[]) => createSlotResponse(times.map((time) => createSlot(time)));

describe("a search", () => {
  it("searches all locations in parallel, and shows the successful responses", async () => {
    const { run, requests, getState, getShownTimes } = openSlotList({ areaid: ["3", "4"] });
    run(store.fetchAvailabilities);
    // Both requests exist before either is answered, which would not be so if the locations were
    // searched one after the other.
    expect(requests.map(({ query }) => query.areaid)).toEqual(["3", "4"]);
    expect(requests[0]?.query).toMatchObject({ activityid: "12", bypass_availabilities_fallback: true });
    // Answers the second location first, and with a failure. The search has to stay open until the
    // first location has answered too, otherwise its slots would arrive after the list had been
    // declared complete.
    await requests[1]?.respond(createErrorResponse());
    expect(getState().isSearching).toBe(true);
    await requests[0]?.respond({ ...createWeekResponse("2026-03-02 09:00"), searchid: "s3" } as SlotResponse);
    expect(getShownTimes()).toEqual(["02/03 09:00"]);
    expect(getState()).toMatchObject({
      isSearching: false,
      weekNavigation: { top: true },
      availabilities: { firstStartDate: "02/03/2026" },
    });
    // The key is the id of the location, so each location keeps its own `searchid`.
    expect(getState().availabilities.multipleData).toMatchObject({ 3: { searchid: "s3" } });
  });

  // The requests are answered in reverse order. The slots of 2 March arrive last, but must not
  // replace those of 4 May, which the user asked for later. Months of `Date` begin with 0, so `new
  // Date(2026, 4, 4)` is 4 May.
  it("ignores the response to an outdated search", async () => {
    const { run, takeNextRequest, getShownTimes } = openSlotList();
    run(store.fetchAvailabilities);
    const firstRequest = takeNextRequest();
    run(store.goToDateResults, new Date(2026, 4, 4));
    const secondRequest = takeNextRequest();
    expect(secondRequest.query.start_date).toBe("04/05/2026");
    await secondRequest.respond(createWeekResponse("2026-05-04 09:00"));
    await firstRequest.respond(createWeekResponse("2026-03-02 09:00"));
    expect(getShownTimes()).toEqual(["04/05 09:00"]);
  });

  // The history entry asks for a comparison whose search was never made. Switching to it would
  // show an empty view, so the default view has to stay, and the request that is still running
  // must remain valid and fill the list afterwards.
  it("continues if a history entry belongs to a comparison that is not loaded", async () => {
    const { run, takeNextRequest, getState, getShownTimes } = openSlotList();
    run(store.fetchAvailabilities);
    // The history state after the page was reloaded while it showed the slots of another insurance.
    for (const historyState of [null, { isCompared: true }]) {
      window.history.replaceState(historyState, "");
      run(store.syncViewWithHistory);
      expect(getState()).toMatchObject({ isSearching: true, currentAvailabilitiesView: store.DEFAULT_VIEW });
    }
    // The history belongs to the window and not to the store, so the entry would otherwise still
    // be there for the tests that follow.
    window.history.replaceState(null, "");
    await takeNextRequest().respond(createWeekResponse("2026-03-02 09:00"));
    expect(getShownTimes()).toEqual(["02/03 09:00"]);
  });

  // Each row holds the end of the title, the criteria, and the ids of the insurances that stay
  // visible. The platform offers insurances 1, 2 and 3 each time, so the differences come only
  // from the criteria and the saved appointment.
  it.each([
    ["the first slot's insurance, if the search names none", {}, ["1"]],
    ["the first slot's insurance, if the search names a group of insurances", { insurance_tags: "private" }, ["1"]],
    ["the insurance of the appointment that is being moved", { reservationid: "77" }, ["2"]],
    ["the insurances that the platform returns, if the search names one", { insuranceid: "4" }, ["1", "2", "3"]],
  ])("shows only slots with %s", async (_, query, expectedIds) => {
    const { KIV, run, takeNextRequest, getState } = openSlotList(query);
    // Saved in all four cases, but it counts only where the search has `reservationid` 77. In the
    // other rows it must have no influence, because a leftover appointment does not turn an
    // ordinary search into a move.
    KIV.localStorage.set("rescheduleReservation", { resid: "77", insuranceid: "2" });
    const getShownInsurances = async (time: string, ...insurances: string[]) => {
      const slots = insurances.map((id) => createSlot(time, { id: `${time} ${id}`, insuranceid: id }));
      await takeNextRequest().respond(createSlotResponse(slots));
      const shownSlots = getState().availabilities.rawResponse.flatMap(getSlots);
      return shownSlots.map(({ insuranceid }) => insuranceid);
    };
    run(store.fetchAvailabilities);
    expect(await getShownInsurances("2026-03-02 09:00", "1", "2", "3")).toEqual(expectedIds);
    run(store.nextWeek);
    // The second week lists the insurances in reverse. If the first slot of each week decided, the
    // first row would now show insurance 3 instead of 1. Sorting matters only for the last row,
    // where all three remain in the order 3, 2, 1.
    expect((await getShownInsurances("2026-03-09 09:00", "3", "2", "1")).sort()).toEqual(expectedIds);
  });

  // The appointment has insurance 2, which would normally leave only the slot at 12:00. With this
  // merger type the slot at 11:00, which has insurance 1, must stay as well. The template
  // `1${insuranceid}:00` turns insurance 1 into 11:00 and 2 into 12:00.
  it("offers all slots for a move if the platform itself chooses an insurance for each slot", async () => {
    const { KIV, run, takeNextRequest, getShownTimes } = openSlotList(
      { reservationid: "77" },
      { availabilitiesMergerType: "C" },
    );
    KIV.localStorage.set("rescheduleReservation", { resid: "77", insuranceid: "2" });
    run(store.fetchAvailabilities);
    const slots = ["1", "2"].map((insuranceid) => createSlot(`2026-03-02 1${insuranceid}:00`, { insuranceid }));
    await takeNextRequest().respond(createSlotResponse(slots));
    expect(getShownTimes()).toEqual(["02/03 11:00, 02/03 12:00"]);
  });

  it("shows each doctor's slots once, with the insurance that the list already shows, and keeps all other slots", async () => {
    const { run, takeNextRequest, getState } = openSlotList();
    /** Responds with slots such as "7 10:00 A": doctor, time and insurance. Returns the shown ones. */
    const respond = async (...texts: string[]) => {
      // The whole text serves as the id too, so the ids that come back show directly which doctor,
      // time and insurance were kept.
      const slots = texts.map((id) => {
        const [resourceid, time, insuranceid] = id.split(" ");
        return createSlot(`2026-03-02 ${time}`, { id, resourceid, insuranceid });
      });
      await takeNextRequest().respond(createSlotResponse(slots));
      return getState()
        .availabilities.rawResponse.flatMap(getSlots)
        .map(({ id }) => id);
    };
    run(store.fetchAvailabilities);
    const shownSlots = await respond("7 09:00 A", "7 09:00 B", "8 09:00 B", "8 09:00 C", "9 09:00 D", "7 10:00 B");
    // At 09:00 doctor 7 is offered with A and B, and doctor 8 with B and C, so the first of each
    // pair stays. The slot of doctor 7 at 10:00 exists only with B. It is kept although A was
    // chosen before, because dropping it would hide a free time.
    expect(shownSlots).toEqual(["7 09:00 A", "8 09:00 B", "9 09:00 D", "7 10:00 B"]);
    run(refreshSlots);
    // The refresh lists the other insurance first for both doctors. Taking the first slot again
    // would give B for doctor 7 and C for doctor 8, and the insurance would change under the
    // user's eyes. The result has to be A and B, as in the list before.
    expect(await respond("7 11:00 B", "7 11:00 A", "8 11:00 C", "8 11:00 B")).toEqual(["7 11:00 A", "8 11:00 B"]);
  });

  it("is refreshed again if a location could not be searched, but already shows the other locations' new slots", async () => {
    const { KIV, run, takeNextRequest, getState, getShownTimes } = openSlotList({ areaid: ["3", "4"] });
    const oldSlot = createSlot("2026-03-02 10:00", { areaid: "4" });
    // Answers the waiting requests one after the other, so the position of a response decides its
    // location: first 3, then 4.
    const respond = async (...responses: SlotResponse[]) => {
      for (const response of responses) await takeNextRequest().respond(response);
    };
    run(store.fetchAvailabilities);
    await respond(createWeekResponse("2026-03-02 09:00"), createSlotResponse([oldSlot]));
    const { searchedAt } = getState().availabilities;
    // Moves the clock one hour ahead, so that the slots count as old and `refreshSlots` really
    // sends requests.
    const dateSpy = vi.spyOn(Date, "now").mockReturnValue(searchedAt + 3_600_000);
    const refresh = KIV.AvailabilitiesApp.store?.dispatch(refreshSlots(KIV));
    await respond(createWeekResponse("2026-03-02 11:00"), noResponse);
    // Location 3 already shows its new slot at 11:00, while location 4, which gave no answer,
    // keeps its old one at 10:00. The thunk returns false and `searchedAt` keeps its old value, so
    // the list still counts as old and the next refresh tries again.
    expect(getShownTimes()).toEqual(["02/03 11:00", "02/03 10:00"]);
    // The page only refreshes old slots.
    expect([await refresh, getState().availabilities.searchedAt]).toEqual([false, searchedAt]);
    dateSpy.mockRestore();
  });

  // Loading the search for service 13 replaces the store but sends nothing by itself. The empty
  // request list therefore shows that the late failure has not caused a retry either, besides
  // causing no alert.
  it("shows no error of a search that the patient has left", async () => {
    const { KIV, run, takeNextRequest, requests, alerts } = openSlotList({ areaid: "3" });
    run(store.fetchAvailabilities);
    const abandonedRequest = takeNextRequest();
    store.loadAvailabilitiesSearch(KIV, { activityid: "13" }, false);
    await abandonedRequest.respond({ result: "ERROR", exception: "NO_ANSWER", msg: "Offline" });
    expect([alerts, requests]).toEqual([[], []]);
  });

  it("shows one alert if several locations are unreachable, and handles an expired session once", async () => {
    const checkAjaxResponse = vi.fn((response: unknown) => response);
    const { run, requests, alerts, getState } = openSlotList(
      { areaid: ["1", "2", "3", "4"] },
      {},
      { checkAjaxResponse },
    );
    run(store.fetchAvailabilities);
    const noConnection = { result: "ERROR", exception: "NO_ANSWER", msg: "Offline" } as const;
    const expiredSession = { result: "ERROR", exception: "VELQUIN_NOT_LOGGED_IN" } as const;
    // The two kinds of failure are mixed, and each occurs twice. Two unreachable locations must
    // lead to one alert, and two expired sessions to one call of `checkAjaxResponse`, however many
    // locations were searched.
    for (const [position, response] of [noConnection, expiredSession, expiredSession, noConnection].entries()) {
      await requests[position]?.respond(response);
    }
    expect(alerts).toEqual([{ msg: "Offline", showReloadPage: true }]);
    expect(checkAjaxResponse).toHaveBeenCalledTimes(1);
    expect(getState()).toMatchObject({ isSearching: false, slots: { data: [] } });
  });

  it("asks before retrying on an overloaded platform, and then retries automatically", async () => {
    // Only `setTimeout` is replaced, so the wait before a retry can be skipped while promises and
    // the date go on as usual.
    vi.useFakeTimers({ toFake: ["setTimeout"] });
    const busyResponse = createErrorResponse("VELQUIN_MAX_API_THROUGHPUT_REACHED");
    const retryRules = { search_availabilities: { enableRetryClient: 1, maxRetryClientAttempts: 2 } };
    const { run, takeNextRequest, requests, getState } = openSlotList({}, { apiConcurrentTroughputLimit: retryRules });
    const respondBusy = async (request: FakeSlotRequest) => {
      void request.respond(busyResponse);
      await vi.advanceTimersByTimeAsync(5000);
    };
    run(store.fetchAvailabilities);
    await respondBusy(takeNextRequest());
    // Nothing is retried before the patient has agreed. The search counts as finished meanwhile,
    // so the list does not look as if it were still loading behind the dialog.
    expect(getState()).toMatchObject({ retryDialog: true, isSearching: false });
    // Agreeing grants the two attempts of `maxRetryClientAttempts`. The first request is sent at
    // once and the second follows without another question. After the second busy answer the
    // budget is used up, so no request is left and the dialog stays closed.
    run(store.newRetryAttempts);
    await respondBusy(takeNextRequest());
    await respondBusy(takeNextRequest());
    expect(requests).toHaveLength(0);
    expect(getState()).toMatchObject({ retryDialog: false, isSearching: false, slots: { data: [] } });
    vi.useRealTimers();
  });

  it("offers other locations if the chosen one has no slots", async () => {
    const { run, takeNextRequest, getState, getShownTimes, openedPages } = openSlotList({
      areaid: "3",
      start_date: "01/03/2026",
    });
    run(store.fetchAvailabilities);
    await takeNextRequest().respond(createSlotResponse([]));
    // The user's own search is complete at this point. The dialog has to wait for the search at
    // other locations, because it would otherwise offer slots that may not exist.
    expect(getState()).toMatchObject({ isSearching: false, neighbourDialog: false });
    const neighbourRequest = takeNextRequest();
    expect(neighbourRequest.query).toMatchObject({ activityid: "12", bypass_availabilities_fallback: true });
    // The second search drops both the location and the date, since either could be the reason for
    // the empty result. The service is kept.
    for (const name of ["areaid", "start_date"]) expect(neighbourRequest.query).not.toHaveProperty(name);
    await neighbourRequest.respond(createSlotResponse([createSlot("2026-03-05 09:00", { areaid: "8" })]));
    expect(getState().neighbourDialog).toBe(true);

    run(store.showNeighbourSolutions);
    expect(getShownTimes()).toEqual(["05/03 09:00"]);
    run(store.nextWeek);
    // The shown week begins with its first slot on 5 March, so the next one begins seven days
    // later, on 12 March.
    expect(takeNextRequest().query.start_date).toBe("12/03/2026");
    // Goes back while the request for 12 March is still unanswered. The user's own search is not
    // waiting for anything, so `isSearching` has to become false, and its empty result is shown
    // again.
    run(store.backToDefaultView);
    expect(getState()).toMatchObject({
      currentAvailabilitiesView: store.DEFAULT_VIEW,
      isSearching: false,
      slots: { data: [] },
    });
    run(store.showNeighbourSolutions);
    run(store.handleBackButton);
    // Even from the view of the other locations, the search page gets the user's own criteria,
    // which include the chosen location.
    expect(openedPages).toMatchObject([["search", expect.stringContaining("areaid")]]);
  });

  // Here the platform itself answers with another location and marks this with `fallbacked`. The
  // slots stay hidden until the patient agrees. The agreement then holds for later weeks, so the
  // answer for 12 March is shown without another question or alert.
  it("continues with other locations after the patient has agreed", async () => {
    const fallbackSettings = { searchAvailabilitiesFallback: { enabled: 1, behaviour: 1 } };
    const { run, takeNextRequest, getShownTimes, alerts } = openSlotList({ areaid: "3" }, fallbackSettings);
    const respondWithOtherLocation = (time: string) =>
      takeNextRequest().respond(createSlotResponse([createSlot(time, { areaid: "8" })], { fallbacked: 1 }));
    run(store.fetchAvailabilities);
    await respondWithOtherLocation("2026-03-05 09:00");
    expect(getShownTimes()).toEqual([]);
    run(store.showNeighbourSolutions);
    run(store.nextWeek);
    await respondWithOtherLocation("2026-03-12 09:00");
    expect([getShownTimes(), alerts]).toEqual([["12/03 09:00"], []]);
    // A retry asks for the latest requested week again, so the slot at 10:00 replaces the one at
    // 09:00 and the list does not return to the first week.
    run(store.confirmRetry);
    await respondWithOtherLocation("2026-03-12 10:00");
    expect(getShownTimes()).toEqual(["12/03 10:00"]);
  });
});

it("offers a request if the clinic arranges the service itself, and asks visitors to sign in for it", async () => {
  const { KIV, run, takeNextRequest, requests, getState, openedPages } = openSlotList(
    { areaid: ["3"] },
    {},
    { isLoggedIn: () => false },
  );
  // Imitates a loaded collection: an array with one record, which also has a `fetch` method that
  // succeeds at once. The records supply the titles, because the search itself contains only ids.
  const createListHandler = (entry: Record<string, unknown>) => () => {
    const record = { get: (name: string) => entry[name], toJSON: () => entry };
    return Object.assign([record], { fetch: async () => ({ result: "OK" }) }) as never;
  };
  KIV.reqres.setHandlers({
    "activity:entities:new": createListHandler({ activityid: 12, activityTitle: "Home visit" }),
    "area:entities:new": createListHandler({ areaid: 3, areaTitle: "Borgo" }),
  });
  run(store.fetchAvailabilities);
  await takeNextRequest().respond(createSlotResponse([], { additional_data: { kivBookability: "2" } }));
  const querystring = { activityTitle: "Home visit", areaTitle: "Borgo" };
  // The titles arrive in later steps after the search response, so the state is polled for up to
  // five seconds. They have to end up in the criteria next to the ids.
  await vi.waitFor(() => expect(getState()).toMatchObject({ deferredBanner: true, querystring }), 5000);
  // An offer to send a request replaces the search at other locations, which an empty result would
  // otherwise start.
  expect(requests).toHaveLength(0);
  run(store.sendDeferredRequest);
  // The single location in the list `["3"]` is saved as the plain id "3". The request has to be in
  // the browser's storage before the login page opens, because the anchor leads back to a page
  // that needs it.
  expect(KIV.localStorage.get("deferredObject")).toMatchObject({ activityid: "12", areaid: "3", kivBookability: "2" });
  const anchor = { page: "availabilities", route: "deferred/query/activityid=12" };
  expect(openedPages).toEqual([["login", null, { anchor }]]);
});

// The difference from the test before is `show_summary_page: 0`. Without a summary to return to,
// the route of the search itself is saved. The service title is already among the criteria here.
it("saves the search of a visitor who has to sign in before sending a request", async () => {
  const { KIV, run, takeNextRequest, openedPages } = openSlotList(
    { areaid: ["3"], activityTitle: "Visit" },
    {},
    { isLoggedIn: () => false },
  );
  run(store.fetchAvailabilities);
  await takeNextRequest().respond(
    createSlotResponse([], { additional_data: { kivBookability: "2", show_summary_page: 0 } }),
  );
  run(store.sendDeferredRequest);
  await vi.waitFor(() => expect(openedPages).toHaveLength(1));
  expect(KIV.localStorage.get("deferredAutoRequestRoute")).toBe("search/query/activityid=12");
});

// The first location answers with an exception instead of an empty list. This must not end the
// evaluation, because the offer is found only in the answer of the second one.
it("offers a request if only the second searched location accepts requests", async () => {
  const { run, takeNextRequest, getState } = openSlotList({ areaid: ["3", "4"], activityTitle: "Home visit" });
  run(store.fetchAvailabilities);
  await takeNextRequest().respond(createErrorResponse("VELQUIN_CHECK_NO_AVAILABILITIES"));
  await takeNextRequest().respond(createSlotResponse([], { additional_data: { kivBookability: "2" } }));
  expect(getState().deferredBanner).toBe(true);
});

// An empty `insuranceid` is not the same as a missing one, so it has to survive in the route. The
// criteria are compared without regard to their order.
it("keeps criteria that the patient has left empty when returning to the search", () => {
  const { run, openedPages } = openSlotList({ insuranceid: "", areaid: "3" });
  run(store.handleBackButton);
  const [page, route] = openedPages[0] as [string, string];
  expect(page).toBe("search");
  expect(decodeQuery(route.slice("query/".length)).split("&")).toEqual(
    expect.arrayContaining(["activityid=12", "areaid=3", "insuranceid="]),
  );
});

describe("paging", () => {
  // Loads the first week, so that tests start on page 1 with slots. `respondWithSlots` answers the
  // next request and returns the start date it asked for, which lets one line check the requested
  // date and supply the result.
  async function openWithSlots(...times: string[]) {
    const page = openSlotList();
    const respondWithSlots = async (...slotTimes: string[]) => {
      const request = page.takeNextRequest();
      await request.respond(createWeekResponse(...slotTimes));
      return request.query.start_date;
    };
    page.run(store.fetchAvailabilities);
    await respondWithSlots(...times);
    return { ...page, respondWithSlots, getPage: () => store.getShownPageNumber(page.getState()) };
  }

  // Page 1 begins on 27 March, so page 2 is requested from 3 April. Its first slot is on 5 April,
  // and page 3 is therefore requested from 12 April. Going back uses the remembered first days:
  // page 1 is requested from 27 March, whereas seven days before 5 April would be 29 March.
  it("continues on the day after the shown week, and returns to the same page", async () => {
    // The clocks change on 29 March.
    const { run, respondWithSlots, getPage, getShownTimes, takeNextRequest } = await openWithSlots("2026-03-27 09:00");
    run(store.nextWeek);
    expect(await respondWithSlots("2026-04-05 09:00")).toBe("03/04/2026");
    expect([getPage(), getShownTimes()]).toEqual([2, ["05/04 09:00"]]);
    run(store.nextWeek);
    expect(await respondWithSlots("2026-04-12 09:00")).toBe("12/04/2026");
    run(store.prevWeek);
    expect(await respondWithSlots("2026-04-05 09:00")).toBe("05/04/2026");
    run(store.prevWeek);
    expect(await respondWithSlots("2026-03-27 09:00")).toBe("27/03/2026");
    run(store.prevWeek);
    expect(getPage()).toBe(1);
    // `takeNextRequest` throws when nothing is waiting. Going back from page 1 therefore has to do
    // nothing at all, not even search again.
    expect(takeNextRequest).toThrow();
  });

  it("continues at all locations on the day after the shown week", async () => {
    const { run, takeNextRequest, getShownTimes } = openSlotList({ areaid: ["3", "4"] });
    const respond = async (areaid: string, ...times: string[]) => {
      const request = takeNextRequest();
      await request.respond(createSlotResponse(times.map((time) => createSlot(time, { areaid }))));
      return request.query.start_date;
    };
    run(store.fetchAvailabilities);
    await respond("3", "2026-03-02 09:00", "2026-03-04 09:00");
    // This location's seven days begin later, so the list does not show all of them.
    await respond("4", "2026-03-06 09:00", "2026-03-09 09:00", "2026-03-12 09:00");
    // The shown week runs from 2 to 8 March for both locations, counted from the earliest slot.
    // The slots of location 4 on 9 and 12 March are cut off, although they have already been
    // received.
    expect(getShownTimes()).toEqual(["02/03 09:00, 04/03 09:00", "06/03 09:00"]);
    run(store.nextWeek);
    // Both locations continue on 9 March, the day after the shown week. If location 4 continued
    // after its own last slot, it would ask from 13 March, and its hidden slots on 9 and 12 March
    // would never be seen.
    expect(await respond("3", "2026-03-11 09:00")).toBe("09/03/2026");
    expect(await respond("4", "2026-03-09 09:00", "2026-03-12 09:00")).toBe("09/03/2026");
    expect(getShownTimes()).toEqual(["11/03 09:00", "09/03 09:00, 12/03 09:00"]);
  });

  // Solutions are not cut to a common week, so all of them are visible, from 2 to 10 March. Each
  // location can therefore continue on the day after its own last one: location 3 after 4 March on
  // the 5th, and location 4 after 10 March on the 11th.
  it("continues at each location after its own last solution if several services are booked together", async () => {
    const { KIV, run, takeNextRequest, getState } = openSlotList({
      all_activityids: ["5", "7"],
      all_typologyids: ["1", "1"],
      areaid: ["3", "4"],
    });
    const respond = async (areaid: string, ...times: string[]) => {
      const request = takeNextRequest();
      const solutions = times.map((time) => ({ solutionid: time, availabilities: [createSlot(time, { areaid })] }));
      await request.respond({ result: "OK", return: { solutions } });
      return request.query.start_date;
    };
    run(store.fetchAvailabilities);
    await respond("3", "2026-03-02 09:00", "2026-03-04 09:00");
    await respond("4", "2026-03-05 09:00", "2026-03-10 09:00");
    expect(store.formatShownDays(KIV, store.getShownSearch(getState()))).toMatch(/^2–10/);
    run(store.nextWeek);
    expect([await respond("3"), await respond("4")]).toEqual(["05/03/2026", "11/03/2026"]);
  });

  // An empty answer must not move the list to an empty page 2. The page number and the slots stay,
  // so the next attempt asks from 9 March again, seven days after 2 March. When that succeeds, the
  // alert of the failed attempt disappears.
  it("keeps the shown week if there is no later one", async () => {
    const { run, respondWithSlots, getPage, getShownTimes, alerts, getState } = await openWithSlots("2026-03-02 09:00");
    run(store.nextWeek);
    await respondWithSlots();
    expect([getPage(), getShownTimes(), getState().isSearching]).toEqual([1, ["02/03 09:00"], false]);
    expect(alerts).toHaveLength(1);
    run(store.nextWeek);
    expect(await respondWithSlots("2026-03-10 09:00")).toBe("09/03/2026");
    expect(alerts).toEqual([]);
  });

  it("keeps the shown week if there are no slots from a chosen day on", async () => {
    const { run, respondWithSlots, getPage, getShownTimes, alerts } = await openWithSlots("2026-03-02 09:00");
    run(store.goToDateResults, new Date(2026, 2, 10));
    await respondWithSlots("2026-03-10 09:00");
    // 16 March is still inside the shown week of 10 to 16 March, and 30 March is after it. Neither
    // may change the page. It is 3 because the weeks before 10 March begin on 3 March and, as page
    // 1, on 2 March.
    for (const day of [16, 30]) {
      run(store.goToDateResults, new Date(2026, 2, day));
      await respondWithSlots();
      expect([getPage(), getShownTimes()]).toEqual([3, ["10/03 09:00"]]);
      expect(alerts).toEqual([{ type: "warning", msg: "Kiv No Availabilities From" }]);
    }
  });

  it("goes back from a chosen day week by week, and skips weeks without slots", async () => {
    const { run, respondWithSlots, getPage } = await openWithSlots("2026-03-02 09:00");
    run(store.goToDateResults, new Date(2026, 2, 25));
    expect(await respondWithSlots("2026-03-25 09:00")).toBe("25/03/2026");
    // Counting back from 25 March in steps of seven days gives 18, 11 and 4 March, and then the
    // first page on 2 March. The chosen day is therefore page 5, although only two weeks have been
    // loaded.
    expect(getPage()).toBe(5);
    run(store.prevWeek);
    // The search from 18 March finds nothing before 25 March, the week the user came from. Showing
    // it would look as if the button had done nothing, so the week from 11 March is requested at
    // once. Its slot on 12 March is early enough and becomes page 3.
    expect(await respondWithSlots("2026-03-25 09:00")).toBe("18/03/2026");
    expect(await respondWithSlots("2026-03-12 09:00")).toBe("11/03/2026");
    expect(getPage()).toBe(3);
    // 1 March is before the first page, so there are no weeks to count between them, and the
    // numbering begins again with 1.
    run(store.goToDateResults, new Date(2026, 2, 1));
    expect(await respondWithSlots("2026-03-01 09:00")).toBe("01/03/2026");
    expect(getPage()).toBe(1);
  });

  it("starts at the day of the appointment that is being moved", async () => {
    // Today is fixed at 2 March, because it limits how far back the weeks before the appointment
    // can go. Only the date is faked, so timers and promises run normally.
    vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 2, 2, 9) });
    onTestFinished(() => void vi.useRealTimers());
    const { KIV, takeNextRequest } = fakeKivWithSlotList();
    KIV.localStorage.set("rescheduleReservation", { resid: "77", start_date: "18/03/2026" });
    // Starts a new search on the same page and answers its requests in order. Each pair names the
    // expected start date and the time of a slot. A pair without a time gives an empty week.
    const startSearch = async (...requestsAndSlots: [expectedStartDate: string | undefined, time?: string][]) => {
      store.loadAvailabilitiesSearch(KIV, { reservationid: "77" }, false);
      void KIV.AvailabilitiesApp.store?.dispatch(store.fetchAvailabilities(KIV));
      for (const [expectedStartDate, time] of requestsAndSlots) {
        const request = takeNextRequest();
        expect(request.query.start_date).toBe(expectedStartDate);
        await request.respond(time ? createWeekResponse(time) : createWeekResponse());
      }
      return KIV.AvailabilitiesApp.store;
    };
    const pageStore = await startSearch(["18/03/2026", "2026-03-19 09:00"]);
    // The steps go back from the requested day, 18 March, and not from the first slot on the 19th.
    // Seven days before 4 March would be 25 February, which is in the past, so the last step ends
    // at today, 2 March. This makes it page 1.
    for (const expectedStartDate of ["11/03/2026", "04/03/2026", "02/03/2026"]) {
      void pageStore?.dispatch(store.prevWeek(KIV));
      const request = takeNextRequest();
      expect(request.query.start_date).toBe(expectedStartDate);
      await request.respond(createWeekResponse(`${expectedStartDate.split("/").reverse().join("-")} 10:00`));
    }
    expect(pageStore && store.getShownPageNumber(pageStore.getState())).toBe(1);

    // The date of a follow-up appointment can be later than all slots.
    const storeWithEarlySlots = await startSearch(["18/03/2026"], [undefined, "2026-03-03 09:00"]);
    expect(storeWithEarlySlots && store.getShownPageNumber(storeWithEarlySlots.getState())).toBe(1);
  });
});

describe("a chosen slot", () => {
  // The city and the title are only for display. They are there to show that the lock request
  // sends a selection of the slot's fields and not the whole object.
  const slot = createSlot("2026-03-02 09:00", { city: "Padova", activityTitle: "Visit" });

  // Opens a page, loads a week and selects the slot at 09:00. The values have to be saved before
  // the store is created, because a move takes its appointment from them. The second slot at 08:00
  // ensures that the list is not empty without the chosen one. For signed-in patients the lock
  // request is still unanswered on return, and a move waits for confirmation instead.
  async function chooseSlot(
    query: store.SearchCriteria = {},
    members: Setup[1] = {},
    storedValues: Record<string, unknown> = {},
  ) {
    const trigger = vi.fn();
    const page = fakeKivWithSlotList({}, members);
    page.KIV.localStorage.set(storedValues);
    page.KIV.trigger = trigger;
    store.loadAvailabilitiesSearch(page.KIV, { activityid: "12", ...query }, false);
    const { store: pageStore } = page.KIV.AvailabilitiesApp;
    if (!pageStore) throw new Error("The page has no store");
    void pageStore.dispatch(store.fetchAvailabilities(page.KIV));
    await page.takeNextRequest().respond(createSlotResponse([createSlot("2026-03-02 08:00"), slot]));
    void pageStore.dispatch(store.selectAvailability(page.KIV, slot.id));
    return { ...page, trigger, pageStore };
  }

  it("is locked and opens the summary, unless the patient has left", async () => {
    const { takeNextRequest, trigger } = await chooseSlot();
    const lockRequest = takeNextRequest();
    expect(lockRequest).toMatchObject({ path: "availabilities/_lock", data: { resourceid: "7", startTime: "09:00" } });
    expect(lockRequest.data).not.toHaveProperty("city");
    await lockRequest.respond({ result: "OK" });
    expect(trigger).toHaveBeenCalledWith("availabilities:summary", slot.id);

    // Visitors who are not signed in get no lock, so the summary opens without a response to wait
    // for.
    const visitorApp = await chooseSlot({}, { isLoggedIn: () => false });
    expect(visitorApp.trigger, "without a lock").toHaveBeenCalledWith("availabilities:summary", slot.id);

    const leftApp = await chooseSlot();
    // The patient leaves while the lock is on its way. The successful answer must not open the
    // summary over the page that the patient has gone to.
    markPageAsLeft();
    await leftApp.takeNextRequest().respond({ result: "OK" });
    expect(leftApp.trigger).not.toHaveBeenCalled();
  });

  it("is locked once in ten minutes and in each session", async () => {
    const session = { id: "first" };
    const { KIV, pageStore, takeNextRequest, requests } = await chooseSlot({}, { getSessionid: () => session.id });
    await takeNextRequest().respond({ result: "OK" });
    const dateSpy = vi.spyOn(Date, "now");
    const chooseAfter = async (minutes: number) => {
      // `Date.now()` returns the mocked time from the second call on, so the minutes add up. After
      // 9 minutes the lock still holds, after 11 it has expired and is requested again, and 1
      // minute later the new lock holds.
      dateSpy.mockReturnValue(Date.now() + minutes * 60_000);
      void pageStore.dispatch(store.selectAvailability(KIV, slot.id));
      const lockCount = requests.length;
      if (lockCount > 0) await takeNextRequest().respond({ result: "OK" });
      return lockCount;
    };
    expect([await chooseAfter(9), await chooseAfter(2), await chooseAfter(1)]).toEqual([0, 1, 0]);
    // A lock belongs to the session that requested it, so a new session needs its own although no
    // time has passed. The session id itself must not appear in the browser's storage.
    session.id = "second";
    expect([await chooseAfter(0), await chooseAfter(0)]).toEqual([1, 0]);
    expect(JSON.stringify(KIV.localStorage.attributes)).not.toContain("first");
    dateSpy.mockRestore();
  });

  // The same slot under another id. It has to be recognised by its other fields, and the summary
  // has to be opened with the new id.
  const renamedSlot = { ...slot, id: "renamed" };
  const takenSlotList = createWeekResponse("2026-03-02 08:00");
  // When the lock fails, a new search decides what happens. It makes no difference whether the
  // lock was refused or its response was lost: if the slot is still listed, the summary opens. A
  // missing slot counts as taken, but only if the list could really be loaded.
  it.each<[string, { lock: SlotResponse; list: SlotResponse; isTaken?: boolean; isUnreachable?: boolean }]>([
    ["opens the summary with its current id", { lock: createErrorResponse(), list: createSlotResponse([renamedSlot]) }],
    ["opens the summary after a lost response", { lock: noResponse, list: createSlotResponse([renamedSlot]) }],
    ["is taken if the list no longer contains it", { lock: noResponse, list: takenSlotList, isTaken: true }],
    ["stays in the list if the clinic cannot be reached", { lock: noResponse, list: noResponse, isUnreachable: true }],
  ])("without a lock %s", async (_, { lock, list, isTaken = false, isUnreachable = false }) => {
    const { takeNextRequest, requests, trigger, pageStore, alerts } = await chooseSlot();
    await takeNextRequest().respond(lock);
    // The search follows the failed lock after a few asynchronous steps. `takeNextRequest` throws
    // until the request is there, which makes `waitFor` try again.
    await (await vi.waitFor(takeNextRequest)).respond(list);
    expect(requests).toEqual([]);
    expect(trigger.mock.calls).toEqual(isTaken || isUnreachable ? [] : [["availabilities:summary", "renamed"]]);
    expect(pageStore.getState().lockRequestErrorDialog).toBe(isTaken);
    expect(alerts).toHaveLength(isUnreachable ? 1 : 0);
    expect(pageStore.getState().slots.data).toHaveLength(1);
  });

  it("can be chosen without a lock only if its own location can be searched", async () => {
    const { run, requests, takeNextRequest, getState, KIV, alerts } = openSlotList({ areaid: ["3", "4"] });
    run(store.fetchAvailabilities);
    const search = async (...responses: SlotResponse[]) => {
      await vi.waitFor(() => expect(requests).toHaveLength(2));
      for (const response of responses) await takeNextRequest().respond(response);
    };
    const otherSlot = createSlot("2026-03-02 10:00", { areaid: "4" });
    await search(createSlotResponse([slot]), createSlotResponse([otherSlot]));
    const triggerSpy = vi.spyOn(KIV, "trigger").mockReturnValue(KIV);
    // Location 4 does not answer in either round. The slot of location 3 is confirmed by its own
    // location and opens the summary. The slot of location 4 cannot be confirmed, so it causes the
    // alert instead, although the other location answered.
    for (const { id } of [slot, otherSlot]) {
      run(store.selectAvailability, id);
      await takeNextRequest().respond(createErrorResponse());
      await search(createSlotResponse([{ ...slot }]), noResponse);
    }
    expect(triggerSpy.mock.calls).toEqual([["availabilities:summary", slot.id]]);
    expect(alerts).toHaveLength(1);
    // The slot of the unreachable location remains in the list, because no answer does not mean
    // that it was taken.
    expect(getState().availabilities.rawResponse.flatMap(getSlots)).toEqual([slot, otherSlot]);
  });

  it("is available on the summary even if a refresh has removed it from the list", async () => {
    const { KIV, pageStore, takeNextRequest } = await chooseSlot();
    const lockRequest = takeNextRequest();
    const getRowCount = () => store.getWeekRows(pageStore.getState()).length;
    const dateSpy = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 3_600_000);
    const refresh = async (response: SlotResponse) => {
      void pageStore.dispatch(refreshSlots(KIV));
      await takeNextRequest().respond(response);
    };
    await refresh(createErrorResponse("NO_ANSWER"));
    // A failed refresh leaves both the list and the chosen slot as they were.
    expect([getRowCount(), store.findSlotOrSolution(pageStore.getState(), slot.id)]).toEqual([1, slot]);
    await refresh(createWeekResponse("2026-03-02 10:00"));
    // The successful refresh removes the slot while its lock is still pending. The list can no
    // longer supply it, so the summary depends on the copy in the draft, which the lock's success
    // must leave available.
    expect(store.findSlotOrSolution(pageStore.getState(), slot.id)).toBeUndefined();
    await lockRequest.respond({ result: "OK" });
    expect(store.findChosenSlotInDraft(KIV, slot.id)?.entry).toEqual(slot);
    dateSpy.mockRestore();
  });

  it("is saved during the sign-in, without the other slots of the week", async () => {
    const { KIV, pageStore, openedPages } = await chooseSlot();
    pageStore.dispatch(store.handOffToLogin(KIV, slot.id));
    const route = `availabilities/query/activityid=12/summary/${slot.id}`;
    expect(openedPages).toEqual([["login", null, { anchor: { page: "availabilities", route }, replace: false }]]);
    expect(KIV.localStorage.get("last_availability_selected")).toEqual(slot);
    expect(KIV.localStorage.get("last_availability_searchObject")).toMatchObject({ activityid: "12" });
    // `toMatchObject` also compares the length of arrays, so the slot at 08:00 would make this
    // fail. The saved search has to contain the chosen slot alone.
    expect(KIV.localStorage.get("last_availabilities_searched")).toMatchObject([
      { return: { results: { availabilities: [slot] } } },
    ]);
    expect(KIV.localStorage.get("last_availabilities_additional_parameters")).toMatchObject({
      page_route: { page: "availabilities", route },
    });
  });

  it("replaces the appointment's slot after the patient has confirmed", async () => {
    const rescheduleReservation = { resid: "77", start_date: "20/03/2026", startTime: "10:00" };
    const openRescheduling = () => chooseSlot({ reservationid: "77", userid: "6" }, {}, { rescheduleReservation });
    const { KIV, pageStore, takeNextRequest, openedPages } = await openRescheduling();
    // The saved appointment supplies the start date of the search. Selecting a slot opens the
    // confirmation and stores it as `nextReservation`, and no lock is requested.
    expect(pageStore.getState()).toMatchObject({
      querystring: { start_date: "20/03/2026" },
      rescheduling: { confirmDialog: true, nextReservation: { startTime: "09:00" } },
    });
    void pageStore.dispatch(confirmUpdate(KIV));
    // The first call sets `loading` before it waits for anything, so the second one returns at
    // once. Otherwise a double tap would send the move twice.
    void pageStore.dispatch(confirmUpdate(KIV));
    const moveRequest = takeNextRequest();
    expect(takeNextRequest).toThrow();
    expect(moveRequest).toMatchObject({ path: "reservations/77", data: { start_date: "02/03/2026" } });
    await moveRequest.respond({
      result: "OK",
      additional_return: { reservations: { 77: { resid: "77", msg: "Moved" } } },
    });
    expect(openedPages).toEqual([["77", "6", { type: "success", msg: "Moved" }]]);
    // The appointment is taken from `additional_return` under its id. It is saved under two names:
    // one for the page that now opens, and one for this list, so that going forward again in the
    // browser moves the same appointment.
    expect(KIV.localStorage.get("last_reservation_modified")).toMatchObject({ resid: "77" });
    expect(KIV.localStorage.get("rescheduleReservation")).toMatchObject({ msg: "Moved" });

    // The response to the move is lost, so the appointment itself is loaded to find out. It
    // already has the day, time and doctor of the chosen slot, which counts as success. The time
    // comes as "9:00 am" and must equal "09:00", so comparing the texts would not be enough.
    const lostResponseApp = await openRescheduling();
    void lostResponseApp.pageStore.dispatch(confirmUpdate(lostResponseApp.KIV));
    await lostResponseApp.takeNextRequest().respond(noResponse);
    const movedAppointment = {
      resid: "77",
      start_date: slot.start_date,
      startTime: "9:00 am",
      resourceid: slot.resourceid,
    };
    await lostResponseApp.takeNextRequest().respond({ result: "OK", return: [movedAppointment] });
    expect(lostResponseApp.openedPages).toEqual([["77", "6", { type: "success", msg: "Kiv Move Arrived" }]]);

    // The check gets no answer either. The app cannot claim success or failure, so it stays on the
    // page and says that the result is unknown.
    const unknownResultApp = await openRescheduling();
    void unknownResultApp.pageStore.dispatch(confirmUpdate(unknownResultApp.KIV));
    await unknownResultApp.takeNextRequest().respond(noResponse);
    await unknownResultApp.takeNextRequest().respond(noResponse);
    expect(unknownResultApp.openedPages).toEqual([]);
    expect(unknownResultApp.alerts).toMatchObject([{ type: "warning", msg: "Kiv Change Unknown" }]);

    // The unknown result of the step before would make the next move begin with a check, which
    // would take the answer meant for the move.
    pendingChanges.clear();
    const cancelledApp = await openRescheduling();
    void cancelledApp.pageStore.dispatch(confirmUpdate(cancelledApp.KIV));
    await cancelledApp.takeNextRequest().respond(createErrorResponse());
    const cancelledResponse = {
      result: "OK",
      return: [{ ...movedAppointment, startTime: "10:00", is_pending: 3 }],
    } as const;
    await cancelledApp.takeNextRequest().respond(cancelledResponse);
    // Two loads follow the refusal: the first settles whether the move was made, and the second
    // comes from `refreshOrAbortRescheduling`. It returns "ended" and opens the appointment with
    // the reason, so the message of the refusal is not shown as well.
    await cancelledApp.takeNextRequest().respond(cancelledResponse);
    expect(cancelledApp.openedPages).toEqual([["77", "6", { type: "warning", msg: "Kiv Move Cancelled" }]]);
    expect(cancelledApp.alerts).toEqual([]);

    // The slot was taken by someone else, and the appointment still has its old time. The reason
    // is already clear, so the appointment is not loaded a second time. The alert appears and the
    // slots are searched again. The dialog is closed and `loading` is false even before that
    // search is answered.
    const conflictApp = await openRescheduling();
    void conflictApp.pageStore.dispatch(confirmUpdate(conflictApp.KIV));
    await conflictApp.takeNextRequest().respond(createErrorResponse("VELQUIN_RESERVATION_CONFLICT"));
    await conflictApp
      .takeNextRequest()
      .respond({ result: "OK", return: [{ ...movedAppointment, startTime: "10:00" }] });
    expect(conflictApp.alerts).toHaveLength(1);
    expect(conflictApp.pageStore.getState().rescheduling).toMatchObject({ confirmDialog: false, loading: false });
    expect(conflictApp.takeNextRequest().path).toBe("availabilities");
  });

  it("cannot be chosen again while staff are moving the appointment to it", async () => {
    const rescheduleReservation = { resid: "77", start_date: "20/03/2026", startTime: "10:00" };
    const { KIV, pageStore, takeNextRequest } = await chooseSlot(
      { reservationid: "77" },
      { isAdminLoggedIn: () => true },
      { rescheduleReservation },
    );
    const movePromise = pageStore.dispatch(confirmUpdate(KIV));
    void pageStore.dispatch(store.selectAvailability(KIV, slot.id));
    // For staff the dialog closes as soon as the move starts. Selecting a slot normally opens it
    // again, which must not happen while the move is running.
    expect(pageStore.getState().rescheduling.confirmDialog).toBe(false);
    await takeNextRequest().respond(createErrorResponse());
    await takeNextRequest().respond({ result: "OK", return: [rescheduleReservation] });
    // Waits for the end of the move, because only then is the timer for the message about a slow
    // move stopped.
    await movePromise;
  });

  it("is checked after a lost response, and the alert says whether the appointment was moved", async () => {
    const previousAppointment = { resid: "77", start_date: "20/03/2026", startTime: "10:00" };
    const { KIV, pageStore, takeNextRequest, alerts } = await chooseSlot(
      { reservationid: "77" },
      {},
      { rescheduleReservation: previousAppointment },
    );
    // Neither the move nor the check after it is answered, which leaves the change registered with
    // an unknown result.
    const loseResponse = async () => {
      void pageStore.dispatch(confirmUpdate(KIV));
      await takeNextRequest().respond(noResponse);
      await takeNextRequest().respond(noResponse);
    };
    // The chosen slot is at 09:00 and the old one at 10:00. An appointment still at 10:00 was not
    // moved, and one at 11:00 has neither time, so it was moved elsewhere. With `is_pending` 3 it
    // counts as cancelled, although its time is unchanged.
    for (const [currentAppointment, msg] of [
      [previousAppointment, "Kiv Change Not Made"],
      [{ ...previousAppointment, startTime: "11:00" }, "Kiv Move Elsewhere"],
      [{ ...previousAppointment, is_pending: 3 }, "Kiv Move Cancelled"],
    ] as const) {
      await loseResponse();
      // Coming back online triggers the check of the open change. Its request is sent in a later
      // microtask, so the next line gives it a turn before the request is taken.
      window.dispatchEvent(new Event("online"));
      await undefined;
      await takeNextRequest().respond({ result: "OK", return: [currentAppointment] });
      expect(alerts.at(-1)).toMatchObject({ type: "warning", msg: expect.stringContaining(msg) });
    }
    await loseResponse();
    void pageStore.dispatch(confirmUpdate(KIV));
    // Checks the appointment first, before it is moved again.
    const checkRequest = await vi.waitFor(takeNextRequest);
    await checkRequest.respond({ result: "OK", return: [previousAppointment] });
    // The move is sent only after the check has shown the old time. Moving without checking could
    // repeat a change that had already succeeded.
    const moveRequest = takeNextRequest();
    window.dispatchEvent(new Event("online"));
    // The move is running again and no longer an open question, so coming online must not send
    // another check next to it.
    expect(takeNextRequest).toThrow();
    await moveRequest.respond({ result: "OK" });
  });

  it("opens the appointment's page if it was cancelled while the response was lost", async () => {
    const rescheduleReservation = { resid: "77", start_date: "20/03/2026", startTime: "10:00" };
    const { KIV, pageStore, takeNextRequest, openedPages } = await chooseSlot(
      { reservationid: "77" },
      {},
      { rescheduleReservation },
    );
    vi.useFakeTimers();
    onTestFinished(() => void vi.useRealTimers());
    void pageStore.dispatch(confirmUpdate(KIV));
    const cancelledResponse = { result: "OK", return: [{ ...rescheduleReservation, is_pending: 3 }] } as const;
    // The move gets no answer, and each later load shows the cancelled appointment. Five seconds
    // pass after each answer, so that waits between the requests end. The page must still open
    // only once. The search has no `userid`, so none is passed on.
    for (const response of [noResponse, cancelledResponse, cancelledResponse, cancelledResponse]) {
      void takeNextRequest().respond(response);
      await vi.advanceTimersByTimeAsync(5000);
    }
    expect(openedPages).toMatchObject([["77", undefined, { msg: "Kiv Move Cancelled" }]]);
  });

  // An appointment that can be moved and has a later date than the saved one. The rows below
  // change one field each, so the outcome depends on that field alone.
  const currentAppointment = { resid: "77", start_date: "21/03/2026", is_pending: 0, is_reschedulable: 1 };
  // Each row holds the end of the title, the returned status, the message on the opened page and
  // the response. The flag `is_reschedulable` comes as the number 1 or the text "0". The text is
  // truthy in JavaScript, so a plain truth test would allow the move.
  it.each<[string, string, string | undefined, ResponseEnvelope]>([
    [
      "keeps the page open if the clinic's system fails",
      "unknown",
      undefined,
      { result: "EXCEPTION", exception: "PROVIDER_ERROR" },
    ],
    ["keeps the page open if there is no response", "unknown", undefined, { result: "ERROR", exception: "NO_ANSWER" }],
    [
      "opens the appointment if it was cancelled meanwhile",
      "ended",
      "Kiv Move Cancelled",
      { result: "OK", return: [{ ...currentAppointment, is_pending: 3 }] },
    ],
    [
      "opens the appointment if it is too late to move it",
      "ended",
      "Kiv Move Too Late",
      { result: "OK", return: [{ ...currentAppointment, is_reschedulable: "0" }] },
    ],
    [
      "uses the appointment's new time if it was moved meanwhile",
      "movable",
      undefined,
      { result: "OK", return: [currentAppointment] },
    ],
  ])("for a moved appointment %s", async (_, expectedStatus, msg, response) => {
    const rescheduleReservation = { resid: "77", start_date: "20/03/2026" };
    const { KIV, pageStore, takeNextRequest, openedPages } = await chooseSlot(
      { reservationid: "77" },
      {},
      { rescheduleReservation },
    );
    // Calls the check directly, without a move before it, so its request is the only one to
    // answer.
    const statusPromise = refreshOrAbortRescheduling(KIV, "77", "6");
    await takeNextRequest().respond(response);
    expect(await statusPromise).toBe(expectedStatus);
    expect(openedPages).toEqual(msg ? [["77", "6", { type: "warning", msg }]] : []);
    const { start_date } = pageStore.getState().rescheduling.prevReservation;
    // Only a movable appointment takes over the new date of 21 March. In the other cases the state
    // keeps 20 March, because the answer was missing or the move has ended.
    expect(start_date).toBe(expectedStatus === "movable" ? "21/03/2026" : "20/03/2026");
  });

  // The saved appointment is for service 13, but the list was searched for service 12. The
  // comparison comes before `loading` is set and before anything is sent, so the empty request
  // queue shows that the appointment was not touched.
  it("never turns an appointment into one for another service", async () => {
    const rescheduleReservation = { resid: "77", activityid: "13", start_date: "20/03/2026", startTime: "10:00" };
    const { KIV, pageStore, takeNextRequest, alerts } = await chooseSlot(
      { reservationid: "77" },
      {},
      { rescheduleReservation },
    );
    void pageStore.dispatch(confirmUpdate(KIV));
    expect(takeNextRequest).toThrow();
    expect(alerts).toMatchObject([{ msg: "Kiv Move Other Service" }]);
  });
});
