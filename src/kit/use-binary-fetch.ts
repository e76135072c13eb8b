import { useEffect, useState } from "react";

interface BinaryFetch {
  /** The body, one character a byte. */
  data: string | null;
  error: unknown;
  loading: boolean;
}

const nothing: BinaryFetch = { data: null, error: null, loading: false };

/** Fetches an address whenever it changes. An answer for an earlier address is dropped. */
export function useBinaryFetch(address: string | null | undefined): BinaryFetch {
  const [result, setResult] = useState<BinaryFetch>(() => ({ ...nothing, loading: !!address }));
  useEffect(() => {
    if (!address) return setResult(nothing);
    const request = new AbortController();
    const settle = (outcome: Partial<BinaryFetch>) => !request.signal.aborted && setResult({ ...nothing, ...outcome });
    setResult({ ...nothing, loading: true });
    fetch(address, { signal: request.signal })
      .then((answer) => {
        // The page that tells of an error is no file.
        if (!answer.ok) throw new Error(`${answer.status} ${answer.statusText}`);
        return answer.arrayBuffer();
      })
      .then((body) => settle({ data: binaryText(new Uint8Array(body)) || null }))
      .catch((error: unknown) => settle({ error }));
    return () => request.abort();
  }, [address]);
  return result;
}

const binaryText = (bytes: Uint8Array) => Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
