import { pause } from "../../utilities/pending.ts";

/** Milliseconds until the next attempt on a broken line. */
const REST = 2000;

type Take = (bytes: Uint8Array) => void;

/** Hands over what arrives, and rejects where the line breaks. */
async function drain(answer: Response, take: Take): Promise<void> {
  const reader = answer.body?.getReader();
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) take(part.value);
}

/** The bytes from `at` up to `end`, whatever happens to the line meanwhile. Rejects when the platform refuses them. */
async function fetchBytes(address: string, at: number, end: number, signal: AbortSignal, take: Take): Promise<void> {
  let next = at;
  while (next < end && !signal.aborted) {
    const answer = await fetch(address, { signal, headers: { Range: `bytes=${next}-${end - 1}` } }).catch(
      () => undefined,
    );
    if (answer && answer.status !== 206 && answer.status < 500) throw new Error(`The file ends with ${answer.status}`);
    const from = next;
    if (answer?.status === 206) {
      await drain(answer, (bytes) => {
        next += bytes.length;
        take(bytes);
      }).catch(() => {});
    }
    if (next === from && !signal.aborted) await pause(REST);
  }
}

/** A file that comes in parts. A part that was lost in a tunnel comes as soon as there is a line again. */
export interface FileInParts {
  length: number;
  /** From the beginning to the end, as it arrives. */
  readAll(take: Take): Promise<void>;
  readPart(begin: number, end: number): Promise<Uint8Array>;
}

/** The whole content where the server sends no parts. */
export async function openFile(address: string, signal: AbortSignal): Promise<FileInParts | Uint8Array> {
  const answer = await fetch(address, { signal });
  if (!answer.ok) throw new Error(`The file cannot be had: ${answer.status}`);
  const { headers } = answer;
  const length = Number(headers.get("Content-Length"));
  if (headers.get("Accept-Ranges") !== "bytes" || headers.has("Content-Encoding") || !length) {
    return new Uint8Array(await answer.arrayBuffer());
  }
  return {
    length,
    async readAll(take) {
      let at = 0;
      await drain(answer, (bytes) => {
        at += bytes.length;
        take(bytes);
      }).catch(() => {});
      await fetchBytes(address, at, length, signal, take);
    },
    async readPart(begin, end) {
      const part = new Uint8Array(end - begin);
      let at = 0;
      await fetchBytes(address, begin, end, signal, (bytes) => {
        part.set(bytes, at);
        at += bytes.length;
      });
      return part;
    },
  };
}
