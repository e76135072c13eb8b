import { expect, test, vi } from "vitest";
import type { ChangeState } from "../../core/page/open-changes.ts";
import { registerReservationRecords } from "../../records/reservation.ts";
import { shellKiv } from "../../shell/testing.ts";
import { createPatientsApp } from "./module.ts";
import { cancelPatientAppointment, loadAppointments } from "./operations.ts";
import { createPatientConsoleStore } from "./store.ts";

const cancelling = vi.hoisted(() => ({ end: (_: ChangeState) => {} }));
vi.mock("../../staff/cancellation.ts", () => ({
  cancelForPatient: () =>
    new Promise((resolve) => {
      cancelling.end = resolve;
    }),
}));
const lists: { userid: unknown; arrive(): void }[] = [];
vi.mock("./requests.ts", () => ({
  fetchAppointments: (_: unknown, __: unknown, { userid }: { userid: unknown }) =>
    new Promise((resolve) => {
      lists.push({ userid, arrive: () => resolve({ answer: { result: "OK" }, reservations: [], list: [] }) });
    }),
}));

test("a cancellation that ends late leaves the next patient's list alone", async () => {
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
  const ended = first.dispatch(cancelPatientAppointment(KIV, app, { resid: "7" }, ""));
  const next = openFor("2");
  const loading = next.dispatch(loadAppointments(KIV, app, { userid: "2" }));
  cancelling.end("made");
  await ended;
  lists[0]?.arrive();
  await loading;
  expect([lists.map(({ userid }) => userid), next.getState().reservations.data]).toEqual([
    ["2"],
    { future: [], past: [] },
  ]);
});
