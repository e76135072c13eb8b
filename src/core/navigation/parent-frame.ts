import { parseUrl } from "../../utilities/parse-url.ts";
import type { Kiv } from "../kiv.ts";
import { saveReturnRoute } from "./return-route.ts";

/** The messages that the app sends to its parent page. */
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

/** Commands that the parent page runs as a script. */
export interface ParentPageCommands {
  /** Lets the frame scroll. Call this before another site's page is shown in it. */
  allowFrameScrolling(): void;
  /** Opens the URL in place of the parent page. */
  goTo(url: string): void;
  handleIdleExpiration(expiry: unknown): void;
  handleLogout(isIdle: boolean): void;
}

export interface ParentFrameMembers {
  getParentLocation(): string | undefined;
  /**
   * The origin of the parent page, or the app's own origin outside a frame. The app exchanges messages only with this
   * origin.
   */
  getParentOrigin(): string | undefined;
  sendMessageToParentFrame(message: ParentFrameMessage): void;
  /** Starts to listen for messages from the parent page. */
  getMessageFromParentFrame(): void;
  parentPage: ParentPageCommands;
}

/**
 * Returns the parent page's URL, or undefined if the app is not in a frame. After an external sign-in the app may have
 * left the frame, although its URL still contains `parent_location`.
 */
export const getParentPageUrl = (KIV: Kiv): string | undefined =>
  window.parent === window ? undefined : KIV.getParentLocation();

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** Escapes a text so that it cannot end the literal, the line or the script around it. */
function createScriptLiteral(text: string): string {
  return JSON.stringify(text).replace(
    /[<\u2028\u2029]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
}

const FRAME_ELEMENT_EXPRESSION = 'document.getElementById("kiv_iframe")';

/** Builds the scripts that the parent page runs. Values from outside are escaped or converted to numbers. */
export const parentPageScripts = {
  allowFrameScrolling: () => `${FRAME_ELEMENT_EXPRESSION}.setAttribute("scrolling", "yes");`,
  goTo: (url: string) => `window.location = ${createScriptLiteral(url)};`,
  handleIdleExpiration: (expiry: unknown) =>
    `window.handleIdleExpiration(${Number.parseInt(String(expiry), 10) || 0});`,
  handleLogout: (isIdle: boolean) => `window.handleLogout(${isIdle});`,
};

function parseMessage(data: unknown): unknown {
  try {
    return JSON.parse(String(data));
  } catch {
    return undefined;
  }
}

/** Removes the URLs to which a request is sent. Otherwise another page could redirect the patient's data. */
function removeRequestUrls(data: Record<string, unknown>): Record<string, unknown> {
  const { app_request_url: _, ...otherFields } = data;
  if (!isRecord(otherFields.kivBookabilityOptions)) return otherFields;
  const { deferredTarget: _target, app_request_url: _url, ...options } = otherFields.kivBookabilityOptions;
  return { ...otherFields, kivBookabilityOptions: options };
}

export function createParentFrameMembers(KIV: Kiv): ParentFrameMembers {
  const isFramed = () => window.parent !== window;

  const getParentLocation = () => KIV.querystring.parent_location;

  const getParentOrigin = () => {
    // Older versions of Firefox only know the referrer, which is the app itself after the app has reloaded its page.
    const getFramingUrl = () => location.ancestorOrigins?.[0] ?? document.referrer;
    return parseUrl(getParentLocation() || (isFramed() ? getFramingUrl() : location.href))?.origin;
  };

  const sendMessageToParentFrame = (message: ParentFrameMessage) => {
    const origin = getParentOrigin();
    if (!origin || !isFramed()) return;
    try {
      window.parent.postMessage(JSON.stringify(message), origin);
    } catch {
      // Ignores the failure, because the app also works without the parent page.
    }
  };

  const runScript = (value: string, resp?: unknown) => sendMessageToParentFrame({ fn: "evalFunction", value, resp });

  const handleMessage = ({ data, origin, source }: MessageEvent) => {
    if (!isFramed() || source !== window.parent || origin !== getParentOrigin()) return;
    const message = parseMessage(data);
    if (!isRecord(message) || message.fn !== "deferredFlow" || !isRecord(message.data)) return;
    KIV.localStorage.set("deferredObject", removeRequestUrls(message.data));
    saveReturnRoute(KIV, { page: "availabilities", route: "deferred" });
  };

  return {
    getParentLocation,
    getParentOrigin,
    sendMessageToParentFrame,
    getMessageFromParentFrame: () => window.addEventListener("message", handleMessage),
    parentPage: {
      allowFrameScrolling: () => runScript(parentPageScripts.allowFrameScrolling()),
      goTo: (url) => runScript(parentPageScripts.goTo(url)),
      handleIdleExpiration: (expiry) => runScript(parentPageScripts.handleIdleExpiration(expiry)),
      handleLogout: (isIdle) => runScript(parentPageScripts.handleLogout(isIdle)),
    },
  };
}
