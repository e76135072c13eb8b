import type { Kiv } from "../../core/kiv.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../core/requests/requests.ts";
import { getPageGlobals } from "../../core/start/globals.ts";
import { loadConfiguredScript } from "../../services/external-script.ts";

/** A call in the call provider's script. This file declares only what the app uses of that script. */
export interface VoiceCall {
  status: string;
  hangUp(): void;
  /** Rejects or cancels a call that was not answered yet. */
  reject(): void;
}

export interface VoiceConversation {
  /** The user who calls. */
  self: { setMuted(muted: boolean): void };
}

export interface VoiceSession {
  /**
   * Asks the provider's server to start a call. Rejects if that fails, or if the browser does not permit the
   * microphone.
   */
  requestCall(request: string): Promise<void>;
  onJoined(listener: (conversation: VoiceConversation, call: VoiceCall) => void): void;
  onStatus(listener: (call: VoiceCall) => void): void;
}

interface VoiceClient {
  logIn(token: string): Promise<VoiceSession>;
}

declare global {
  interface Window {
    KivVoiceClient?: new () => VoiceClient;
  }
}

/** Creates a new client for a call and logs it in. Loads the provider's script first, if necessary. */
export async function createVoiceSession(KIV: Kiv, token: string): Promise<VoiceSession> {
  if (!window.KivVoiceClient) {
    await KIV.retryLoad(() => loadConfiguredScript(KIV, getPageGlobals().voiceCallScript));
  }
  if (!window.KivVoiceClient) throw new Error("The provider's script holds no client");
  return new window.KivVoiceClient().logIn(token);
}

/** Fetches the token that permits this user to call through the provider. */
export async function fetchCallToken(KIV: Kiv): Promise<string> {
  const response = await KIV.ajaxRest<string>({
    searchPath: "voice/_jwt",
    ajax: { options: { method: "POST" } },
    ...ALWAYS_SETTLE_OPTIONS,
  });
  if (response.result !== "OK" || !response.return) throw new Error(response.msg);
  return response.return;
}
