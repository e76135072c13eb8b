/*
 * Runs the call thunks against a fake provider, then checks who may call and what happens if the
 * widget does not load. Each login of `Client` adds an entry to `clients`, through which a test
 * reports statuses or joins a conversation, so an outdated attempt can still report. The list, the
 * token response and the client on `window` are shared and set again before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createLazyWidgetMembers } from "../../core/page/widgets.ts";
import { getPageGlobals } from "../../core/start/globals.ts";
import { fakeKiv } from "../../core/testing.ts";
import { canCallPatients } from "../../staff/voip-call.ts";
import { createVoipStore } from "./store.ts";
import { hangUpCall, restartCall, startCall, toggleMute } from "./voice-call.ts";
import type { VoiceCall, VoiceConversation } from "./voice-client.ts";

/** Fake clients of the call provider, one for each attempt to call. */
const clients: { request?: string; reportStatus: (status: string) => VoiceCall; join: () => VoiceConversation }[] = [];
let tokenResponse: object;

class Client {
  async logIn() {
    // Both do nothing until `startCall` registers its listeners, so a status reported before that
    // would be lost.
    let notifyStatus = (_: VoiceCall) => {};
    let notifyJoined = (_: VoiceConversation, __: VoiceCall) => {};
    // One call object serves a client for its whole life and only its status changes, so the mocks
    // count calls across all reports.
    const call: VoiceCall = { status: "started", hangUp: vi.fn(), reject: vi.fn() };
    const client: (typeof clients)[number] = {
      reportStatus(status) {
        call.status = status;
        notifyStatus(call);
        return call;
      },
      join() {
        const conversation = { self: { setMuted: vi.fn() } };
        notifyJoined(conversation, call);
        return conversation;
      },
    };
    clients.push(client);
    return {
      onStatus: (listener: typeof notifyStatus) => {
        notifyStatus = listener;
      },
      onJoined: (listener: typeof notifyJoined) => {
        notifyJoined = listener;
      },
      requestCall: async (request: string) => {
        client.request = request;
      },
    };
  }
}

const createCallPage = (resid = "") => {
  const KIV = fakeKiv({
    log: vi.fn(),
    environment: "production",
    getDbName: () => "demo",
    ajaxRest: async () => tokenResponse,
  });
  // The call object must exist before a call starts, because the listeners in `startCall` treat a
  // call as given up while `KIV.VoipWidget` is missing.
  Object.assign(KIV, createLazyWidgetMembers(KIV, {}));
  KIV.initGlobalVoipObject();
  return { KIV, store: createVoipStore({ resid, memberid: "42", name: "Anna" }) };
};
const getLatestClient = () => clients.at(-1) as (typeof clients)[number];

beforeEach(() => {
  clients.length = 0;
  tokenResponse = { result: "OK", return: "t" };
  // With a client already on `window`, `createVoiceSession` skips loading the provider's script.
  window.KivVoiceClient = Client as never;
});
afterEach(() => void vi.useRealTimers());

test("ignores reports of earlier attempts, and keeps the microphone muted after a restart", async () => {
  const { KIV, store } = createCallPage("7");
  await store.dispatch(startCall(KIV));
  const [firstClient] = clients;
  expect(JSON.parse(firstClient?.request ?? "")).toEqual({ memberid: "42", client_ref: "demo#7" });
  firstClient?.reportStatus("ringing");
  // No conversation has been joined yet, so this changes only the store. `onJoined` reads the
  // value from there later.
  store.dispatch(toggleMute(KIV));
  firstClient?.reportStatus("busy");

  await store.dispatch(restartCall(KIV));
  const conversation = getLatestClient().join();
  expect(conversation.self.setMuted).toHaveBeenCalledWith(true);
  getLatestClient().reportStatus("answered");
  // The restart replaced the symbol of the first attempt, so this report must not overwrite
  // "answered".
  firstClient?.reportStatus("completed");
  expect(store.getState().callState).toBe("answered");
  store.dispatch(hangUpCall(KIV));
  // The report here serves to get the call object. Its status equals the stored one, so nothing is
  // dispatched, and the single `hangUp` comes from `hangUpCall`.
  expect(getLatestClient().reportStatus("answered").hangUp).toHaveBeenCalledOnce();
});

test("shows the call as unanswered at once if staff hang up while it rings", async () => {
  const { KIV, store } = createCallPage();
  await store.dispatch(startCall(KIV));
  expect(JSON.parse(getLatestClient().request ?? "").client_ref).toBe("demo");
  const call = getLatestClient().reportStatus("ringing");
  store.dispatch(hangUpCall(KIV));
  expect(store.getState().callState).toBe("unanswered");
  expect(call.reject).toHaveBeenCalledOnce();
  // Hanging up has already cleared the latest attempt, so this late report leaves "unanswered" in
  // place.
  getLatestClient().reportStatus("rejected");
  expect(store.getState().callState).toBe("unanswered");
});

test("offers a retry if a call fails to start or the provider does not respond", async () => {
  // The fake clock has to be in place before `startCall` sets its timer.
  vi.useFakeTimers();
  const { KIV, store } = createCallPage();
  // `fetchCallToken` throws on this answer, so the attempt fails before any client is created.
  tokenResponse = { result: "ERROR", msg: "No" };
  await store.dispatch(startCall(KIV));
  expect(store.getState().callState).toBe("failed");
  tokenResponse = { result: "OK", return: "t" };
  await store.dispatch(restartCall(KIV));
  expect(store.getState().callState).toBeNull();
  getLatestClient().reportStatus("started");
  // 60 seconds is past the limit of 45, and "started" is one of the two states in which the timer
  // gives up.
  vi.advanceTimersByTime(60_000);
  expect(store.getState().callState).toBe("timeout");
});

test("only staff with the permission can call patients, and only if the page contains a call service", () => {
  const canCall = (permission: unknown) => canCallPatients(fakeKiv({ getLoggedUserDataField: () => permission }));
  // The permission alone is not enough: the page names no script yet. This check has to come
  // before the next line, which changes the shared page globals.
  expect(canCall(1)).toBe(false);
  getPageGlobals().voiceCallScript = { src: "https://calls.example/client.js" };
  expect([canCall(1), canCall(0)]).toEqual([true, false]);
});

test("shows an alert if the widget cannot be loaded", async () => {
  const alert = vi.fn();
  const KIV = fakeKiv({ log: vi.fn(), retryLoad: (load: () => unknown) => load() });
  KIV.commands.setHandlers({ "KIV:alert": alert });
  const { loadVoipWidget } = createLazyWidgetMembers(KIV, {
    // The fake `retryLoad` runs the loader just once, so this rejection is final, and cleanup and
    // alert are each expected once.
    loadVoipWidget: () => Promise.reject(new Error("offline")),
  });
  const cleanup = vi.fn();
  await loadVoipWidget("", "42", "Anna", cleanup);
  expect([cleanup.mock.calls.length, alert.mock.calls.length]).toEqual([1, 1]);
});
