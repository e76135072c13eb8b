import { t } from "../../phrases/translator.ts";
import type { Kiv } from "../kiv.ts";

export interface Received {
  ok: boolean;
  text: string;
}

export async function receive(address: string, request: RequestInit): Promise<Received> {
  const response = await fetch(address, request);
  // The server in front of the platform takes no file so large, and has no words of its own for it.
  if (response.status === 413)
    return { ok: false, text: JSON.stringify({ result: "ERROR", msg: t("Kiv File Too Large") }) };
  return { ok: response.ok, text: await response.text() };
}

interface EarlyAnswer {
  address: string;
  /** Milliseconds since the epoch. */
  askedAt: number;
  answer: Promise<Received>;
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
  const answer = receive(address, { credentials: "include" });
  // The page asks again by itself.
  answer.catch(() => {});
  early = { address, askedAt: Date.now(), answer };
}

/**
 * The answer to this very request, once. It is read already, so that a page is drawn with it from the first. Nothing
 * when it was not asked for, or got lost.
 */
export async function takeEarlyAnswer(address: string, sessionid: string | undefined): Promise<Received | undefined> {
  if (early?.address !== address) return undefined;
  const { askedAt, answer } = early;
  early = undefined;
  if (sessionid || Date.now() - askedAt > LIFETIME) return undefined;
  return answer.catch(() => undefined);
}
