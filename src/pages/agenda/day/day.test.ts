import { afterEach, expect, test, vi } from "vitest";
import { fakeKiv } from "../../../core/testing.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { agendaGuard } from "../guard.ts";
import { emptyDayText } from "./day-list.tsx";
import { countLeftOut, groupByDay, nextAppointment } from "./groups.ts";
import { agendaRequest, byStart, fetchReservationsIfNeeded, updateQueryStringWithParam } from "./operations.ts";
import { createAgendaStore } from "./store.ts";

const yes = () => true;
const no = () => false;
afterEach(() => void vi.useRealTimers());

const clinic = (members: object = {}) =>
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
      getInstanceConfig: (name: string) => ({ dateFormat: "eu", timeFormat: 12, timeZone: "Europe/Rome" })[name],
    },
    ...members,
  });

const appointment = (resid: string, startTime: string, more: ReservationFields = {}): ReservationFields => ({
  resid,
  start_date: "15/06/2026",
  start_date_timestamp: 1_781_481_600,
  startTime,
  is_pending: 0,
  resourceid: "301",
  ...more,
});
const ids = (list: readonly ReservationFields[]) => list.map(({ resid }) => resid).join(" ");

test("a day is asked for without limit, and an operator's own bookings only", () => {
  const doctor = agendaRequest(clinic(), { start_date: "15/06/2026" });
  expect(doctor).toMatchObject({ start_date: "15/06/2026", userid: "", orderWay: "ASC", is_pending: [0, 1, 2, 5, 6] });
  for (const name of ["futureRes", "pager_limit", "creatorid"]) expect(doctor).not.toHaveProperty(name);
  expect(agendaRequest(clinic({ isResourceLoggedIn: no }), { userid: "42" })).toMatchObject({
    userid: "42",
    start_date: "",
    creatorid: "301",
  });
});

test.each([
  ["a day", {}, undefined, "Kiv Resource Agenda No Appointments"],
  ["a patient who may have some with colleagues", {}, "1001", "Kiv Resource Agenda No Appointments: with you"],
  [
    "a patient, to whoever sees all of them",
    { isAdvancedResourceLoggedIn: yes },
    "1001",
    "Kiv Resource Agenda No Appointments",
  ],
  [
    "a patient for whom the front desk has booked none",
    { isResourceLoggedIn: no },
    "1001",
    "Kiv Resource Agenda No Appointments: booked",
  ],
])("an empty list says what is true of %s", (_, members, userid, text) => {
  expect(emptyDayText(clinic(members), 0, userid)).toBe(text);
});

test("the day goes by its clock, and the next patient is the one who is due", () => {
  const list = byStart([
    appointment("tomorrow", "8:00 am", { start_date: "16/06/2026", start_date_timestamp: 1_781_568_000 }),
    appointment("afternoon", "1:00 pm"),
    appointment("noon", "12:00 pm"),
    appointment("morning", "9:30 am"),
    appointment("colleague", "9:00 am", { resourceid: "302" }),
  ]);
  expect(ids(list)).toBe("colleague morning noon afternoon tomorrow");
  const next = (time: string) => nextAppointment(clinic(), list, Date.parse(`2026-06-15T${time}+02:00`))?.resid;
  expect(["08:00", "09:20", "12:10", "13:20"].map(next)).toEqual(["colleague", "morning", "noon", undefined]);
  // Nobody has taken that time yet.
  const withOffer = [appointment("offered", "9:20 am", { replaceable_resid: "noon" }), ...list.slice(1)];
  expect(nextAppointment(clinic(), withOffer, Date.parse("2026-06-15T09:20+02:00"))?.resid).toBe("morning");
  const headDoctor = clinic({ isAdvancedResourceLoggedIn: yes });
  expect(nextAppointment(headDoctor, list, Date.parse("2026-06-15T08:00+02:00"))?.resid).toBe("morning");

  const shown = (KIV: ReturnType<typeof clinic>, onlyOwn: boolean) =>
    groupByDay(KIV, list, onlyOwn).map(({ reservations }) => ids(reservations));
  expect(shown(clinic({ isAdvancedResourceLoggedIn: yes }), true)).toEqual(["morning noon afternoon", "tomorrow"]);
  expect(shown(clinic(), true)[0]).toBe("colleague morning noon afternoon");
  expect([true, false].map((onlyOwn) => countLeftOut(headDoctor, list, onlyOwn))).toEqual([1, 0]);
});

const came = { checked_in: "1" };
const seen = { checked_in: "1", checked_out: "1", is_pending: 5 };
test.each<[string, ReservationFields[], string, string | undefined]>([
  ["the first, whose doctor comes late", [came, came], "09:40", "9:00"],
  ["whoever has come, hours after their time", [seen, came, came], "13:00", "9:20"],
  ["whoever came late, before those after them", [came, seen, came], "09:45", "9:00"],
  ["nobody who was seen, and nobody who has not come", [seen, {}, came], "09:50", "9:40"],
  ["nobody whose mark was forgotten an hour of visits ago", [came, seen, seen, seen, came], "10:30", "10:20"],
  ["who is due by the clock, where no visit is ever marked", [came, came, came, came, came], "10:05", "10:00"],
  ["the same, where only video visits are", [came, { is_pending: 5, checked_out: "1" }, came, came], "10:10", "10:00"],
])("next is %s", (_, visits, time, next) => {
  const starts = ["9:00", "9:20", "9:40", "10:00", "10:20"];
  const list = visits.map((more, position) => appointment(starts[position] ?? "", starts[position] ?? "", more));
  expect(nextAppointment(clinic(), list, Date.parse(`2026-06-15T${time}+02:00`))?.resid).toBe(next);
});

test("an answer that comes after the next day was asked for is dropped, and a failure is no empty day", async () => {
  const answers: ((answer: object) => void)[] = [];
  const fetch = () => new Promise((resolve) => answers.push(resolve));
  let rows: ReservationFields[] = [];
  const KIV = clinic({ request: () => ({ fetch, toJSON: () => rows }) });
  const store = createAgendaStore(KIV, "start_date=15%2F06%2F2026");
  const first = store.dispatch(fetchReservationsIfNeeded(KIV));
  const second = store.dispatch(updateQueryStringWithParam(KIV, { start_date: "16/06/2026" }));
  rows = [appointment("of the first day", "09:00")];
  answers[0]?.({ result: "OK" });
  await first;
  expect(store.getState().reservations).toMatchObject({ isFetching: true, items: [] });
  answers[1]?.({ result: "ERROR" });
  await second;
  expect(store.getState().reservations).toMatchObject({ isFetching: false, items: [], hasFailed: true });
});

test.each([
  ["a visitor", { isLoggedIn: no }, ["login", null, { anchor: { page: "agenda", route: "agenda/7/summary" } }]],
  ["a patient", { getLoggedUserDataField: () => undefined }, ["reservations", "reservations/print/7"]],
  ["a doctor", {}, undefined],
])("lets in %s or leads elsewhere", (_, members, target) => {
  const changePage = vi.fn();
  expect(agendaGuard(clinic({ changePage, getCurrentRoute: () => "agenda/7/summary", ...members }))).toBe(!target);
  expect(changePage.mock.calls).toEqual(target ? [target] : []);
});
