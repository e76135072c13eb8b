import type { Kiv } from "../../core/kiv.ts";
import { certain } from "../../core/requests/requests.ts";
import { loadConfiguredScript, type ProviderScript } from "../../services/provider-script.ts";

/** What the app uses of the voice-call provider's script. */
export interface VoiceCall {
  status: string;
  hangUp(): void;
  /** Refuses or drops a call that nobody has answered yet. */
  reject(): void;
}

export interface VoiceConversation {
  /** The person at this computer. */
  self: { setMuted(muted: boolean): void };
}

export interface VoiceSession {
  /** Asks the provider's server to call; rejects when it cannot, or when the browser gives no microphone. */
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

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    voiceCallScript: ProviderScript;
  }
}

/** A new client for each call, logged in. */
export async function openVoiceSession(KIV: Kiv, token: string): Promise<VoiceSession> {
  if (!window.KivVoiceClient) {
    await KIV.retryLoad(() => loadConfiguredScript(KIV, KIV.config.getInstanceConfig("voiceCallScript")));
  }
  if (!window.KivVoiceClient) throw new Error("The provider's script holds no client");
  return new window.KivVoiceClient().logIn(token);
}

/** The token with which the provider lets this person call. */
export async function requestCallToken(KIV: Kiv): Promise<string> {
  const answer = await KIV.ajaxRest<string>({
    searchPath: "voice/_jwt",
    ajax: { options: { method: "POST" } },
    ...certain,
  });
  if (answer.result !== "OK" || !answer.return) throw new Error(answer.msg);
  return answer.return;
}
