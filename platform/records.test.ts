/*
 * Runs the client's record classes against a real platform server, so that requests, sessions and
 * the reading of answers are tested together. The setup starts the server on a fixed date, builds
 * a client object around it and signs in a patient. Both tests then share that client and its
 * session. The first follows appointments from booking to cancelling, and the second loads the
 * lists of the catalogue.
 */
import Backbone from "backbone";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { ConfigModel } from "../src/core/config/config.ts";
import type { Kiv } from "../src/core/kiv.ts";
import { createRequestMembers } from "../src/core/requests/requests.ts";
import { createResponseCheckMembers } from "../src/core/requests/response-check.ts";
import { createTransport } from "../src/core/requests/transport.ts";
import { fakeKiv } from "../src/core/testing.ts";
import { createUserAccessorMembers } from "../src/core/user-accessors.ts";
import { registerSharedRecords } from "../src/records/index.ts";
import { ReservationFilter, type ReservationQuery } from "../src/records/reservation-filter.ts";
import { replaceReservationById } from "../src/records/reservation-requests.ts";
import { demoPassword } from "./demo/people.ts";
import { type Platform, startPlatform } from "./start-platform.ts";
import { FRIDAY_MORNING } from "./testing.ts";

let platform: Platform;
let KIV: Kiv;

beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the address has to be taken from platform.url.
  // The fixed time keeps the dates booked below in the future, whenever the tests run.
  platform = await startPlatform({ port: 0, skipsResponseVariants: true, now: () => new Date(FRIDAY_MORNING) });
  window.KIV_globals = { dbName: "demo", hostname: platform.url.replace("http://", "") };
  KIV = fakeKiv({
    environment: "production",
    querystring: {},
    isKioskKiv: () => false,
    TM: { blockLoading: vi.fn(), unblockLoading: vi.fn() },
  });
  KIV.config = new ConfigModel(KIV, { lang: "en" });
  Object.assign(KIV, createUserAccessorMembers(KIV), createResponseCheckMembers(KIV), createRequestMembers(KIV));
  // Backbone sends the requests of its models and collections through this function, so save and
  // fetch use the client's own transport.
  Backbone.ajax = createTransport(KIV) as unknown as typeof Backbone.ajax;
  registerSharedRecords(KIV);
  // The record types must be registered before this request, which creates an empty user for the
  // login to fill.
  const loggedUser = KIV.request("user:entity:new");
  Object.assign(KIV, { state: { networkReachability: true, loggedUser } });
  const response = await KIV.ajaxRest<object>({
    fetch_fn: "login",
    ajax: { options: { method: "POST" }, data: { user: "patient@demo.example", password: demoPassword } },
  });
  // The session ID stands beside the user data in the answer, not within it, so it is merged in
  // here for the later requests.
  loggedUser.set({ ...response.return, sessionid: response.sessionid });
});

afterAll(() => platform.close());

const fetchFutureAppointments = () => {
  const query: ReservationQuery = { futureRes: true };
  const filter = new ReservationFilter();
  filter.formatDefaultParams(KIV, query);
  // Takes pastRes out of the filters and sends the rest, so that the query asks for future
  // appointments only.
  const { pastRes: _, ...filters } = filter.load(query).getFiltersToSearch();
  return KIV.request("reservation:entities", filters);
};

it("lists, books, replaces and cancels appointments", async () => {
  // The demo data already contains appointments, so the test compares with this count instead of a
  // fixed number.
  const previousCount = (await fetchFutureAppointments()).length;
  expect(previousCount).toBeGreaterThan(0);
  const slot = { userid: KIV.getLoggedUserId(), activityid: "301", resourceid: "303", areaid: "1" };
  const booking = KIV.request("reservation:entity:new");
  const bookingResponse = await booking.save({ ...slot, start_date: "10/02/2026", startTime: "09:00" });
  expect(bookingResponse).toMatchObject({ result: "OK" });
  expect(booking.getReservationStatusInfo().status_text).toBe("Confirmed");
  expect(await fetchFutureAppointments()).toHaveLength(previousCount + 1);

  const otherBooking = KIV.request("reservation:entity:new");
  await otherBooking.save({ ...slot, start_date: "10/02/2026", startTime: "10:00" });
  // The first ID is the appointment that stays and the second the one it replaces: afterwards the
  // one at 10:00 is active and the one at 09:00 is not.
  expect(await replaceReservationById(KIV, otherBooking.id ?? "", booking.id ?? "")).toMatchObject({ result: "OK" });
  const activeAppointments = (await fetchFutureAppointments()).filterActiveReservations();
  expect([
    activeAppointments.get(otherBooking.id ?? "")?.get("startTime"),
    activeAppointments.get(booking.id ?? ""),
  ]).toEqual(["10:00", undefined]);

  expect(await otherBooking.cancel()).toMatchObject({ result: "OK" });
  // Loads the appointment again, because the local record alone would not prove that the server
  // stored the cancellation.
  const reloadedAppointment = await KIV.request("reservation:entity", otherBooking.id ?? "", KIV.getLoggedUserId());
  expect([otherBooking.isCancelled(), reloadedAppointment.isCancelled()]).toEqual([true, true]);
  // An appointment that is already cancelled can't be cancelled again, and the server reports this
  // as an error result.
  expect(await otherBooking.cancel()).toMatchObject({ result: "ERROR" });
});

it("returns a list with records for each part of the catalogue", async () => {
  const lists = await Promise.all([
    KIV.request("activity:entities", { typologyid: "" }),
    KIV.request("typology:entities"),
    KIV.request("resource:entities"),
    KIV.request("insurance:entities"),
    KIV.request("area:entities"),
    KIV.request("province:entities"),
  ]);
  // Keeps the lists that are empty or whose first record has no ID. Comparing them with an empty
  // array makes a failure show the lists concerned.
  expect(lists.filter((list) => list.length === 0 || list.at(0)?.id === undefined)).toEqual([]);
  // Index 2 is the list of resources, so the order of the requests above matters.
  expect((await KIV.request("resource:review", lists[2].at(0)?.id ?? "", 1)).length).toBeGreaterThan(0);
});
