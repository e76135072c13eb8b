import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createLazyWidgetMembers } from "../../core/page/widgets.ts";
import { fakeKiv } from "../../core/testing.ts";
import { createVoipStore } from "./store.ts";
import { hangUpCall, restartCall, startCall, toggleMute } from "./voice-call.ts";
import type { VoiceCall, VoiceConversation } from "./voice-client.ts";

/** Fake clients of the call provider, one for each attempt to call. */
const clients: { request?: string; report: (status: string) => VoiceCall; join: () => VoiceConversation }[] = [];
let token: object;

class Client {
  async logIn() {
    let notifyStatus = (_: VoiceCall) => {};
    let notifyJoined = (_: VoiceConversation, __: VoiceCall) => {};
    const call: VoiceCall = { status: "started", hangUp: vi.fn(), reject: vi.fn() };
    const client: (typeof clients)[number] = {
      report(status) {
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

const open = (resid = "") => {
  const KIV = fakeKiv({
    log: vi.fn(),
    environment: "production",
    getDbName: () => "demo",
    ajaxRest: async () => token,
  });
  Object.assign(KIV, createLazyWidgetMembers(KIV, {}));
  KIV.initGlobalVoipObject();
  return { KIV, store: createVoipStore({ resid, memberid: "42", name: "Anna" }) };
};
const getLatestClient = () => clients.at(-1) as (typeof clients)[number];

beforeEach(() => {
  clients.length = 0;
  token = { result: "OK", return: "t" };
  window.KivVoiceClient = Client as never;
});
afterEach(() => void vi.useRealTimers());

test("ignores reports of earlier attempts, and keeps the microphone muted after a restart", async () => {
  const { KIV, store } = open("7");
  await store.dispatch(startCall(KIV));
  const [firstClient] = clients;
  expect(JSON.parse(firstClient?.request ?? "")).toEqual({ memberid: "42", client_ref: "demo#7" });
  firstClient?.report("ringing");
  store.dispatch(toggleMute(KIV));
  firstClient?.report("busy");

  await store.dispatch(restartCall(KIV));
  const conversation = getLatestClient().join();
  expect(conversation.self.setMuted).toHaveBeenCalledWith(true);
  getLatestClient().report("answered");
  firstClient?.report("completed");
  expect(store.getState().callState).toBe("answered");
  store.dispatch(hangUpCall(KIV));
  expect(getLatestClient().report("answered").hangUp).toHaveBeenCalledOnce();
});

test("shows the call as unanswered at once if staff hang up while it rings", async () => {
  const { KIV, store } = open();
  await store.dispatch(startCall(KIV));
  expect(JSON.parse(getLatestClient().request ?? "").client_ref).toBe("demo");
  const call = getLatestClient().report("ringing");
  store.dispatch(hangUpCall(KIV));
  expect(store.getState().callState).toBe("unanswered");
  expect(call.reject).toHaveBeenCalledOnce();
  getLatestClient().report("rejected");
  expect(store.getState().callState).toBe("unanswered");
});

test("offers a retry if a call fails to start or the provider does not respond", async () => {
  vi.useFakeTimers();
  const { KIV, store } = open();
  token = { result: "ERROR", msg: "No" };
  await store.dispatch(startCall(KIV));
  expect(store.getState().callState).toBe("failed");
  token = { result: "OK", return: "t" };
  await store.dispatch(restartCall(KIV));
  expect(store.getState().callState).toBeNull();
  getLatestClient().report("started");
  vi.advanceTimersByTime(60_000);
  expect(store.getState().callState).toBe("timeout");
});

test("shows an alert if the widget cannot be loaded", async () => {
  const alert = vi.fn();
  const KIV = fakeKiv({ log: vi.fn(), retryLoad: (load: () => unknown) => load() });
  KIV.commands.setHandlers({ "KIV:alert": alert });
  const { loadVoipWidget } = createLazyWidgetMembers(KIV, {
    loadVoipWidget: () => Promise.reject(new Error("offline")),
  });
  const cleanup = vi.fn();
  await loadVoipWidget("", "42", "Anna", cleanup);
  expect([cleanup.mock.calls.length, alert.mock.calls.length]).toEqual([1, 1]);
});
