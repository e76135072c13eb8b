import { parseAddress } from "../../utilities/web-address.ts";
import type { Kiv } from "../kiv.ts";
import { setWayBack } from "./way-back.ts";

/** What the app tells the page that embeds it. */
export type ParentFrameMessage =
  | { fn: "updateIframeKivHeight"; value: number }
  | { fn: "evalFunction"; value: string; resp?: unknown }
  | { fn: "addReservationCallback"; resp: object }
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

/** Requests that the embedding page carries out by running a script. */
export interface EmbeddingPage {
  /** Lets the frame scroll, for a foreign page that is about to fill it. */
  allowFrameScrolling(): void;
  /** Leaves the embedding page for the address. */
  goTo(address: string): void;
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

/** The address of the page around the app. After a sign-on elsewhere the app may stand alone, and still name it. */
export const pageAround = (KIV: Kiv): string | undefined =>
  window.parent === window ? undefined : KIV.getParentLocation();

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** Written so that no character of the text can end the literal, the script or the line that it stands in. */
function scriptLiteral(text: string): string {
  return JSON.stringify(text).replace(
    /[<\u2028\u2029]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
}

const frame = 'document.getElementById("kiv_iframe")';

/** The script texts that embedding pages run; every value from outside goes in as a literal. */
export const frameScripts = {
  allowFrameScrolling: () => `${frame}.setAttribute("scrolling", "yes");`,
  goTo: (address: string) => `window.location = ${scriptLiteral(address)};`,
  handleIdleExpiration: (expiry: unknown) =>
    `window.handleIdleExpiration(${Number.parseInt(String(expiry), 10) || 0});`,
  handleLogout: (isIdle: boolean) => `window.handleLogout(${isIdle});`,
};

function parse(data: unknown): unknown {
  try {
    return JSON.parse(String(data));
  } catch {
    return undefined;
  }
}

/** The patient's data is posted to the target of a deferred request, so another page must not choose it. */
function withoutTargets(data: Record<string, unknown>): Record<string, unknown> {
  const { app_request_url: _, ...kept } = data;
  if (!isRecord(kept.kivBookabilityOptions)) return kept;
  const { deferredTarget: _target, app_request_url: _url, ...options } = kept.kivBookabilityOptions;
  return { ...kept, kivBookabilityOptions: options };
}

export function parentFrameMembers(KIV: Kiv): ParentFrameMembers {
  const isFramed = () => window.parent !== window;

  const getParentLocation = () => KIV.querystring.parent_location;

  const getParentOrigin = () => {
    const address = getParentLocation() || (isFramed() ? document.referrer : location.href);
    return parseAddress(address)?.origin;
  };

  const sendMessageToParentFrame = (message: ParentFrameMessage) => {
    const origin = getParentOrigin();
    if (!origin || !isFramed()) return;
    try {
      window.parent.postMessage(JSON.stringify(message), origin);
    } catch {
      // The embedding page only adds comfort; the app works without it.
    }
  };

  const run = (value: string, resp?: unknown) => sendMessageToParentFrame({ fn: "evalFunction", value, resp });

  const receive = ({ data, origin, source }: MessageEvent) => {
    if (!isFramed() || source !== window.parent || origin !== getParentOrigin()) return;
    const message = parse(data);
    if (!isRecord(message) || message.fn !== "deferredFlow" || !isRecord(message.data)) return;
    KIV.localStorage.set("deferredObject", withoutTargets(message.data));
    setWayBack(KIV, { page: "availabilities", route: "deferred" });
  };

  return {
    getParentLocation,
    getParentOrigin,
    sendMessageToParentFrame,
    getMessageFromParentFrame: () => window.addEventListener("message", receive),
    embeddingPage: {
      allowFrameScrolling: () => run(frameScripts.allowFrameScrolling()),
      goTo: (address) => run(frameScripts.goTo(address)),
      handleIdleExpiration: (expiry) => run(frameScripts.handleIdleExpiration(expiry)),
      handleLogout: (isIdle) => run(frameScripts.handleLogout(isIdle)),
    },
  };
}
