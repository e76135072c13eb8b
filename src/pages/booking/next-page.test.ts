import { expect, test, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import { sessionKiv } from "../../core/session/session-testing.ts";
import type { AvailabilitiesState } from "../../visit/store/index.ts";
import { bookedBeforeAlert, finishBooking } from "./next-page.ts";

test("an appointment that nobody has looked at yet is gone when the patient signs out", () => {
  const { KIV, signIn } = sessionKiv();
  Object.assign(KIV, { goToPrintReservation: vi.fn() });
  signIn();
  const reservation = { id: "900", fname: "Ana", activityTitle: "Fertility advice" };
  finishBooking(KIV, { bookingData: {} } as AvailabilitiesState, reservation, { result: "OK" }, {});
  expect(JSON.stringify({ ...sessionStorage })).toContain("Fertility advice");
  KIV.resetSession();
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("Fertility advice");
});

test.each<[string[], string | undefined, string, object?, boolean?]>([
  [["7"], undefined, "Payment Time Left"],
  [["7", "8"], undefined, "Kiv Pay Pending Appointment: kept"],
  [["7"], "Leo Rinaldi (03/09/2016)", "Leo Rinaldi (03/09/2016): Payment Time Left"],
  [["7"], undefined, "Kiv Booking Found Unconfirmed", { payment_required: 0 }],
  [["7"], undefined, "Kiv Booking Found", { payment_required: 0, is_pending: 0 }],
  [["7"], undefined, "Payment Time Left Kiv Pay Deadline Portal", {}, true],
])("whoever comes back to the times %o, booked for %s, reads %s", async (resids, whom, msg, more, isPortal = false) => {
  const due = { payment_required: 2, activityPrice: "40.00", payment_status: 0, is_pending: 1, ...more };
  const KIV = Object.assign(sessionKiv().KIV, {
    constants,
    config: { getInstanceConfig: () => undefined, isPortalInstance: () => isPortal },
    permanentLocalStorage: { get: () => undefined },
    ajaxRest: async () => ({ result: "OK", return: due }),
  });
  expect(await bookedBeforeAlert(KIV, { id: "1", resids, whom })).toMatchObject({ msg });
});
