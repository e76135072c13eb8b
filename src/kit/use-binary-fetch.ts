import { useEffect, useState } from "react";

interface BinaryFetchState {
  /** The body as text, with one character for each byte. */
  data: string | null;
  error: unknown;
  loading: boolean;
}

const emptyResult: BinaryFetchState = { data: null, error: null, loading: false };

/** Fetches a file each time its URL changes. Ignores a response for a previous URL. */
export function useBinaryFetch(url: string | null | undefined): BinaryFetchState {
  const [result, setResult] = useState<BinaryFetchState>(() => ({ ...emptyResult, loading: !!url }));
  useEffect(() => {
    if (!url) return setResult(emptyResult);
    const abortController = new AbortController();
    const finish = (change: Partial<BinaryFetchState>) =>
      !abortController.signal.aborted && setResult({ ...emptyResult, ...change });
    setResult({ ...emptyResult, loading: true });
    fetch(url, { signal: abortController.signal })
      .then((response) => {
        // Rejects error responses, which contain an error page instead of the file.
        if (!response.ok) throw new Error(`${response.status} ${response.statusText}`);
        return response.arrayBuffer();
      })
      .then((body) => finish({ data: toBinaryString(new Uint8Array(body)) || null }))
      .catch((error: unknown) => finish({ error }));
    return () => abortController.abort();
  }, [url]);
  return result;
}

const toBinaryString = (bytes: Uint8Array) => Array.from(bytes, (byte) => String.fromCharCode(byte)).join("");
