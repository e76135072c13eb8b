/*
 * Runs the download against a simulated `fetch` that holds 100 bytes and fails as scripted. Each
 * request takes the next entry of `failures`, so the entries stand in the order of the requests,
 * and an exhausted list means success. Timers are faked, because the download waits after a
 * request that brought no bytes.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { startPartialDownload } from "./partial-download.ts";

const content = Uint8Array.from({ length: 100 }, (_, index) => index);
/** How each request fails, in order: after some bytes, or with an HTTP status. Undefined if the request succeeds. */
let failures: ({ breaksAfter: number } | { refuses: number } | undefined)[];

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("fetch", async (_: string, { headers }: { headers?: { Range: string } }) => {
    const [begin, last] = (headers?.Range.match(/\d+/g) ?? [0, 99]).map(Number);
    const failure = failures.shift();
    if (failure && "refuses" in failure) return new Response("", { status: failure.refuses });
    const bytes = content.slice(begin, Number(last) + 1);
    // The one queued chunk fills the stream, so `pull` runs only after it was read. An earlier
    // error would discard it.
    const body = new ReadableStream({
      start: (stream) => stream.enqueue(bytes.slice(0, failure?.breaksAfter)),
      pull: (stream) => (failure ? stream.error(new TypeError("network")) : stream.close()),
    });
    const status = headers ? 206 : 200;
    return new Response(body, { status, headers: { "Accept-Ranges": "bytes", "Content-Length": "100" } });
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const startDownload = async () => {
  const file = await startPartialDownload("/file", new AbortController().signal);
  if (file instanceof Uint8Array) throw new Error("came whole");
  return file;
};

it("continues after a lost connection", async () => {
  // The opening request brings bytes 0 to 39. The next two bring nothing and cause a wait each,
  // the fourth brings 40 to 46, and the last continues from 47.
  failures = [{ breaksAfter: 40 }, { breaksAfter: 0 }, { refuses: 503 }, { breaksAfter: 7 }];
  const file = await startDownload();
  const receivedBytes: number[] = [];
  const download = file.readAll((bytes) => receivedBytes.push(...bytes));
  await vi.runAllTimersAsync();
  await download;
  expect(receivedBytes).toEqual([...content]);

  failures = [{ breaksAfter: 3 }];
  expect(await file.readPart(20, 30)).toEqual(content.slice(20, 30));
});

it("rejects if the platform refuses the rest of the file", async () => {
  failures = [{ breaksAfter: 40 }, { refuses: 403 }];
  await expect((await startDownload()).readAll(() => {})).rejects.toThrow("403");
});
