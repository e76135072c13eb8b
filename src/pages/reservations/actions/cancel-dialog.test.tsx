import "../../../kit/test-setup.ts";
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { Provider } from "react-redux";
import { afterEach, expect, test, vi } from "vitest";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import { HandledException } from "../../../core/requests/answer-check.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { KivProvider } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { createReservationsStore } from "../store.ts";
import { CancelDialog } from "./cancel-dialog.tsx";

vi.mock("./cancellation.ts", async (original) => ({
  ...(await original<typeof import("./cancellation.ts")>()),
  cancellationText: (_: unknown, { payment_status }: ReservationFields) => (payment_status ? "half back" : "nothing"),
}));

afterEach(cleanup);

test.each([
  ["paid in another window since the page was opened", { results: { resid: "5", payment_status: 2 } }, "half back"],
  ["as it stood on the page", { resid: "5" }, "nothing"],
])("a cancellation tells what is given up for an appointment %s", async (_, answer, text) => {
  openDialog(async () => ({ result: "OK", return: answer }));
  expect(await screen.findByText(text)).toBeDefined();
  // Whoever is at the provider's page may pay for what is cancelled here.
  expect(screen.queryAllByText("Kiv Payment Under Way Cancel")).toHaveLength(text === "nothing" ? 1 : 0);
});

test.each([
  ["ERROR", [["Out of reach"]]],
  // The answer check has told it, in other words than the clinic's own system has for its failure.
  ["EXCEPTION", []],
])("nothing is asked about an appointment that may have been moved since: %s", async (result, told) => {
  const { alert, onClose } = openDialog(async () => ({ result, msg: "Out of reach" }));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  expect(alert.mock.calls.map(([{ msg }]) => [msg])).toEqual(told);
});

test("whoever has tapped by mistake can keep the appointment before the question is there", () => {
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
    checkAjaxResponse(answer: ResponseEnvelope) {
      if (answer.result === "EXCEPTION") throw new HandledException(answer);
      return answer;
    },
    isFromKEZ111: () => false,
    getLoggedUserId: () => "1",
    permanentLocalStorage: {
      get: () => ({ "reservation/5": [{ by: "provider", ownerid: "1", at: Date.now() }] }),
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
