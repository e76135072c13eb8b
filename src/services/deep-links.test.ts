/*
 * Tests how links with the app's own scheme are handled: sign-in, page changes, returns from a
 * payment and returns from the digital identity. Each test builds a fake app whose calls are
 * recorded by mocks, follows a link and then checks the calls or the stored values. Fake timers
 * and a wait for dynamic imports make the asynchronous parts finish before the checks. Tests of a
 * starting app fire the "start" event themselves.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import { StorageModel } from "../core/storage/key-value-store.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { handleSchemaUrl } from "./deep-links.ts";

/**
 * The given members are spread last and so replace the defaults. A replaced member no longer
 * reaches its mock: a test that passes its own ajaxRest cannot check mocks.ajaxRest.
 */
const createClinicApp = (members: Record<string, unknown> = {}) => {
  const mocks = {
    changePage: vi.fn(),
    goToPrintReservation: vi.fn(),
    goToMyReservations: vi.fn(),
    doLogin: vi.fn(async () => false),
    hide: vi.fn(),
    ajaxRest: vi.fn(async () => ({ result: "OK", return: { entity_data: { sessionid: "S" } } })),
    unblockLoading: vi.fn(),
  };
  const KIV = fakeKiv({
    ...mocks,
    config: {},
    isLoggedIn: () => false,
    currentApp: {},
    localStorage: createTestWindowStore(),
    permanentLocalStorage: new StorageModel({ id: "links", type: "localStorage" }),
    LM: { doLogin: mocks.doLogin },
    TM: { blockLoading: vi.fn(), unblockLoading: mocks.unblockLoading },
    bridge: { browserView: { hide: mocks.hide } },
    ...members,
  });
  return { KIV, mocks };
};

/** Opens a link. The code for links that return to the app is loaded on demand, so this waits for it. */
async function followLink(KIV: Kiv, url: string): Promise<void> {
  handleSchemaUrl(KIV, url);
  // The handler returns before its imports have loaded, so the order matters: first the modules,
  // then the timers that their code may have set.
  await vi.dynamicImportSettled();
  await vi.runAllTimersAsync();
}

beforeEach(() => {
  vi.useFakeTimers();
  window.KIV_globals = { customerConfig: { schemaUrl: "clinic" } };
});
afterEach(() => {
  vi.useRealTimers();
  window.KIV_globals = undefined;
});

describe("links into the app", () => {
  it("are ignored if their scheme belongs to another app", () => {
    const { KIV, mocks } = createClinicApp();
    handleSchemaUrl(KIV, "other://?sessionid=1&forcePage=home");
    // The scheme is checked before the link is stored, so a foreign link leaves no trace in the
    // app.
    expect(KIV.queryStringSchemaUrl).toEqual({});
    expect(mocks.doLogin).not.toHaveBeenCalled();
  });

  it("sign in the user, and open the page even if the sign-in fails", async () => {
    const { KIV, mocks } = createClinicApp();
    await followLink(KIV, "clinic://?sessionid=1&ots_token=T&forcePage=dossier&forceRoute=dossier/x");
    // The mock sign-in resolves to false, yet the page opens, because the handler continues in the
    // same way after success and failure.
    expect(mocks.doLogin).toHaveBeenCalledWith({ ots_token: "T" }, null, null, true, true);
    expect(mocks.changePage).toHaveBeenCalledWith("dossier", "dossier/x");
  });

  it.each([
    ["before the app has started", { config: undefined }],
    ["while the start handles links", { isStartHandlingLinks: true }],
  ])("leave the sign-in and the page to the start code %s", async (_, state) => {
    // Either state makes the app count as starting: a missing config or the flag. The handler then
    // only leaves marks on the stored link for the start code.
    const { KIV, mocks } = createClinicApp(state);
    handleSchemaUrl(KIV, "clinic://?sessionid=1&forcePage=home");
    // Lets pending work finish first; otherwise the checks for calls that must not happen could
    // pass too early.
    await vi.runAllTimersAsync();
    expect(KIV.queryStringSchemaUrl).toMatchObject({
      sessionid: "1",
      doLoginForSchemaUrl: true,
      doChangePageForSchemaUrl: true,
      automatic_login: true,
      hidden_login: true,
    });
    expect(mocks.doLogin).not.toHaveBeenCalled();
    expect(mocks.changePage).not.toHaveBeenCalled();
  });
});

describe("the return from a payment", () => {
  // Here userid stands before the message, so the pattern for unencoded messages does not match
  // and the ordinary parser reads the link: "Paid+<img>" becomes "Paid <img>". The alert then
  // carries it with the angle brackets escaped.
  const link = (rest: string) => `clinic://?auth_mode=from_payment&userid=7&alertMsg=Paid+<img>&${rest}`;
  const alert = { type: "success", msg: "Paid &lt;img&gt;" };

  it("shows the paid appointment, or the cancelled appointments if the payment has failed", async () => {
    const { KIV, mocks } = createClinicApp();
    await followLink(KIV, link("type=reservation&response=success&alertType=success&resid=5"));
    expect(mocks.hide).toHaveBeenCalled();
    expect(mocks.goToPrintReservation).toHaveBeenCalledWith("5", "7", alert, true);

    await followLink(KIV, link("type=reservation&response=error&alertType=danger fixed&resid=5"));
    // The type from the link, "danger fixed", is replaced by "info" for a failed payment.
    expect(mocks.goToMyReservations).toHaveBeenCalledWith("7", { ...alert, type: "info" }, true, true);
  });

  // The response chooses the route: a paid document leads to its download, a failed one to its
  // episode. The id "../9" has to arrive as "..%2F9", so that it stays a single segment of the
  // route.
  it.each([
    ["type=document&response=success&downloadid=3", "dossier", "dossier/user/7/documents/3/forced"],
    ["type=document&response=no&episodeid=../9", "dossier", "dossier/user/7/episodes/..%2F9"],
    ["type=request&response=success&requestid=4", "payment", "payment/request/4/userid/7/success"],
    ["type=request&response=no&requestid=4", "payment", "payment/request/4/userid/7/failed"],
  ])("with %s opens the page %s with the route %s", async (query, page, route) => {
    const { KIV, mocks } = createClinicApp();
    await followLink(KIV, link(query));
    expect(mocks.changePage.mock.calls[0]?.slice(0, 2)).toEqual([page, route]);
    expect(mocks.changePage.mock.calls[0]?.[2]).toMatchObject({ force: true });
  });

  // These links end in the fixed order that marks the end of the message. The first message
  // contains "&type=request", but the type has to remain "reservation"; the second contains a
  // resid and a userid of its own, which must not replace the real ones.
  it.each([
    ["resid=5&userid=7&type=reservation", "Card & bank = 10% off&type=request"],
    ["episodeid=2&downloadid=3&userid=7&type=document", "&resid=5&userid=1"],
  ])('parses the parameters %s, but none inside the payment page\'s message "%s"', (rest, message) => {
    const { KIV } = createClinicApp();
    const start = "auth_mode=from_payment&response=success&alertType=success";
    handleSchemaUrl(KIV, `clinic://?${start}&alertMsg=${message}&${rest}`);
    // The expected parameters are parsed from the link without its message, which is then added
    // exactly as it was written.
    expect(KIV.queryStringSchemaUrl).toEqual({
      ...Object.fromEntries(new URLSearchParams(`${start}&${rest}`)),
      alertMsg: message,
    });
  });

  it("opens the page with the message after the phone has restarted the app", async () => {
    const { KIV, mocks } = createClinicApp({ config: undefined });
    await followLink(KIV, link("type=reservation&response=success&alertType=success&resid=5"));
    expect(mocks.goToPrintReservation).not.toHaveBeenCalled();
    // The return handler waits for this event when the link arrives during the start, so the page
    // may open only now.
    KIV.trigger("start");
    await vi.runAllTimersAsync();
    expect(mocks.goToPrintReservation).toHaveBeenCalledWith("5", "7", alert, true);
  });
});

// The last column lists the steps that differ afterwards: undefined means that the payment's entry
// is gone, "paid" that it is completed.
it.each([
  ["only the payment of the appointment if it has failed", "error", "type=reservation&resid=5", { 5: undefined }],
  ["only the payment of the appointment if it has succeeded", "success", "type=reservation&resid=5", { 5: "paid" }],
  // The link does not contain the document's id, so the latest payment of a document is updated.
  [
    "only the latest payment of a document if it has failed",
    "error",
    "episodeid=2&downloadid=null&type=document",
    { 7: undefined },
  ],
  [
    "only the payment of the document if it has succeeded",
    "success",
    "episodeid=null&downloadid=6&type=document",
    { 6: "paid" },
  ],
  ["no payment if it was started in another browser", "success", "type=reservation&resid=9", {}],
])("the return from the payment page updates %s", async (_, response, query, changes) => {
  const { KIV } = createClinicApp();
  const paymentKeys = { 5: "reservation/5", 6: "document/6", 7: "document/7", 8: "document/8" };
  const now = Date.now();
  // Document 7 is the newest, document 6 two seconds older and document 8 already paid. A link
  // without a document id therefore has to change 7 and leave the other two alone.
  KIV.permanentLocalStorage.set("payments_under_way", {
    "reservation/5": [{ step: "app", ownerid: 7, startedAt: now }],
    "document/7": [{ step: "app", ownerid: 7, startedAt: now }],
    "document/6": [{ step: "app", ownerid: 7, startedAt: now - 2000 }],
    "document/8": [{ step: "paid", ownerid: 7, startedAt: now - 1000 }],
  });
  await followLink(KIV, `clinic://?auth_mode=from_payment&response=${response}&alertMsg=Told&${query}&userid=7`);
  const remainingPayments = KIV.permanentLocalStorage.get("payments_under_way") ?? {};
  const steps = Object.fromEntries(
    Object.entries(paymentKeys).map(([id, key]) => [id, remainingPayments[key]?.at(-1)?.step]),
  );
  // The changes are spread last, over the steps from before: with { 5: "paid" }, payment 5 has to
  // be paid and 6, 7 and 8 unchanged.
  expect(steps).toEqual({ 5: "app", 6: "app", 7: "app", 8: "paid", ...changes });
  // A successful return for an unknown payment must not create an entry for it.
  expect(Object.keys(remainingPayments)).not.toContain("reservation/9");
});

it("the message about a failed payment is shown after the next sign-in", async () => {
  const { KIV } = createClinicApp();
  await followLink(KIV, "clinic://?auth_mode=from_payment&response=error&alertMsg=Not paid&type=reservation&resid=5");
  // The message is stored as an alert when a session is set, with the type "info" although the
  // link names no type.
  KIV.vent.trigger("session:set");
  expect(KIV.localStorage.get("alert")).toEqual({ type: "info", msg: "Not paid" });
});

describe("the return from the digital identity", () => {
  it("exchanges the token for a session", async () => {
    const { KIV, mocks } = createClinicApp();
    await followLink(KIV, "clinic://?auth_mode=from_spid&tokenid=a/b");
    // The slash in the token is encoded, so it cannot add a segment to the request's path.
    expect(mocks.ajaxRest).toHaveBeenCalledWith(expect.objectContaining({ searchPath: "token/29/a%2Fb" }));
    // The session id "S" comes from the entity data in the mocked answer, not from the link.
    expect(mocks.doLogin).toHaveBeenCalledWith({ sessionid: "S" }, null, null);
  });

  it("removes the loading mask and shows an error if there is no session", async () => {
    const showAlert = vi.fn();
    const { KIV, mocks } = createClinicApp({ ajaxRest: async () => ({ result: "ERROR" }) });
    KIV.commands.setHandler("KIV:alert", showAlert);
    await followLink(KIV, "clinic://?auth_mode=from_spid&tokenid=1");
    expect(mocks.unblockLoading).toHaveBeenCalled();
    expect(showAlert).toHaveBeenCalledOnce();
    expect(mocks.doLogin).not.toHaveBeenCalled();
  });

  it("saves the message for the first page while the app is starting", async () => {
    const { KIV } = createClinicApp({
      ajaxRest: async () => ({ result: "ERROR" }),
      currentApp: undefined,
      isStartHandlingLinks: true,
    });
    await followLink(KIV, "clinic://?auth_mode=from_spid&tokenid=1");
    // The failed exchange is reported only after the start, and through storage, because there is
    // no current app to show it in.
    KIV.trigger("start");
    await vi.runAllTimersAsync();
    expect(KIV.localStorage.get("alert")).toMatchObject({ type: "danger" });
  });
});
