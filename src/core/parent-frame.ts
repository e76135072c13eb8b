import type { Kiv } from "./kiv.ts";

/** What the app tells the page that embeds it. */
export type ParentFrameMessage =
  | { fn: "updateIframeKivHeight"; value: number }
  | { fn: "evalFunction"; value: string; resp?: unknown }
  | { fn: "closeKivLauncher" }
  | { fn: "kivLauncher-hideLoader" }
  | { fn: "kivLauncher-updateRoute"; route: string }
  | {
      fn: "localStorage";
      method: "setItem" | "getItem" | "removeItem" | "removeItemByRegExp";
      key: string;
      value?: string;
      id: number;
    };

/** Requests that the embedding page carries out by running a script; each is written here and nowhere else. */
export interface EmbeddingPage {
  /** Loads the app's frame again. */
  reloadFrame(): void;
  /** Lets the frame scroll, for a foreign page that is about to fill it. */
  allowFrameScrolling(): void;
  /** Leaves the embedding page for the address. */
  goTo(address: string): void;
  /** Runs the clinic's own script with the booking's answer as `resp`. */
  runBookingCallback(script: string, answer: unknown): void;
  handleIdleExpiration(expiry: unknown): void;
  handleLogout(isIdle: boolean): void;
}

export interface ParentFrameMembers {
  getParentLocation(): string | undefined;
  /** Origin of the embedding page, the only one that the app talks and listens to. */
  getParentOrigin(): string | undefined;
  sendMessageToParentFrame(message: ParentFrameMessage): void;
  /** Begins to listen to the embedding page. */
  getMessageFromParentFrame(): void;
  embeddingPage: EmbeddingPage;
}

export declare function parentFrameMembers(KIV: Kiv): ParentFrameMembers;
