import { sleep } from "../../utilities/promises.ts";

const RETRY_DELAY_MS = 2000;

type OnBytes = (bytes: Uint8Array) => void;

/** Passes on the bytes as they arrive. Rejects if the connection breaks. */
async function readStream(response: Response, onBytes: OnBytes): Promise<void> {
  const reader = response.body?.getReader();
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) onBytes(part.value);
}

/**
 * Fetches the bytes from `start` up to `end`. Continues after a lost connection. Rejects if the platform refuses the
 * request.
 */
async function fetchBytes(
  url: string,
  start: number,
  end: number,
  signal: AbortSignal,
  onBytes: OnBytes,
): Promise<void> {
  let nextByte = start;
  while (nextByte < end && !signal.aborted) {
    const response = await fetch(url, { signal, headers: { Range: `bytes=${nextByte}-${end - 1}` } }).catch(
      () => undefined,
    );
    if (response && response.status !== 206 && response.status < 500)
      throw new Error(`The file ends with ${response.status}`);
    const firstByte = nextByte;
    if (response?.status === 206) {
      await readStream(response, (bytes) => {
        nextByte += bytes.length;
        onBytes(bytes);
      }).catch(() => {});
    }
    if (nextByte === firstByte && !signal.aborted) await sleep(RETRY_DELAY_MS);
  }
}

/** A file that is loaded in parts. A part that was lost is loaded again as soon as there is a connection. */
export interface PartialFile {
  length: number;
  /** Loads the whole file and passes on the bytes as they arrive. */
  readAll(take: OnBytes): Promise<void>;
  readPart(begin: number, end: number): Promise<Uint8Array>;
}

/**
 * Starts to load a file in parts. Returns all bytes at once if the server does not support parts, or does not send the
 * file's length.
 */
export async function startPartialDownload(url: string, signal: AbortSignal): Promise<PartialFile | Uint8Array> {
  const response = await fetch(url, { signal });
  if (!response.ok) throw new Error(`The file cannot be had: ${response.status}`);
  const { headers } = response;
  const length = Number(headers.get("Content-Length"));
  if (headers.get("Accept-Ranges") !== "bytes" || headers.has("Content-Encoding") || !length) {
    return new Uint8Array(await response.arrayBuffer());
  }
  return {
    length,
    async readAll(onBytes) {
      let receivedBytes = 0;
      await readStream(response, (bytes) => {
        receivedBytes += bytes.length;
        onBytes(bytes);
      }).catch(() => {});
      await fetchBytes(url, receivedBytes, length, signal, onBytes);
    },
    async readPart(begin, end) {
      const part = new Uint8Array(end - begin);
      let receivedBytes = 0;
      await fetchBytes(url, begin, end, signal, (bytes) => {
        part.set(bytes, receivedBytes);
        receivedBytes += bytes.length;
      });
      return part;
    },
  };
}
