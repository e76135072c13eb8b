import type { Kiv } from "../kiv.ts";

interface EarlyAnswer {
  address: string;
  /** Milliseconds since the epoch. */
  askedAt: number;
  response: Promise<Response>;
}

/** Longer than the slowest line takes for a page's code; what is older may no longer be true. */
const LIFETIME = 30_000;

let early: EarlyAnswer | undefined;

/**
 * Asks the platform for what the first page will ask for, while the page's code is still on its way. Only for people who
 * are not signed in: an answer belongs to nobody then.
 */
export function askEarly(KIV: Kiv, address: string): void {
  if (KIV.getSessionid() || !navigator.onLine) return;
  const response = fetch(address, { credentials: "include" });
  // The page asks again by itself.
  response.catch(() => {});
  early = { address, askedAt: Date.now(), response };
}

/** The answer to this very request, once. Nothing when it was not asked for, or got lost. */
export async function takeEarlyAnswer(address: string, sessionid: string | undefined): Promise<Response | undefined> {
  if (early?.address !== address) return undefined;
  const { askedAt, response } = early;
  early = undefined;
  if (sessionid || Date.now() - askedAt > LIFETIME) return undefined;
  return response.catch(() => undefined);
}
