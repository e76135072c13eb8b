/*
 * Checks that a finished cancellation changes the list it belongs to and leaves the next patient's
 * list alone. Both the cancellation and the fetching of appointments are mocked so that they end
 * only when the test says so. That lets the test open a second patient's store while the first
 * cancellation can still report back.
 */
import { expect, test, vi } from "vitest";
import { registerReservationRecords } from "../../records/reservation.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { shellKiv } from "../../shell/testing.ts";
import { createPatientsApp } from "./module.ts";
import { cancelPatientAppointment, loadAppointments, showAppointments } from "./operations.ts";
import { createPatientConsoleStore } from "./store.ts";

/**
 * Hoisted because `vi.mock` factories are moved above the file's other statements and this one
 * needs the object.
 */
const cancelling = vi.hoisted(() => ({ end: (_: ReservationFields) => {} }));
vi.mock("../../staff/cancellation.ts", () => ({
  async cancelForPatient(_: unknown, __: unknown, ___: unknown, show: typeof cancelling.end) {
    cancelling.end = show;
  },
}));
const lists: { userid: unknown; arrive(): void }[] = [];
vi.mock("./requests.ts", () => ({
  fetchAppointments: (_: unknown, __: unknown, { userid }: { userid: unknown }) =>
    new Promise((resolve) => {
      // The promise stays open until `arrive` is called, which keeps the list pending for as long
      // as the test needs.
      lists.push({ userid, arrive: () => resolve({ answer: { result: "OK" }, reservations: [], list: [] }) });
    }),
}));

test("a cancelled appointment is so at once, and the next patient's list is left alone", async () => {
  const no = () => false;
  const { KIV } = shellKiv({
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
  const openFor = (userid: string) => {
    app.store = createPatientConsoleStore(KIV, userid);
    return app.store;
  };
  const first = openFor("1");
  const listed = () => app.store?.getState().reservations.rawData.map(({ is_pending }) => is_pending);
  first.dispatch(
    showAppointments(KIV, [
      { resid: "7", is_pending: 0 },
      { resid: "8", is_pending: 0 },
    ]),
  );
  void cancelPatientAppointment(KIV, app, { resid: "7" }, "");
  // Merges the new status into appointment 7 only, so 8 keeps its 0.
  cancelling.end({ is_pending: 4 });
  expect(listed()).toEqual([4, 0]);

  const next = openFor("2");
  const loading = next.dispatch(loadAppointments(KIV, app, { userid: "2" }));
  // Reports the same cancellation again, but `app.store` is now the second one, whose list lacks
  // 7. A dispatch here would end the pending status checked next.
  cancelling.end({ is_pending: 4 });
  expect(next.getState().reservations).toMatchObject({ status: "pending", data: {} });
  lists[0]?.arrive();
  await loading;
  expect(next.getState().reservations.data).toEqual({ future: [], past: [] });
});
