/*
 * Tests the life of a call from start to hang-up, restart and timeout, without a real provider.
 * The fake `Client` adds an entry to `clients` at each login. Through it a test plays the
 * provider: it reports a status or joins the conversation, then checks the store or the mocks. The
 * last test covers a widget whose code cannot be loaded.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { widgetMembers } from "../../core/page/widgets.ts";
import { fakeKiv } from "../../core/testing.ts";
import { hangUpCall, restartCall, startCall, toggleMute } from "./calling.ts";
import type { VoiceCall, VoiceConversation } from "./client.ts";
import { createVoipStore } from "./store.ts";

/** The provider's client, one for each attempt. */
const clients: { request?: string; report: (status: string) => VoiceCall; join: () => VoiceConversation }[] = [];
/**
 * The answer to each `ajaxRest` call. A test replaces it to make the next attempt fail or succeed.
 */
let token: object;

/**
 * Stands in for the provider's client. Until the tested code registers its listeners, reports go
 * to functions that do nothing.
 */
class Client {
  async logIn() {
    let tell = (_: VoiceCall) => {};
    let join = (_: VoiceConversation, __: VoiceCall) => {};
    // One object for the whole attempt. `report` changes its status and returns it, so the mocks
    // keep their counts.
    const call: VoiceCall = { status: "started", hangUp: vi.fn(), reject: vi.fn() };
    const own: (typeof clients)[number] = {
      report(status) {
        call.status = status;
        tell(call);
        return call;
      },
      join() {
        const conversation = { self: { setMuted: vi.fn() } };
        join(conversation, call);
        return conversation;
      },
    };
    clients.push(own);
    return {
      onStatus: (listener: typeof tell) => {
        tell = listener;
      },
      onJoined: (listener: typeof join) => {
        join = listener;
      },
      requestCall: async (request: string) => {
        own.request = request;
      },
    };
  }
}

/**
 * Creates a page and a store for one test. With a `resid` of 7 the call's reference is "demo#7",
 * without one it is just "demo".
 */
const open = (resid = "") => {
  const KIV = fakeKiv({
    log: vi.fn(),
    environment: "production",
    getDbName: () => "demo",
    ajaxRest: async () => token,
  });
  Object.assign(KIV, widgetMembers(KIV, {}));
  KIV.initGlobalVoipObject();
  return { KIV, store: createVoipStore({ resid, memberid: "42", name: "Anna" }) };
};
const latest = () => clients.at(-1) as (typeof clients)[number];

beforeEach(() => {
  // Emptied in place, because the fake client and `latest` refer to this same array.
  clients.length = 0;
  token = { result: "OK", return: "t" };
  window.KivVoiceClient = Client as never;
});
afterEach(() => void vi.useRealTimers());

test("only the latest attempt is listened to, and stays muted when it was", async () => {
  const { KIV, store } = open("7");
  await store.dispatch(startCall(KIV));
  const [first] = clients;
  expect(JSON.parse(first?.request ?? "")).toEqual({ memberid: "42", client_ref: "demo#7" });
  first?.report("ringing");
  store.dispatch(toggleMute(KIV));
  first?.report("busy");

  await store.dispatch(restartCall(KIV));
  const conversation = latest().join();
  // The mute was set during the first attempt, so the second conversation has to be muted as soon
  // as it is joined.
  expect(conversation.self.setMuted).toHaveBeenCalledWith(true);
  latest().report("answered");
  // A late report from the abandoned first attempt must not end the second call.
  first?.report("completed");
  expect(store.getState().callState).toBe("answered");
  store.dispatch(hangUpCall(KIV));
  expect(latest().report("answered").hangUp).toHaveBeenCalledOnce();
});

test("hanging up before an answer shows at once and drops the call", async () => {
  const { KIV, store } = open();
  await store.dispatch(startCall(KIV));
  expect(JSON.parse(latest().request ?? "").client_ref).toBe("demo");
  const call = latest().report("ringing");
  store.dispatch(hangUpCall(KIV));
  expect(store.getState().callState).toBe("unanswered");
  expect(call.reject).toHaveBeenCalledOnce();
  // The provider's own report about the dropped call arrives later and must not replace the state
  // already shown.
  latest().report("rejected");
  expect(store.getState().callState).toBe("unanswered");
});

test("a call that cannot start, or of which nothing is heard, can be tried again", async () => {
  // Has to come before the call starts, so that its timers are fake ones too.
  vi.useFakeTimers();
  const { KIV, store } = open();
  token = { result: "ERROR", msg: "No" };
  await store.dispatch(startCall(KIV));
  expect(store.getState().callState).toBe("failed");
  token = { result: "OK", return: "t" };
  await store.dispatch(restartCall(KIV));
  // Null means that the earlier failure is cleared and no status has been reported yet.
  expect(store.getState().callState).toBeNull();
  latest().report("started");
  vi.advanceTimersByTime(60_000);
  expect(store.getState().callState).toBe("timeout");
});

test("whoever wanted to call hears that the widget did not load", async () => {
  const alert = vi.fn();
  // `retryLoad` runs the load just once here, so the failure shows without waiting for further
  // attempts.
  const KIV = fakeKiv({ log: vi.fn(), retryLoad: (load: () => unknown) => load() });
  KIV.commands.setHandlers({ "KIV:alert": alert });
  const { loadVoipWidget } = widgetMembers(KIV, { loadVoipWidget: () => Promise.reject(new Error("offline")) });
  const cleanup = vi.fn();
  // The promise must resolve although loading fails. A rejection would end the test here.
  await loadVoipWidget("", "42", "Anna", cleanup);
  expect([cleanup.mock.calls.length, alert.mock.calls.length]).toEqual([1, 1]);
});
