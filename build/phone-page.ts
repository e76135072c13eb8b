import type { Browser } from "playwright-core";
import { noteFirstDrawn } from "./first-drawn.ts";

/** The part of a developer's session that the page needs. */
interface Session {
  send(method: "Network.emulateNetworkConditions", line: typeof slowLine): Promise<unknown>;
  send(method: "Emulation.setCPUThrottlingRate", speed: { rate: number }): Promise<unknown>;
}

const slowLine = { latency: 150, downloadThroughput: 1_600_000 / 8, uploadThroughput: 750_000 / 8, offline: false };

/** Gives the page a phone's line and speed. */
export async function slowDown(session: Session): Promise<void> {
  await session.send("Network.emulateNetworkConditions", slowLine);
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
}

interface Message {
  id?: number;
  method?: string;
  params?: { encodedDataLength?: number };
  result?: { result?: { value?: unknown } };
}

/**
 * From the tap on a link on a slow phone until its page shows what was looked for, with nothing kept from before. What
 * watches the scripts of an ordinary test's page costs a phone half a second, so that nothing is attached here but what
 * slows the page down.
 */
export async function visitOnPhone(
  browser: Browser,
  address: string,
  selector: string,
): Promise<{ time: number; bytes: number }> {
  const tools = await browser.newBrowserCDPSession();
  const { browserContextId } = await tools.send("Target.createBrowserContext");
  const size = { width: 360, height: 740 };
  const { targetId } = await tools.send("Target.createTarget", { url: "about:blank", browserContextId, ...size });
  const { sessionId } = await tools.send("Target.attachToTarget", { targetId });

  let bytes = 0;
  const waiting: ((message: Message) => void)[] = [];
  tools.on("Target.receivedMessageFromTarget", (event) => {
    const message: Message = JSON.parse(event.message);
    if (message.id !== undefined) waiting[message.id]?.(message);
    else if (message.method === "Network.loadingFinished") bytes += message.params?.encodedDataLength ?? 0;
  });
  const send = async (method: string, params = {}) => {
    const answer = new Promise<Message>((resolve) => waiting.push(resolve));
    const message = JSON.stringify({ id: waiting.length - 1, method, params });
    await tools.send("Target.sendMessageToTarget", { sessionId, message });
    return answer;
  };

  await send("Network.enable");
  await slowDown({ send });
  await send("Page.enable");
  await send("Page.addScriptToEvaluateOnNewDocument", { source: noteFirstDrawn(selector) });
  await send("Page.navigate", { url: address });
  const { result } = await send("Runtime.evaluate", { expression: "firstDrawn", awaitPromise: true });
  await tools.send("Target.disposeBrowserContext", { browserContextId });
  await tools.detach();
  return { time: Number(result?.result?.value), bytes };
}
