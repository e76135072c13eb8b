import type { Browser } from "playwright-core";
import { createRenderTimerScript } from "./render-timer.ts";

/** The part of a devtools session that `emulateSlowPhone` needs. */
interface DevtoolsSession {
  send(method: "Network.emulateNetworkConditions", line: typeof slowConnection): Promise<unknown>;
  send(method: "Emulation.setCPUThrottlingRate", speed: { rate: number }): Promise<unknown>;
}

const slowConnection = {
  latency: 150,
  downloadThroughput: 1_600_000 / 8,
  uploadThroughput: 750_000 / 8,
  offline: false,
};

/**
 * Slows the page's connection and processor down to those of a phone. `slowdown` is the result of
 * `measureCpuThrottlingRate` for the phone.
 */
export async function emulateSlowPhone(session: DevtoolsSession, slowdown: number): Promise<void> {
  await session.send("Network.emulateNetworkConditions", slowConnection);
  await session.send("Emulation.setCPUThrottlingRate", { rate: slowdown });
}

interface DevtoolsMessage {
  id?: number;
  method?: string;
  params?: { encodedDataLength?: number };
  result?: { result?: { value?: unknown } };
}

/**
 * Opens a URL on a slow phone with an empty cache. Returns the time until the element is painted, and the number of
 * loaded bytes. `slowdown` is the result of `measureCpuThrottlingRate` for the phone. Uses plain devtools messages,
 * because the test library's own instrumentation would cost the phone half a second.
 */
export async function measureLoadOnSlowPhone(
  browser: Browser,
  url: string,
  selector: string,
  slowdown: number,
): Promise<{ time: number; bytes: number }> {
  const devtools = await browser.newBrowserCDPSession();
  const { browserContextId } = await devtools.send("Target.createBrowserContext");
  const size = { width: 360, height: 740 };
  const { targetId } = await devtools.send("Target.createTarget", { url: "about:blank", browserContextId, ...size });
  const { sessionId } = await devtools.send("Target.attachToTarget", { targetId });

  let bytes = 0;
  const responseHandlers: ((message: DevtoolsMessage) => void)[] = [];
  devtools.on("Target.receivedMessageFromTarget", (event) => {
    const message: DevtoolsMessage = JSON.parse(event.message);
    if (message.id !== undefined) responseHandlers[message.id]?.(message);
    else if (message.method === "Network.loadingFinished") bytes += message.params?.encodedDataLength ?? 0;
  });
  const send = async (method: string, params = {}) => {
    const response = new Promise<DevtoolsMessage>((resolve) => responseHandlers.push(resolve));
    const message = JSON.stringify({ id: responseHandlers.length - 1, method, params });
    await devtools.send("Target.sendMessageToTarget", { sessionId, message });
    return response;
  };

  await send("Network.enable");
  await emulateSlowPhone({ send }, slowdown);
  await send("Page.enable");
  await send("Page.addScriptToEvaluateOnNewDocument", { source: createRenderTimerScript(selector) });
  await send("Page.navigate", { url });
  const { result } = await send("Runtime.evaluate", { expression: "firstRenderTime", awaitPromise: true });
  await devtools.send("Target.disposeBrowserContext", { browserContextId });
  await devtools.detach();
  return { time: Number(result?.result?.value), bytes };
}
