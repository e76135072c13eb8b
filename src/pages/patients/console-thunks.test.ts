/*
 * Checks that the result of a cancellation changes only the list it belongs to. The mocks hold
 * back both the cancellation's result and the list's response, so the test decides when each
 * arrives. It first delivers the result while the patient's list is open, then once more after a
 * second store has replaced the first.
 */
import { expect, test, vi } from "vitest";
import { registerReservationRecords } from "../../records/reservation.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { fakeKivWithPageHelpers } from "../../shell/testing.ts";
import { cancelPatientAppointment, fetchAndShowAppointments, showAppointments } from "./console-thunks.ts";
import { createPatientsApp } from "./patients-app.ts";
import { createPatientConsoleStore } from "./store.ts";

/**
 * `vi.mock` calls are moved above the imports, so the object that the factory uses has to be
 * hoisted as well.
 */
const cancellationMock = vi.hoisted(() => ({ showResult: (_: ReservationFields) => {} }));
vi.mock("../../staff/staff-cancellation.ts", () => ({
  async cancelAppointmentForPatient(_: unknown, __: unknown, ___: unknown, show: typeof cancellationMock.showResult) {
    // Keeps the callback instead of calling it, so the test can report the result at any time,
    // even twice.
    cancellationMock.showResult = show;
  },
}));
const listRequests: { userid: unknown; respond(): void }[] = [];
vi.mock("./requests.ts", () => ({
  fetchAppointments: (_: unknown, __: unknown, { userid }: { userid: unknown }) =>
    new Promise((resolve) => {
      // The request stays open until `respond` is called, and then succeeds with an empty list.
      listRequests.push({ userid, respond: () => resolve({ response: { result: "OK" }, reservations: [], list: [] }) });
    }),
}));

test("shows an appointment as cancelled at once, but changes nothing if the next patient's list is already open", async () => {
  const no = () => false;
  const { KIV } = fakeKivWithPageHelpers({
    settings: { timeZone: "UTC", dateFormat: "eu" },
    config: { isDesktop: no, getAccessPointConfig: () => undefined },
    members: {
      querystring: {},
      isLoggedIn: () => true,
      isAdminLoggedIn: () => true,
      isBaseResourceLoggedIn: no,
      getLoggedUserDataField: () => undefined,
    },
  });
  registerReservationRecords(KIV);
  const app = createPatientsApp(KIV);
  const createStoreFor = (userid: string) => {
    // Replaces the store in the same `app`, as happens when a console is opened for another
    // patient.
    app.store = createPatientConsoleStore(KIV, userid);
    return app.store;
  };
  const firstStore = createStoreFor("1");
  // Reads `app.store` on each call, so it follows the current store. `rawData` also keeps
  // appointments that the cancelled option hides.
  const getListedStates = () => app.store?.getState().reservations.rawData.map(({ is_pending }) => is_pending);
  firstStore.dispatch(
    showAppointments(KIV, [
      { resid: "7", is_pending: 0 },
      { resid: "8", is_pending: 0 },
    ]),
  );
  // The mock runs at once up to its end, so the callback is already there on the next line without
  // awaiting.
  void cancelPatientAppointment(KIV, app, { resid: "7" }, "");
  cancellationMock.showResult({ is_pending: 4 });
  expect(getListedStates()).toEqual([4, 0]);

  const nextStore = createStoreFor("2");
  const loading = nextStore.dispatch(fetchAndShowAppointments(KIV, app, { userid: "2" }));
  // Appointment 7 is not in the second store, so this late result must leave it waiting for its
  // own list.
  cancellationMock.showResult({ is_pending: 4 });
  expect(nextStore.getState().reservations).toMatchObject({ status: "pending", data: {} });
  // The first entry belongs to patient 2, because the first store was filled without a request.
  listRequests[0]?.respond();
  await loading;
  expect(nextStore.getState().reservations.data).toEqual({ future: [], past: [] });
});
