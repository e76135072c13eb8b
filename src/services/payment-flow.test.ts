/*
 * Runs the payment flow against a fake app that records opened pages, messages and page changes
 * instead of showing them. In the phone app, a test starts the flow, waits until the asynchronous
 * work has reached a page or a result, and then plays the user by calling the recorded `onClosed`.
 * The pending payments live in a variable of the module, which `createClinicApp` empties, so each
 * test has to create its own app before it starts a payment.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { constants } from "../core/constants.ts";
import { fakeKiv } from "../core/testing.ts";
// Loads the code that comes with the first payment, because a busy machine may need longer than the test waits.
import "../core/requests/token-service.ts";
import { startPaymentFlow } from "./payment-flow.ts";

/** The pending payments in browser storage. */
let pendingPayments: object | undefined;

function createClinicApp({
  token = { result: "OK", return: { token: "a+b&c=" } },
  isAvailable = true,
}: {
  token?: object;
  isAvailable?: boolean;
} = {}) {
  // Holds the URL of each opened page together with its options, so that a test can close the page
  // itself.
  const openedPages: { url: string; barColor?: string; onClosed?: () => void }[] = [];
  const showMessage = vi.fn(async () => {});
  pendingPayments = undefined;
  const KIV = fakeKiv({
    constants,
    queryStringSchemaUrl: {},
    config: { get: () => "clinic.example", isLocalHost: () => false, getInstanceConfig: () => "" },
    getDbName: () => "tre_tigli",
    TM: { blockLoading: vi.fn(), unblockLoading: vi.fn() },
    log: () => {},
    localStorage: { unset: vi.fn() },
    getLoggedUserId: () => "7",
    permanentLocalStorage: {
      get: () => pendingPayments,
      // Ignores the name, so this storage holds a single value: whatever was saved last.
      set: (_key: string, value: object) => {
        pendingPayments = value;
      },
      unset: () => {
        pendingPayments = undefined;
      },
    },
    ajaxRest: vi.fn(async () => token),
    goToPrintReservation: vi.fn(),
    changePage: vi.fn(),
    bridge: {
      dialogs: { alert: showMessage },
      browserView: {
        isAvailable: async () => isAvailable,
        open: async (url: string, options: { barColor?: string; onClosed?: () => void }) =>
          void openedPages.push({ url, ...options }),
      },
    },
  });
  return { KIV, openedPages, showMessage };
}

beforeEach(() => {
  // Makes the phone app the default. The browser test switches the flag off again before it starts
  // the flow.
  window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true, customerConfig: { schemaUrl: "tretigli" } };
});
afterEach(() => {
  window.KIV_globals = { ...window.KIV_globals, fromMobileApp: false, customerConfig: undefined };
});

test("a browser opens the payment page", () => {
  window.KIV_globals = { ...window.KIV_globals, fromMobileApp: false };
  const { KIV } = createClinicApp();
  const alert = { type: "success", msg: "Booked" } as const;
  startPaymentFlow(KIV, "12", "7", "reservation", "pay/12/userid/7", alert);
  expect(KIV.changePage).toHaveBeenCalledWith("payment", "pay/12/userid/7", { alert, external: false });
});

test("the phone app opens the clinic's page with a token, and shows the appointment when the page is closed", async () => {
  const { KIV, openedPages } = createClinicApp();
  startPaymentFlow(KIV, "12@verona", "7", "reservation", "pay/12@verona/userid/7");
  // `startPaymentFlow` returns before the token has been fetched, so the page appears only later.
  await vi.waitFor(() => expect(openedPages).toHaveLength(1));
  expect(KIV.ajaxRest).toHaveBeenCalledWith(
    expect.objectContaining({
      ajax: expect.objectContaining({ data: { entity: "Reservation", entity_id: "12@verona", reason: 21, force: 1 } }),
    }),
  );
  // The token "a+b&c=" must arrive as "a%2Bb%26c%3D", or its "&" would begin another parameter.
  // The route keeps its "/" and "@" as they are.
  expect(openedPages[0]?.url).toBe(
    "https://clinic.example/kiv/index.php?token=a%2Bb%26c%3D&dbName=tre_tigli&token_dbName=tre_tigli&auth_mode=from_payment&forcePage=payment&forceRoute=pay/12@verona/userid/7&schemaUrl=tretigli",
  );
  // The app passes no colour if the clinic has set none, because the phone may reject an empty text.
  expect(openedPages[0]?.barColor).toBeUndefined();
  expect(Object.keys(pendingPayments ?? {})).toEqual(["reservation/12@verona"]);
  // `queryStringSchemaUrl` is still the object from the start of the payment, so closing counts as
  // leaving without a result, and the appointment opens with a null alert.
  openedPages[0]?.onClosed?.();
  expect(KIV.goToPrintReservation).toHaveBeenCalledWith("12@verona", "7", null, true);
});

test("deletes the pending payment if the payment page does not open", async () => {
  const { KIV } = createClinicApp();
  KIV.bridge.browserView.open = () => Promise.reject(new Error("No browser"));
  startPaymentFlow(KIV, "12", "7", "reservation", "pay/12/userid/7");
  // The flow deletes the pending payment before it shows the appointment, so the storage can be
  // checked as soon as this call is seen.
  await vi.waitFor(() => expect(KIV.goToPrintReservation).toHaveBeenCalled());
  expect(pendingPayments ?? {}).toEqual({});
});

test("does not show the appointment when the page is closed after it has sent the payment's result", async () => {
  const { KIV, openedPages } = createClinicApp();
  startPaymentFlow(KIV, "12", "7", "reservation", "pay/12/userid/7");
  await vi.waitFor(() => expect(openedPages).toHaveLength(1));
  // Must be a new object, set after the start: the flow compares it with the one it noted at the
  // beginning, and also requires this `auth_mode`.
  KIV.queryStringSchemaUrl = { auth_mode: "from_payment" };
  openedPages[0]?.onClosed?.();
  expect(KIV.goToPrintReservation).not.toHaveBeenCalled();
});

test("shows the document's episode when the payment page is closed", async () => {
  const { KIV, openedPages } = createClinicApp();
  // The document's id 8 goes into the payment route, while `id_episode` 5 decides which page opens
  // afterwards.
  startPaymentFlow(KIV, "8", "7", "document", "document/8/userid/7", null, false, { id_episode: "5" });
  await vi.waitFor(() => expect(openedPages).toHaveLength(1));
  expect(openedPages[0]?.url).toMatch(/&pay_document=1$/);
  openedPages[0]?.onClosed?.();
  expect(KIV.changePage).toHaveBeenCalledWith("dossier", "dossier/user/7/episodes/5", { alert: null, force: true });
});

test.each([
  ["without a token", { token: { result: "ERROR" } }, { type: "danger", msg: expect.any(String) }, 0],
  ["on a phone that cannot show the page", { isAvailable: false }, null, 1],
])("%s the appointment is shown", async (_case, options, alert, messageCount) => {
  const { KIV, openedPages, showMessage } = createClinicApp(options);
  startPaymentFlow(KIV, "12", null, "reservation", "pay/12");
  // The missing user id is passed as null but must reach the appointment page as undefined.
  await vi.waitFor(() => expect(KIV.goToPrintReservation).toHaveBeenCalledWith("12", undefined, alert, true));
  // No page opens in either case. Only the unsupported phone shows a dialog; the missing token is
  // reported through the alert on the appointment page.
  expect([openedPages.length, showMessage.mock.calls.length]).toEqual([0, messageCount]);
});
