import { expect, test, vi } from "vitest";
import { sessionKiv } from "../../core/session/session-testing.ts";
import type { AvailabilitiesState } from "../../visit/store/index.ts";
import { finishBooking } from "./next-page.ts";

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
