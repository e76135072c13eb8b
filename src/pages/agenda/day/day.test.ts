/*
 * Checks the agenda's requests, sorting, grouping, refresh and access without a server.
 * `createClinicKiv` supplies a signed-in doctor with the id 301, and `createAppointment` supplies
 * appointments on 15/06/2026 in that doctor's calendar, so each test states only what differs. The
 * tests of fetching use the real store with a fake `request`, which lets them decide when a
 * response arrives and what it contains.
 */
import { afterEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { agendaGuard } from "../agenda-guard.ts";
import {
  fetchReservationsIfNeeded,
  getAgendaRequestParams,
  refreshAgendaReservations,
  sortByStart,
  updateQueryStringWithParam,
} from "./agenda-thunks.ts";
import { countHiddenAppointments, findNextAppointment, groupByDay } from "./day-groups.ts";
import { getEmptyListText } from "./day-list.tsx";
import { createAgendaStore } from "./store.ts";

const yes = () => true;
const no = () => false;
// Without this, the fixed clock of the midnight tests would stay in place for the tests after
// them.
afterEach(() => void vi.useRealTimers());

/**
 * The default doctor cannot see colleagues, because `isAdvancedResourceLoggedIn` is false.
 * `members` is spread last and replaces whole entries, so a test that passes its own `config` must
 * supply all of it.
 */
const createClinicKiv = (members: object = {}) =>
  fakeKiv({
    querystring: {},
    localStorage: { get: () => undefined, set: vi.fn() },
    navigate: vi.fn(),
    isLoggedIn: yes,
    isAdminLoggedIn: yes,
    isResourceLoggedIn: yes,
    isAdvancedResourceLoggedIn: no,
    getLoggedUserId: () => "301",
    getLoggedUserDataField: () => 1,
    config: {
      isPortalInstance: no,
      // Settings other than these three are `undefined`. Rome is two hours ahead of UTC in June,
      // hence the "+02:00" in the times below.
      getInstanceConfig: (name: string) => ({ dateFormat: "eu", timeFormat: 12, timeZone: "Europe/Rome" })[name],
    },
    ...members,
  });

/**
 * The timestamp is midnight UTC in seconds and is the same for all appointments of the day, so
 * only `startTime` can order them.
 */
const createAppointment = (resid: string, startTime: string, fields: ReservationFields = {}): ReservationFields => ({
  resid,
  start_date: "15/06/2026",
  start_date_timestamp: 1_781_481_600,
  startTime,
  is_pending: 0,
  resourceid: "301",
  ...fields,
});
const joinIds = (list: readonly ReservationFields[]) => list.map(({ resid }) => resid).join(" ");

test("requests all appointments of a day for a doctor, but only their own bookings for an operator", () => {
  const doctor = getAgendaRequestParams(createClinicKiv(), { start_date: "15/06/2026" });
  expect(doctor).toMatchObject({ start_date: "15/06/2026", userid: "", orderWay: "ASC", is_pending: [0, 1, 2, 5, 6] });
  // `toMatchObject` ignores additional properties, so their absence needs a check of its own.
  for (const name of ["futureRes", "pager_limit", "creatorid"]) expect(doctor).not.toHaveProperty(name);
  expect(getAgendaRequestParams(createClinicKiv({ isResourceLoggedIn: no }), { userid: "42" })).toMatchObject({
    userid: "42",
    start_date: "",
    creatorid: "301",
  });
});

test.each([
  ["on this day", {}, undefined, "Kiv Resource Agenda No Appointments"],
  ["of the patient with this doctor", {}, "1001", "Kiv Resource Agenda No Appointments: with you"],
  [
    "of the patient with any doctor, if the doctor sees all appointments",
    { isAdvancedResourceLoggedIn: yes },
    "1001",
    "Kiv Resource Agenda No Appointments",
  ],
  [
    "of the patient that were booked by the front desk",
    { isResourceLoggedIn: no },
    "1001",
    "Kiv Resource Agenda No Appointments: booked",
  ],
])("an empty list says that there are no appointments %s", (_, members, userid, text) => {
  // Passes 0 hidden appointments, because any other number would select the "own" text before the
  // user's role matters.
  expect(getEmptyListText(createClinicKiv(members), 0, userid)).toBe(text);
});

test("sorts appointments by time, finds the next one, and can hide those of colleagues", () => {
  const list = sortByStart([
    createAppointment("tomorrow", "8:00 am", { start_date: "16/06/2026", start_date_timestamp: 1_781_568_000 }),
    createAppointment("afternoon", "1:00 pm"),
    createAppointment("noon", "12:00 pm"),
    createAppointment("morning", "9:30 am"),
    createAppointment("colleague", "9:00 am", { resourceid: "302" }),
  ]);
  // In minutes, the starts are 540, 570, 720 and 780, followed by the next day. Noon would come
  // out wrong if "12:00 pm" were sorted as text or read as midnight.
  expect(joinIds(list)).toBe("colleague morning noon afternoon tomorrow");
  const findNextId = (time: string) =>
    findNextAppointment(createClinicKiv(), list, Date.parse(`2026-06-15T${time}+02:00`))?.resid;
  // An appointment counts until 15 minutes after its start. At 09:20 (560) the limit is 545, so
  // 9:00 (540) is over and 9:30 (570) is next. At 13:20 the limit is 785 and 1:00 pm (780) is over
  // too. Tomorrow's appointment is never a candidate.
  expect(["08:00", "09:20", "12:10", "13:20"].map(findNextId)).toEqual(["colleague", "morning", "noon", undefined]);
  // Skips the offered slot, because no patient has accepted it yet.
  const listWithOffer = [createAppointment("offered", "9:20 am", { replaceable_resid: "noon" }), ...list.slice(1)];
  expect(findNextAppointment(createClinicKiv(), listWithOffer, Date.parse("2026-06-15T09:20+02:00"))?.resid).toBe(
    "morning",
  );
  const headDoctor = createClinicKiv({ isAdvancedResourceLoggedIn: yes });
  // This doctor sees colleagues, so the 9:00 appointment of doctor 302 is skipped, although the
  // default doctor got it at the same time.
  expect(findNextAppointment(headDoctor, list, Date.parse("2026-06-15T08:00+02:00"))?.resid).toBe("morning");

  const getShownIds = (KIV: ReturnType<typeof createClinicKiv>, onlyOwn: boolean) =>
    groupByDay(KIV, list, onlyOwn).map(({ reservations }) => joinIds(reservations));
  expect(getShownIds(createClinicKiv({ isAdvancedResourceLoggedIn: yes }), true)).toEqual([
    "morning noon afternoon",
    "tomorrow",
  ]);
  // For a doctor who cannot see colleagues, `onlyOwn` has no effect, even if an appointment has
  // another `resourceid`.
  expect(getShownIds(createClinicKiv(), true)[0]).toBe("colleague morning noon afternoon");
  expect([true, false].map((onlyOwn) => countHiddenAppointments(headDoctor, list, onlyOwn))).toEqual([1, 0]);
});

const ARRIVED = { checked_in: "1" };
const FINISHED = { checked_in: "1", checked_out: "1", is_pending: 5 };
// Each row lists the fields by position: the first entry starts at 9:00 and each further one 20
// minutes later. In the case at 10:30, the latest finished start is 10:00 (600), so a patient who
// has arrived must have a start after 540. The one at 9:00 is exactly 540 and drops out, which
// leaves 10:20.
test.each<[string, ReservationFields[], string, string | undefined]>([
  ["the first patient, if the doctor is late", [ARRIVED, ARRIVED], "09:40", "9:00"],
  ["a patient who has arrived, even hours after the booked time", [FINISHED, ARRIVED, ARRIVED], "13:00", "9:20"],
  ["a patient who arrived late, before the patients booked after them", [ARRIVED, FINISHED, ARRIVED], "09:45", "9:00"],
  ["no patient who is finished or has not arrived", [FINISHED, {}, ARRIVED], "09:50", "9:40"],
  [
    "no patient whose appointment should have been marked as finished an hour ago",
    [ARRIVED, FINISHED, FINISHED, FINISHED, ARRIVED],
    "10:30",
    "10:20",
  ],
  [
    "the patient booked for the current time, if the clinic never marks appointments as finished",
    [ARRIVED, ARRIVED, ARRIVED, ARRIVED, ARRIVED],
    "10:05",
    "10:00",
  ],
  [
    "the patient booked for the current time, if only video appointments are marked",
    [ARRIVED, { is_pending: 5, checked_out: "1" }, ARRIVED, ARRIVED],
    "10:10",
    "10:00",
  ],
])("finds the next appointment: %s", (_, fieldsOfAppointments, time, expectedId) => {
  // The start time is also used as the id, so the expected ids can be read as times. In the two
  // cases without a finished patient who was checked in, an hour has passed since 9:00, so an
  // arrival no longer extends the 15 minutes.
  const starts = ["9:00", "9:20", "9:40", "10:00", "10:20"];
  const list = fieldsOfAppointments.map((fields, position) =>
    createAppointment(starts[position] ?? "", starts[position] ?? "", fields),
  );
  expect(findNextAppointment(createClinicKiv(), list, Date.parse(`2026-06-15T${time}+02:00`))?.resid).toBe(expectedId);
});

test("ignores the response for a previous day, and shows a failed request as an error", async () => {
  // Collects the `resolve` functions, so that the test can answer the requests in the order it
  // chooses.
  const resolvers: ((response: object) => void)[] = [];
  const fetch = () => new Promise((resolve) => resolvers.push(resolve));
  let rows: ReservationFields[] = [];
  const KIV = createClinicKiv({ request: () => ({ fetch, toJSON: () => rows }) });
  const store = createAgendaStore(KIV, "start_date=15%2F06%2F2026");
  const first = store.dispatch(fetchReservationsIfNeeded(KIV));
  // Starts while the first request is still open and replaces `fetchParams` in the store. The
  // first response then finds parameters that are not its own and is dropped.
  const second = store.dispatch(updateQueryStringWithParam(KIV, { start_date: "16/06/2026" }));
  rows = [createAppointment("of the first day", "09:00")];
  resolvers[0]?.({ result: "OK" });
  await first;
  expect(store.getState().reservations).toMatchObject({ isFetching: true, items: [] });
  // `rows` still contains an appointment here, so the empty `items` below also show that a failed
  // response's rows are discarded.
  resolvers[1]?.({ result: "ERROR" });
  await second;
  expect(store.getState().reservations).toMatchObject({ isFetching: false, items: [], hasFailed: true });
});

test.each([
  ["today's list shows the new day", "15/06/2026", "2026-06-16T00:10", ["16/06/2026", "agenda/query"]],
  ["tomorrow's list becomes today's", "16/06/2026", "2026-06-16T00:10", ["16/06/2026", "agenda/query"]],
  ["tomorrow's list shows today after two nights", "16/06/2026", "2026-06-17T00:10", ["17/06/2026", "agenda/query"]],
  ["a later day stays", "17/06/2026", "2026-06-16T00:10", ["17/06/2026", undefined]],
  ["an earlier day stays", "14/06/2026", "2026-06-16T00:10", ["14/06/2026", undefined]],
])("after midnight in the clinic's time zone, %s", async (_, selectedDay, time, expected) => {
  // Set before the first fetch, which stores 15/06 as today. The refresh compares the new day with
  // that value to notice that midnight has passed.
  vi.useFakeTimers({ now: Date.parse("2026-06-15T23:50+02:00") });
  const KIV = createClinicKiv({
    getCurrentRoute: () => "agenda/query",
    request: () => ({ fetch: async () => ({ result: "OK" }), toJSON: () => [] }),
  });
  const store = createAgendaStore(KIV, `start_date=${encodeURIComponent(selectedDay)}`);
  await store.dispatch(fetchReservationsIfNeeded(KIV));
  vi.setSystemTime(Date.parse(`${time}+02:00`));
  await store.dispatch(refreshAgendaReservations(KIV, yes));
  // Stays `undefined` if the refresh did not navigate. For today's list the route has no query,
  // because `encodeAgendaQuery` leaves out the current day.
  const route = vi.mocked(KIV.navigate).mock.lastCall?.[0];
  expect([store.getState().reservations.querystring.start_date, route]).toEqual(expected);
});

test.each([
  [
    "redirects a visitor to the sign-in",
    { isLoggedIn: no },
    ["login", null, { anchor: { page: "agenda", route: "agenda/7/summary" } }],
  ],
  [
    "redirects a patient to the appointment's own page",
    { isAdminLoggedIn: no },
    ["reservations", "reservations/print/7"],
  ],
  ["lets a doctor without any permission open the page", { getLoggedUserDataField: () => undefined }, undefined],
])("%s", (_, members, expectedPageChange) => {
  const changePage = vi.fn();
  expect(agendaGuard(createClinicKiv({ changePage, getCurrentRoute: () => "agenda/7/summary", ...members }))).toBe(
    !expectedPageChange,
  );
  // Compares the complete list of calls, so a second redirect or one for an allowed user would
  // fail the test.
  expect(changePage.mock.calls).toEqual(expectedPageChange ? [expectedPageChange] : []);
});
