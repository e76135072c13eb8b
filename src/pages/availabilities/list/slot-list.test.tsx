/*
 * Tests the slot list as a user sees it, by rendering the whole page with a real store and a fake
 * `KIV`. `renderSlotList` starts a search, answers its first request with the given slots and
 * returns the store together with the fake's request helpers. Nothing answers later requests by
 * itself: a test takes them from the queue, checks their path or data, and responds where the page
 * needs it. An empty `requests` array therefore proves that a click has sent nothing.
 */
import "../../../kit/test-setup.ts";
import { act, cleanup, fireEvent, render, screen, within } from "@testing-library/react";
import { Provider } from "react-redux";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { KivProvider } from "../../../kit/index.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import {
  fetchAvailabilities,
  goToDateResults,
  loadAvailabilitiesSearch,
  type SearchCriteria,
  setCalendarConflictSlots,
} from "../../../scheduling/store/index.ts";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "../../../scheduling/testing.ts";
import pagePhrases from "../../../translations/availabilities/en.json";
import phrases from "../../../translations/en.json";
import { extendPhrases } from "../../../translations/translator.ts";
import { AvailabilitiesPage } from "./availabilities-page.tsx";

// Gives each test the wide layout on 1 March 2026, a day before the first slots. The month in `new
// Date(2026, 2, 1)` counts from zero.
beforeEach(() => {
  extendPhrases({ ...phrases, ...pagePhrases });
  window.innerWidth = 1280;
  // Only `Date` is faked. Real timers must keep running, because `renderSlotList` waits for a
  // `setTimeout` of 50 ms and would otherwise never finish.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 2, 1) });
});
afterEach(() => {
  vi.useRealTimers();
  cleanup();
});

type Page = ReturnType<typeof fakeKivWithSlotList>;

/**
 * Only the slots are required. `responseFields` goes to `createSlotResponse`, so that a test can
 * give a response an error or additional data. `page` lets a test prepare settings, members or
 * local storage before the search starts.
 */
interface SlotListOptions {
  slots: Availability[];
  query?: SearchCriteria;
  isMultiple?: boolean;
  page?: Page;
  responseFields?: object;
}

/**
 * The order matters: loading the search comes before the store is read, and the request must have
 * been sent before `takeNextRequest` can take it. The first response is used up here, so the next
 * request that a test takes is one caused by its own actions.
 */
async function renderSlotList({
  slots,
  query = { activityid: "12" },
  isMultiple = false,
  page = fakeKivWithSlotList(),
  responseFields,
}: SlotListOptions) {
  const { KIV, takeNextRequest } = page;
  loadAvailabilitiesSearch(KIV, query, isMultiple);
  const { store } = KIV.AvailabilitiesApp;
  if (!store) throw new Error("There is no store");
  // The promise is not awaited, because the request behind it is answered only after the page has
  // been rendered.
  void store.dispatch(fetchAvailabilities(KIV));
  render(
    <Provider store={store}>
      <KivProvider value={KIV}>
        <AvailabilitiesPage />
      </KivProvider>
    </Provider>,
  );
  await act(() => takeNextRequest().respond(createSlotResponse(slots, responseFields)));
  // Rows outside the visible area are rendered a moment later.
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)));
  return { ...page, store };
}

/**
 * Creates hourly slots from 08:00 on, so the position gives the time: the fourth slot is at 11:00
 * and the sixth at 13:00. Several expectations below rely on this. More than 16 slots would pass
 * 23:00 and give invalid times.
 */
const createSlotsOfDay = (count: number, date = "2026-03-02", fields: Partial<Availability> = {}) =>
  Array.from({ length: count }, (_, index) => createSlot(`${date} ${String(8 + index).padStart(2, "0")}:00`, fields));
/**
 * Finds slots by a button name that begins with a time, which leaves out buttons such as "More
 * times". The texts come in document order across all rows, and the result is an empty array if
 * there are none.
 */
const getShownTimes = () =>
  screen.queryAllByRole("button", { name: /^\d\d?:\d\d/ }).map((button) => button.textContent);
/**
 * Clicks without focusing the button, like a finger or mouse. Such a click on a slot that is only half visible expands
 * the row instead of selecting the slot.
 */
const clickButton = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }), { detail: 1 });

// In the first case, 540 minutes are 09:00, and the missing `maxTime` counts as 1440, shown as
// 24:00. In the last case, "9:00" is not a number of minutes. It becomes `NaN`, for which each
// comparison is false, so no hours are shown.
test.each<[string, object, string[]]>([
  ["the hours to which the search is limited", { minTime: "540" }, ["Only times between 09:00 and 24:00."]],
  ["no limit if the hours cover the whole day", { minTime: "0", maxTime: "1440" }, []],
  ["all slots and no limit if the link contains an invalid hour and day", { minTime: "9:00", start_date: "soon" }, []],
])("shows %s", async (_, limits, expectedTexts) => {
  await renderSlotList({ slots: createSlotsOfDay(2), query: { activityid: "12", ...limits } });
  // Compares the number of slots as well, because a list that failed to load would also show no
  // limit.
  expect([getShownTimes().length, screen.queryAllByText(/^Only/).map(({ textContent }) => textContent)]).toEqual([
    2,
    expectedTexts,
  ]);
});

test("shows the first day of the search until the user goes to an earlier one", async () => {
  const query = { activityid: "12", start_date: "20/03/2026" };
  const { KIV, store, takeNextRequest } = await renderSlotList({ slots: createSlotsOfDay(1, "2026-03-20"), query });
  screen.getByText(/^Only times from/);
  // `void` keeps the promise from `act`, which would otherwise wait for a response that is only
  // given in the next step.
  act(() => void store.dispatch(goToDateResults(KIV, new Date(2026, 2, 9))));
  await act(() => takeNextRequest().respond(createSlotResponse(createSlotsOfDay(1, "2026-03-09"))));
  expect(screen.queryByText(/^Only times from/)).toBeNull();
});

// The sixth slot is at 13:00. The second day only shows that the slots are spread over the right
// columns.
test("on a wide screen, the sixth slot of a day first expands the row, and can be selected afterwards", async () => {
  const { takeNextRequest, requests } = await renderSlotList({
    slots: [...createSlotsOfDay(7), ...createSlotsOfDay(2, "2026-03-03")],
  });
  // There is one group for each of the seven days. All seven slots of the first day are already in
  // the document before the row is expanded.
  expect(screen.getAllByRole("group").map((column) => within(column).queryAllByRole("button").length)).toEqual([
    7, 2, 0, 0, 0, 0, 0,
  ]);
  // This click must only expand the row. The next step proves that it did, because `getByRole`
  // throws if there is no button "Fewer times".
  clickButton("13:00");
  expect(requests).toHaveLength(0);
  clickButton("Fewer times");
  // Expands the row again with its own button, so that the same click on 13:00 now selects the
  // slot and sends the lock request.
  clickButton("More times");
  clickButton("13:00");
  expect(takeNextRequest()).toMatchObject({ path: "availabilities/_lock", data: { startTime: "13:00" } });
});

// The cases vary the search and the clinic's settings while the slot's insurance stays the same. A
// selected insurance is shown by its bare name, and an assumed one gets an introduction that
// mentions prices only if the list can show them.
test.each([
  [
    'is introduced with "Times and prices for" if the user has not selected it',
    {},
    { insurances: { visibility: 1 }, price: 1 },
    "Times and prices for “Private”",
  ],
  [
    'is introduced with "Times for" if the clinic shows no prices',
    {},
    { insurances: { visibility: 1 }, price: 0 },
    "Times for “Private”",
  ],
  [
    'is introduced with "Times for" if the clinic hides prices in the list',
    {},
    { insurances: { visibility: 1 }, price: 1, hideAvailabilitesPrice: 1 },
    "Times for “Private”",
  ],
  ["is hidden if the search has no insurances", {}, { price: 1 }, undefined],
  ["is shown without an introduction if the user has selected it", { insuranceid: "1" }, {}, "Private"],
])("the insurance of the slots %s", async (_, criteria, settings, expectedText) => {
  const slots = createSlotsOfDay(1, "2026-03-02", { insurance_title: "Private" });
  await renderSlotList({ slots, query: { activityid: "12", ...criteria }, page: fakeKivWithSlotList(settings) });
  // An `undefined` expectation means that no element contains the name. `queryByText` throws if
  // several do, so the insurance must not appear twice.
  expect(screen.queryByText(/Private/)?.textContent).toBe(expectedText);
});

// The advice depends on which criteria the patient could still loosen. Each pattern is anchored at
// the start, so an additional suggestion in front would fail the test.
test.each([
  [
    "another location or doctor if the patient has selected both",
    { areaid: "3", resourceid: "7" },
    /^Try another place or doctor, or call/,
  ],
  ["another doctor if the patient has selected only a doctor", { resourceid: "7" }, /^Try another doctor, or call/],
  ["only a phone call if the patient has selected neither", {}, /^Please call/],
  ["an earlier day if the search starts later", { start_date: "20/03/2026" }, /^Try an earlier day/],
])("without free slots, suggests %s", async (_, criteria, expectedAdvice) => {
  await renderSlotList({ slots: [], query: { activityid: "12", ...criteria } });
  screen.getByText(expectedAdvice);
});

// Five is the limit on a wide screen. The test with seven slots above covers the other side of it.
test("a row with at most five slots a day cannot be expanded", async () => {
  await renderSlotList({ slots: createSlotsOfDay(5) });
  expect(screen.queryByRole("button", { name: "More times" })).toBeNull();
});

describe("on a phone", () => {
  // Runs after the outer `beforeEach`, so this width replaces the 1280 set there.
  beforeEach(() => {
    window.innerWidth = 360;
  });

  // Three slots are the limit on a phone: 3 slots fit without a button, while 4 and 7 are cut to 3
  // until the row is expanded.
  test.each([
    [3, 3],
    [4, 3],
    [7, 3],
  ])("of %i slots a day, %i are shown first", async (count, collapsedCount) => {
    await renderSlotList({ slots: createSlotsOfDay(count) });
    expect(getShownTimes()).toHaveLength(collapsedCount);
    if (count === collapsedCount) {
      expect(screen.queryByRole("button", { name: "More times" })).toBeNull();
      return;
    }
    clickButton("More times");
    expect(getShownTimes()).toHaveLength(count);
    // The focus must move to the first slot that was hidden, the fourth one at 11:00.
    // `fireEvent.click` does not move the focus itself, so the page must have done it.
    expect(document.activeElement?.textContent).toBe("11:00");
  });

  test("with several doctors, each row shows one day at a time and continues in the next week", async () => {
    const { takeNextRequest, requests } = await renderSlotList({
      slots: [
        ...createSlotsOfDay(1),
        ...createSlotsOfDay(2, "2026-03-04"),
        ...createSlotsOfDay(1, "2026-03-02", { resourceid: "8" }),
      ],
    });
    const [first] = screen.getAllByRole("article");
    const row = within(first as HTMLElement);
    // The row already shows its first day, so this click must neither change the day nor send a
    // request.
    fireEvent.click(row.getByRole("button", { name: "Previous day" }));
    expect(requests).toHaveLength(0);
    // Goes from 2 March straight to 4 March, because this doctor has no slots on the day between.
    fireEvent.click(row.getByRole("button", { name: "Next day" }));
    row.getByText("Wednesday 4 March");
    // The first two times belong to 4 March in the first row. The last one is the other doctor's
    // slot on 2 March, whose row must not have moved.
    expect(getShownTimes()).toEqual(["08:00", "09:00", "08:00"]);
    // No later day with slots is loaded for this row, so the click has to request the week from 9
    // March.
    fireEvent.click(row.getByRole("button", { name: "Next day" }));
    expect(takeNextRequest().query).toMatchObject({ start_date: "09/03/2026" });
  });

  test("a refreshed list still shows the same day with all its slots", async () => {
    // Creates new slots on each call: one on 2 March, seven on 4 March and one of another doctor,
    // nine in all. The last two places matter for the response further down.
    const createFreeSlots = () => [
      ...createSlotsOfDay(1),
      ...createSlotsOfDay(7, "2026-03-04"),
      ...createSlotsOfDay(1, "2026-03-02", { resourceid: "8" }),
    ];
    const { KIV, takeNextRequest } = await renderSlotList({ slots: createFreeSlots() });
    const row = within(screen.getAllByRole("article")[0] as HTMLElement);
    fireEvent.click(row.getByRole("button", { name: "Next day" }));
    fireEvent.click(row.getByRole("button", { name: "More times" }));
    // Moves the clock ahead by ten minutes. Timers are not faked, so none of them fires because of
    // this.
    vi.setSystemTime(Date.now() + 600_000);
    act(() => void Promise.all([...KIV.partRefreshes].map((refresh) => refresh(() => true))));
    // The request may be sent a little later than the refresh is started. `vi.waitFor` calls
    // `takeNextRequest` again as long as it throws, for at most five seconds.
    const refreshRequest = await vi.waitFor(takeNextRequest, { timeout: 5000 });
    // The response leaves out one slot: `slice(0, -2)` drops the 14:00 slot of 4 March and the
    // other doctor's slot, and `concat` adds the latter again. The changed number proves that the
    // new response is on the screen.
    await act(() =>
      refreshRequest.respond(createSlotResponse(createFreeSlots().slice(0, -2).concat(createFreeSlots().slice(-1)))),
    );
    row.getByText("Wednesday 4 March");
    // Six slots are left on 4 March, all visible because the row stays expanded, and one belongs
    // to the other doctor.
    expect(getShownTimes()).toHaveLength(6 + 1);
  });
});

test("shows slots in the clinic's time format, marks reserved and conflicting ones, and escapes HTML", async () => {
  // `reserved` is given once as a number and once as a text, and both must count. The start time
  // of the third slot is markup that has to appear literally. If it were parsed as HTML, the
  // button's text would be empty.
  const [first, second, third] = [
    createSlot("2026-03-02 09:30", { startTime: "09:30am", reserved: 1 }),
    createSlot("2026-03-02 13:00", { startTime: "01:00pm", reserved: "1" }),
    createSlot("2026-03-02 14:00", { startTime: "<img src=x>" }),
  ];
  const operatorPage = fakeKivWithSlotList({ timeFormat: 12 }, { isAdminLoggedIn: () => true });
  const { store } = await renderSlotList({ slots: [first, second, third], page: operatorPage });
  // Only the second slot is marked, so it has to show both notes, while the first keeps only the
  // one about the reservation.
  act(() => void store.dispatch(setCalendarConflictSlots([second.id])));
  const slotButtons = [...document.querySelectorAll(".qv-slot")];
  expect(slotButtons.map(({ className, textContent }) => [className, textContent])).toEqual([
    ["qv-slot qv-slot--reserved", "9:30 am Reserved by the clinic"],
    [
      "qv-slot qv-slot--conflict qv-slot--reserved",
      "1:00 pm Reserved by the clinic You have something else at this time",
    ],
    ["qv-slot", "<img src=x>"],
  ]);
});

describe("rescheduling an appointment", () => {
  const rescheduledAppointment = {
    resid: "77",
    fname: "Anna",
    lname: "Rinaldi",
    start_date: "02/03/2026",
    startTime: "08:00",
    resourceid: "7",
    areaid: "4",
  };
  // Stores the appointment before the search is loaded. `members` replaces parts of the fake
  // `KIV`, for example to sign in as staff.
  const createReschedulePage = (members = {}) => {
    const page = fakeKivWithSlotList({}, members);
    page.KIV.localStorage.set("rescheduleReservation", rescheduledAppointment);
    return page;
  };

  // The stored appointment has the id 77. With 78 in the search, it must not be used, so the click
  // locks the slot as for a new booking.
  test.each([
    ["asks the patient for confirmation", "77", {}, true],
    ["asks for no confirmation if the search is for another appointment", "78", {}, false],
    ["asks staff for confirmation", "77", { isAdminLoggedIn: () => true }, true],
  ])("%s", async (_, reservationid, members, needsConfirmation) => {
    const { takeNextRequest, requests } = await renderSlotList({
      slots: createSlotsOfDay(2, "2026-03-05", {
        resourceName: "Dr. Elena Marchetti",
        areaTitle: "Porta Nuova",
        city: "Verona",
      }),
      query: { activityid: "12", reservationid },
      page: createReschedulePage(members),
    });
    await act(async () => clickButton("09:00"));
    if (!needsConfirmation) {
      expect(takeNextRequest().path).toBe("availabilities/_lock");
      return;
    }
    // Until the user confirms, nothing may be sent, not even a lock of the new slot.
    expect(requests).toHaveLength(0);
    screen.getByText("Move the appointment from Monday 2 March at 08:00 to Thursday 5 March at 09:00?");
    expect(screen.getAllByRole("listitem").map(({ textContent }) => textContent?.trim())).toEqual([
      // Names the patient, because staff and users with a family also reschedule other people's appointments.
      "Anna Rinaldi",
      "Dr. Elena Marchetti",
      "Porta Nuova, Verona Other place",
    ]);
    clickButton("Move to Thu 5 March");
    // Clicks the buttons again, which must not send a second change. They are disabled for patients while the change is
    // being sent. For staff, the dialog has already closed.
    for (const button of screen.queryAllByRole("button", { name: /^(Keep|Move)/ })) fireEvent.click(button);
    // Taking the request removes it from the queue. The empty queue afterwards proves that the
    // repeated clicks have sent no second change.
    expect(takeNextRequest()).toMatchObject({ path: "reservations/77" });
    expect(requests).toHaveLength(0);
  });

  test("a page that was opened by a clinic's link has a back button, with and without free slots", async () => {
    const query = { reservationid: "77" };
    const linkMembers = { isFromKEZ111: () => true };
    await renderSlotList({ slots: createSlotsOfDay(2, "2026-03-05"), query, page: createReschedulePage(linkMembers) });
    screen.getByRole("button", { name: "Change search" });
    // Removes the first page by hand, because both are rendered within one test and the queries
    // search the whole document.
    cleanup();
    const { takeNextRequest } = await renderSlotList({ slots: [], query, page: createReschedulePage(linkMembers) });
    // The first search starts on the appointment's own day. It finds nothing, so the list searches from today on, where
    // there are no slots, either.
    await act(() => takeNextRequest().respond(createSlotResponse([])));
    // With an empty list, the button names the time that the patient keeps, taken from the stored
    // appointment.
    screen.getByRole("button", { name: "Keep 08:00" });
  });

  // The slot requires a payment method in both cases, and the user and the page are the same. Only
  // the `reservationid` in the search makes the difference.
  test.each([
    ["is warned that a new booking requires a saved payment card", {}, true],
    ["gets no warning about payment cards when rescheduling", { reservationid: "77" }, false],
  ])("a one-time user %s", async (_, query, isWarned) => {
    const page = createReschedulePage({ isOneTimeUser: () => true, isFromKEZ111: () => true });
    const { requests } = await renderSlotList({
      slots: createSlotsOfDay(1, "2026-03-05", { payment_method_required: 1 }),
      query,
      page,
    });
    await act(async () => {
      // `splice(0)` empties the queue and returns what was in it, so each waiting request is
      // answered once. It also works if there are none.
      for (const request of requests.splice(0)) request.respond({ result: "OK", return: { user_payment: 0 } });
    });
    expect(screen.queryAllByText(/you need a saved payment card/)).toHaveLength(isWarned ? 1 : 0);
  });
});

test("lists the doctor of a rescheduled appointment first", async () => {
  const page = fakeKivWithSlotList();
  page.KIV.localStorage.set("rescheduleReservation", { resid: "77", start_date: "02/03/2026", resourceid: "8" });
  // The response lists the doctors as 7, 8, 9. Doctor 8 has the appointment and must move to the
  // top, while the other two keep their order.
  const slots = ["7", "8", "9"].flatMap((id) =>
    createSlotsOfDay(1, "2026-03-05", { resourceid: id, resourceName: `Doctor ${id}` }),
  );
  await renderSlotList({ slots, query: { activityid: "12", reservationid: "77" }, page });
  const doctorNames = screen.getAllByText(/^Doctor \d$/).map(({ textContent }) => textContent);
  expect(doctorNames).toEqual(["Doctor 8", "Doctor 7", "Doctor 9"]);
});

describe("without free slots", () => {
  const severalServicesWithHours = { all_activityids: ["1", "2"], minTime: "12:00" };

  // A text as expectation has to occur somewhere in the message. The pattern `/one by one\.$/` is
  // stricter: the message must end there, which rules out a further suggestion after it. The last
  // two cases use the same search and differ only in the clinic's settings.
  test.each<[string, SlotListOptions["query"], boolean, string | RegExp, Record<string, unknown>?]>([
    [
      "another way of paying for a service with an insurance",
      { activityid: "12", insuranceid: "1" },
      false,
      "another way of paying",
    ],
    [
      "another doctor if the patient has also selected a doctor",
      { activityid: "12", insuranceid: "1", resourceid: "7" },
      false,
      "Try another doctor",
    ],
    [
      "booking several services one by one",
      { all_activityids: ["1", "2"], all_typologyids: ["1", "2"] },
      true,
      "one by one",
    ],
    // The older search cannot change the hours of several appointments, so the card does not suggest other hours.
    ["no other time of day for several services in the older search", severalServicesWithHours, true, /one by one\.$/],
    [
      "also another time of day for several services in the newer search",
      severalServicesWithHours,
      true,
      "another time of day",
      { enableBetaKivPage: { search: 1 } },
    ],
  ])("suggests %s", async (_, query, isMultiple, expectedText, settings) => {
    await renderSlotList({ slots: [], query, isMultiple, page: fakeKivWithSlotList(settings) });
    expect(screen.getByRole("status").textContent).toMatch(expectedText);
    expect(screen.getByRole("button", { name: "Search again" })).not.toBeNull();
  });
});

// Each case pairs an exception with its message. The platform's own message is passed on in the
// first case, whereas "E42" and "Busy" must be replaced by a text of the app.
test.each([
  [
    "the platform's message about when it is available again",
    "VELQUIN_SERVICE_UNAVAILABLE",
    "Free times are back at 10:00.",
    "back at 10:00",
  ],
  ["a text of the app if the clinic's own system fails", "PROVIDER_ERROR", "E42", "not possible right now"],
  ["that the user can try again if the platform is busy", "VELQUIN_MAX_API_THROUGHPUT_REACHED", "Busy", "try again"],
])("a list that cannot be loaded shows %s", async (_, exception, msg, expectedText) => {
  await renderSlotList({ slots: [], responseFields: { result: "EXCEPTION", exception, msg } });
  expect(screen.getByRole("status").textContent).toContain(expectedText);
  screen.getByRole("button", { name: "Try again" });
});

test("offers no deferred request for several services or for rescheduling, and explains why there are no slots", async () => {
  // Both searches below get the same additional data, so what they have in common is that neither
  // may offer a deferred request.
  const deferredRequestFields = { additional_data: { kivBookability: 2 } };
  const severalServices = { all_activityids: ["1", "2"], all_typologyids: ["1", "2"] };
  // Collects all buttons on the page, so an unexpected additional one fails the comparison, too.
  const getButtonTexts = () => screen.getAllByRole("button").map(({ textContent }) => textContent);
  await renderSlotList({ slots: [], query: severalServices, isMultiple: true, responseFields: deferredRequestFields });
  expect(screen.getByRole("status").textContent).toMatch("one by one");
  expect(getButtonTexts()).toEqual(["Search again"]);
  cleanup();

  // A new fake page keeps the store of the first search out of the second. The stored appointment
  // has no `start_date` here, and a single empty response is enough to reach the final message.
  const page = fakeKivWithSlotList();
  page.KIV.localStorage.set("rescheduleReservation", { resid: "77", startTime: "08:00" });
  await renderSlotList({ slots: [], query: { reservationid: "77" }, page, responseFields: deferredRequestFields });
  // Compares only the first 20 characters of the phrase, so a change further on in its wording
  // does not break the test.
  expect(screen.getByRole("status").textContent).toMatch(phrases["Kiv Move None"].slice(0, 20));
  expect(getButtonTexts()).toEqual(["Keep 08:00"]);
});

test("shows the price of a slot, unless it is free of charge", async () => {
  const prices = [];
  for (const activityPrice of ["45.00", "0.00"]) {
    // `undefined` as the date selects the default day of `createSlotsOfDay`.
    await renderSlotList({
      slots: createSlotsOfDay(1, undefined, { activityPrice }),
      page: fakeKivWithSlotList({ price: 1 }),
    });
    // A slot that is free of charge has no price element at all, so the optional chaining yields
    // `undefined` instead of a text such as "0.00".
    prices.push(document.querySelector('[data-e2eid="availability-price-amount"]')?.textContent);
    // The query above searches the whole document, so the first page must be gone before the
    // second price is read.
    cleanup();
  }
  expect(prices).toEqual(["45.00", undefined]);
});
