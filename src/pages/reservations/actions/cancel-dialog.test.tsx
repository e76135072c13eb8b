import "../../../kit/test-setup.ts";
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { Provider } from "react-redux";
import { afterEach, expect, test, vi } from "vitest";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { HandledException } from "../../../core/requests/response-check.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { KivProvider } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { createReservationsStore } from "../store.ts";
import { CancelDialog } from "./cancel-dialog.tsx";

vi.mock("./cancellation.ts", async (original) => ({
  ...(await original<typeof import("./cancellation.ts")>()),
  getCancellationText: (_: unknown, { payment_status }: ReservationFields) =>
    payment_status ? "half back" : "nothing",
}));

afterEach(cleanup);

test.each([
  ["that was paid in another window since the page was opened", { resid: "5", payment_status: 2 }, "half back"],
  ["that is unchanged since the page was opened", { resid: "5" }, "nothing"],
])("shows the current refund before cancelling an appointment %s", async (_, record, text) => {
  openDialog(async () => ({ result: "OK", return: [record] }));
  expect(await screen.findByText(text)).toBeDefined();
  // Warns patients who may still be paying on the provider's page.
  expect(screen.queryAllByText("Kiv Payment Under Way Cancel")).toHaveLength(text === "nothing" ? 1 : 0);
});

test.each([
  ["ERROR", [["Out of reach"]]],
  // Expects no second alert, because `checkAjaxResponse` has already shown one for the exception.
  ["EXCEPTION", []],
])("closes the dialog if the appointment cannot be fetched: %s", async (result, expectedAlerts) => {
  const { alert, onClose } = openDialog(async () => ({ result, msg: "Out of reach" }));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  expect(alert.mock.calls.map(([{ msg }]) => [msg])).toEqual(expectedAlerts);
});

test("lets the patient close the dialog while it is still loading", () => {
  const { onClose } = openDialog(() => new Promise(() => {}));
  fireEvent.click(screen.getByText("Cancellation Reason Confirm"));
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.click(screen.getByText("Cancellation Reason Cancel"));
  expect(onClose).toHaveBeenCalled();
});

function openDialog(ajaxRest: () => Promise<object>) {
  const KIV = fakeKiv({
    ajaxRest,
    clearResponseCacheItemsByJsonFn: () => {},
    checkAjaxResponse(response: ResponseEnvelope) {
      if (response.result === "EXCEPTION") throw new HandledException(response);
      return response;
    },
    isFromKEZ111: () => false,
    isAdminLoggedIn: () => false,
    getLoggedUserId: () => "1",
    permanentLocalStorage: {
      get: () => ({ "reservation/5": [{ step: "provider", ownerid: "1", startedAt: Date.now() }] }),
    },
    config: {
      getInstanceConfig: () => undefined,
      isMobile: () => false,
      isPortalInstance: () => false,
      isSearchWidgetEnabled: () => true,
    },
  });
  const [alert, onClose] = [vi.fn(), vi.fn()];
  KIV.commands.setHandlers({ "KIV:alert": alert });
  const reservation: ReservationFields = {
    resid: "5",
    payment_status: 0,
    start_date: "16/06/2026",
    startTime: "18:00",
  };
  render(
    <Provider store={createReservationsStore(KIV)}>
      <KivProvider value={KIV}>
        <CancelDialog open reservation={reservation} onClose={onClose} />
      </KivProvider>
    </Provider>,
  );
  return { alert, onClose };
}
