import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import { StorageModel } from "../core/memory/storage.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { handleSchemaUrl } from "./deep-links.ts";

const createClinicApp = (members: Record<string, unknown> = {}) => {
  const calls = {
    changePage: vi.fn(),
    goToPrintReservation: vi.fn(),
    goToMyReservations: vi.fn(),
    doLogin: vi.fn(async () => false),
    hide: vi.fn(),
    ajaxRest: vi.fn(async () => ({ result: "OK", return: { entity_data: { sessionid: "S" } } })),
    unblockLoading: vi.fn(),
  };
  const KIV = fakeKiv({
    ...calls,
    config: {},
    isLoggedIn: () => false,
    currentApp: {},
    localStorage: createTestWindowStore(),
    permanentLocalStorage: new StorageModel({ id: "links", type: "localStorage" }),
    LM: { doLogin: calls.doLogin },
    TM: { blockLoading: vi.fn(), unblockLoading: calls.unblockLoading },
    bridge: { browserView: { hide: calls.hide } },
    ...members,
  });
  return { KIV, calls };
};

/** Opens a link. The code for links that return to the app is loaded on demand, so this waits for it. */
async function followLink(KIV: Kiv, url: string): Promise<void> {
  handleSchemaUrl(KIV, url);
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
  it("ignores other schemes", () => {
    const { KIV, calls } = createClinicApp();
    handleSchemaUrl(KIV, "other://?sessionid=1&forcePage=home");
    expect(KIV.queryStringSchemaUrl).toEqual({});
    expect(calls.doLogin).not.toHaveBeenCalled();
  });

  it("signs in and opens the page even if the sign-in fails", async () => {
    const { KIV, calls } = createClinicApp();
    await followLink(KIV, "clinic://?sessionid=1&ots_token=T&forcePage=dossier&forceRoute=dossier/x");
    expect(calls.doLogin).toHaveBeenCalledWith({ ots_token: "T" }, null, null, true, true);
    expect(calls.changePage).toHaveBeenCalledWith("dossier", "dossier/x");
  });

  it.each([{ config: undefined }, { isStartHandlingLinks: true }])(
    "leaves the sign-in and the page to the start code (%o)",
    async (state) => {
      const { KIV, calls } = createClinicApp(state);
      handleSchemaUrl(KIV, "clinic://?sessionid=1&forcePage=home");
      await vi.runAllTimersAsync();
      expect(KIV.queryStringSchemaUrl).toMatchObject({
        sessionid: "1",
        doLoginForSchemaUrl: true,
        doChangePageForSchemaUrl: true,
        automatic_login: true,
        hidden_login: true,
      });
      expect(calls.doLogin).not.toHaveBeenCalled();
      expect(calls.changePage).not.toHaveBeenCalled();
    },
  );
});

describe("return from a payment", () => {
  const link = (rest: string) => `clinic://?auth_mode=from_payment&userid=7&alertMsg=Paid+<img>&${rest}`;
  const alert = { type: "success", msg: "Paid &lt;img&gt;" };

  it("shows the paid appointment, and the cancelled ones after a failure", async () => {
    const { KIV, calls } = createClinicApp();
    await followLink(KIV, link("type=reservation&response=success&alertType=success&resid=5"));
    expect(calls.hide).toHaveBeenCalled();
    expect(calls.goToPrintReservation).toHaveBeenCalledWith("5", "7", alert, true);

    await followLink(KIV, link("type=reservation&response=error&alertType=danger fixed&resid=5"));
    expect(calls.goToMyReservations).toHaveBeenCalledWith("7", { ...alert, type: "info" }, true, true);
  });

  it.each([
    ["type=document&response=success&downloadid=3", "dossier", "dossier/user/7/documents/3/forced"],
    ["type=document&response=no&episodeid=../9", "dossier", "dossier/user/7/episodes/..%2F9"],
    ["type=request&response=success&requestid=4", "payment", "payment/request/4/userid/7/success"],
    ["type=request&response=no&requestid=4", "payment", "payment/request/4/userid/7/failed"],
  ])("%s", async (query, page, route) => {
    const { KIV, calls } = createClinicApp();
    await followLink(KIV, link(query));
    expect(calls.changePage.mock.calls[0]?.slice(0, 2)).toEqual([page, route]);
    expect(calls.changePage.mock.calls[0]?.[2]).toMatchObject({ force: true });
  });

  it.each([
    ["resid=5&userid=7&type=reservation", "Card & bank = 10% off&type=request"],
    ["episodeid=2&downloadid=3&userid=7&type=document", "&resid=5&userid=1"],
  ])("keeps the payment page's message unchanged before %s", (rest, message) => {
    const { KIV } = createClinicApp();
    const start = "auth_mode=from_payment&response=success&alertType=success";
    handleSchemaUrl(KIV, `clinic://?${start}&alertMsg=${message}&${rest}`);
    expect(KIV.queryStringSchemaUrl).toEqual({
      ...Object.fromEntries(new URLSearchParams(`${start}&${rest}`)),
      alertMsg: message,
    });
  });

  it("opens the page with the message after the phone has restarted the app", async () => {
    const { KIV, calls } = createClinicApp({ config: undefined });
    await followLink(KIV, link("type=reservation&response=success&alertType=success&resid=5"));
    expect(calls.goToPrintReservation).not.toHaveBeenCalled();
    KIV.trigger("start");
    await vi.runAllTimersAsync();
    expect(calls.goToPrintReservation).toHaveBeenCalledWith("5", "7", alert, true);
  });
});

it.each([
  ["an appointment that was not paid", "error", "type=reservation&resid=5", { 5: undefined }],
  ["an appointment that was paid", "success", "type=reservation&resid=5", { 5: "paid" }],
  // The link does not contain the document's id, so it is the latest document.
  ["a document that was not paid", "error", "episodeid=2&downloadid=null&type=document", { 7: undefined }],
  ["a document that was paid", "success", "episodeid=null&downloadid=6&type=document", { 6: "paid" }],
  ["a payment that was not started in this browser", "success", "type=reservation&resid=9", {}],
])("the return from %s updates only that payment", async (_, response, subjectName, changes) => {
  const { KIV } = createClinicApp();
  const documentKeys = { 5: "reservation/5", 6: "document/6", 7: "document/7", 8: "document/8" };
  const at = Date.now();
  KIV.permanentLocalStorage.set("payments_under_way", {
    "reservation/5": [{ step: "app", ownerid: 7, startedAt: at }],
    "document/7": [{ step: "app", ownerid: 7, startedAt: at }],
    "document/6": [{ step: "app", ownerid: 7, startedAt: at - 2000 }],
    "document/8": [{ step: "paid", ownerid: 7, startedAt: at - 1000 }],
  });
  await followLink(KIV, `clinic://?auth_mode=from_payment&response=${response}&alertMsg=Told&${subjectName}&userid=7`);
  const remainingPayments = KIV.permanentLocalStorage.get("payments_under_way") ?? {};
  const attemptKinds = Object.fromEntries(
    Object.entries(documentKeys).map(([id, key]) => [id, remainingPayments[key]?.at(-1)?.step]),
  );
  expect(attemptKinds).toEqual({ 5: "app", 6: "app", 7: "app", 8: "paid", ...changes });
  expect(Object.keys(remainingPayments)).not.toContain("reservation/9");
});

it("a failed payment is shown after the next sign-in", async () => {
  const { KIV } = createClinicApp();
  await followLink(KIV, "clinic://?auth_mode=from_payment&response=error&alertMsg=Not paid&type=reservation&resid=5");
  KIV.vent.trigger("session:set");
  expect(KIV.localStorage.get("alert")).toEqual({ type: "info", msg: "Not paid" });
});

describe("return from the digital identity", () => {
  it("exchanges the token for a session", async () => {
    const { KIV, calls } = createClinicApp();
    await followLink(KIV, "clinic://?auth_mode=from_spid&tokenid=a/b");
    expect(calls.ajaxRest).toHaveBeenCalledWith(expect.objectContaining({ searchPath: "token/29/a%2Fb" }));
    expect(calls.doLogin).toHaveBeenCalledWith({ sessionid: "S" }, null, null);
  });

  it("removes the loading mask and shows an error if there is no session", async () => {
    const danger = vi.fn();
    const { KIV, calls } = createClinicApp({ ajaxRest: async () => ({ result: "ERROR" }) });
    KIV.commands.setHandler("KIV:alert", danger);
    await followLink(KIV, "clinic://?auth_mode=from_spid&tokenid=1");
    expect(calls.unblockLoading).toHaveBeenCalled();
    expect(danger).toHaveBeenCalledOnce();
    expect(calls.doLogin).not.toHaveBeenCalled();
  });

  it("saves the message for the first page while the app is starting", async () => {
    const { KIV } = createClinicApp({
      ajaxRest: async () => ({ result: "ERROR" }),
      currentApp: undefined,
      isStartHandlingLinks: true,
    });
    await followLink(KIV, "clinic://?auth_mode=from_spid&tokenid=1");
    KIV.trigger("start");
    await vi.runAllTimersAsync();
    expect(KIV.localStorage.get("alert")).toMatchObject({ type: "danger" });
  });
});
