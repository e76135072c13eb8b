import type { Id } from "../core/envelope.ts";

const latest = new Map<string, AbortController>();

/**
 * To be called whenever an appointment is about to be changed. Whatever still looks for the outcome of an earlier
 * attempt ends then, by its signal: it would call "not made" what the later one has changed.
 */
export function beginAttempt(resid: Id | null | undefined): AbortSignal {
  const key = String(resid);
  latest.get(key)?.abort();
  const attempt = new AbortController();
  latest.set(key, attempt);
  return attempt.signal;
}
