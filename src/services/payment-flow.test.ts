import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { constants } from "../core/constants.ts";
import { fakeKiv } from "../core/testing.ts";
// Loads the code that comes with the first payment, because a busy machine may need longer than the test waits.
import "../core/requests/token-service.ts";
import { startPaymentFlow } from "./payment-flow.ts";

/** The app's stored pending payments. */
let pendingPayments: object | undefined;

function phone({
  token = { result: "OK", return: { token: "a+b&c=" } },
  isAvailable = true,
}: {
  token?: object;
  isAvailable?: boolean;
} = {}) {
  const opened: { address: string; barColor?: string; onClosed?: () => void }[] = [];
  const message = vi.fn(async () => {});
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
      dialogs: { alert: message },
      browserView: {
        isAvailable: async () => isAvailable,
        open: async (url: string, options: { barColor?: string; onClosed?: () => void }) =>
          void opened.push({ address: url, ...options }),
      },
    },
  });
  return { KIV, opened, message };
}

beforeEach(() => {
  window.KIV_globals = { ...window.KIV_globals, fromMobileApp: true, customerConfig: { schemaUrl: "tretigli" } };
});
afterEach(() => {
  window.KIV_globals = { ...window.KIV_globals, fromMobileApp: false, customerConfig: undefined };
});

test("a browser opens the payment page", () => {
  window.KIV_globals = { ...window.KIV_globals, fromMobileApp: false };
  const { KIV } = phone();
  const alert = { type: "success", msg: "Booked" } as const;
  startPaymentFlow(KIV, "12", "7", "reservation", "pay/12/userid/7", alert);
  expect(KIV.changePage).toHaveBeenCalledWith("payment", "pay/12/userid/7", { alert, external: false });
});

test("the phone app opens the clinic's page with a token, and the appointment when that is closed", async () => {
  const { KIV, opened } = phone();
  startPaymentFlow(KIV, "12@verona", "7", "reservation", "pay/12@verona/userid/7");
  await vi.waitFor(() => expect(opened).toHaveLength(1));
  expect(KIV.ajaxRest).toHaveBeenCalledWith(
    expect.objectContaining({
      ajax: expect.objectContaining({ data: { entity: "Reservation", entity_id: "12@verona", reason: 21, force: 1 } }),
    }),
  );
  expect(opened[0]?.address).toBe(
    "https://clinic.example/kiv/index.php?token=a%2Bb%26c%3D&dbName=tre_tigli&token_dbName=tre_tigli&auth_mode=from_payment&forcePage=payment&forceRoute=pay/12@verona/userid/7&schemaUrl=tretigli",
  );
  // This clinic has no colour setting, and the phone app may reject an invalid colour.
  expect(opened[0]?.barColor).toBeUndefined();
  expect(Object.keys(pendingPayments ?? {})).toEqual(["reservation/12@verona"]);
  opened[0]?.onClosed?.();
  expect(KIV.goToPrintReservation).toHaveBeenCalledWith("12@verona", "7", null, true);
});

test("deletes the pending payment if the payment page does not open", async () => {
  const { KIV } = phone();
  KIV.bridge.browserView.open = () => Promise.reject(new Error("No browser"));
  startPaymentFlow(KIV, "12", "7", "reservation", "pay/12/userid/7");
  await vi.waitFor(() => expect(KIV.goToPrintReservation).toHaveBeenCalled());
  expect(pendingPayments ?? {}).toEqual({});
});

test("keeps the result that the page has sent when its window closes", async () => {
  const { KIV, opened } = phone();
  startPaymentFlow(KIV, "12", "7", "reservation", "pay/12/userid/7");
  await vi.waitFor(() => expect(opened).toHaveLength(1));
  KIV.queryStringSchemaUrl = { auth_mode: "from_payment" };
  opened[0]?.onClosed?.();
  expect(KIV.goToPrintReservation).not.toHaveBeenCalled();
});

test("opens a document's episode after its payment", async () => {
  const { KIV, opened } = phone();
  startPaymentFlow(KIV, "8", "7", "document", "document/8/userid/7", null, false, { id_episode: "5" });
  await vi.waitFor(() => expect(opened).toHaveLength(1));
  expect(opened[0]?.address).toMatch(/&pay_document=1$/);
  opened[0]?.onClosed?.();
  expect(KIV.changePage).toHaveBeenCalledWith("dossier", "dossier/user/7/episodes/5", { alert: null, force: true });
});

test.each([
  ["without a token", { token: { result: "ERROR" } }, { type: "danger", msg: expect.any(String) }, 0],
  ["on a phone that cannot show the page", { isAvailable: false }, null, 1],
])("%s the appointment is shown", async (_case, options, alert, messages) => {
  const { KIV, opened, message } = phone(options);
  startPaymentFlow(KIV, "12", null, "reservation", "pay/12");
  await vi.waitFor(() => expect(KIV.goToPrintReservation).toHaveBeenCalledWith("12", undefined, alert, true));
  expect([opened.length, message.mock.calls.length]).toEqual([0, messages]);
});
