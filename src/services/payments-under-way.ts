import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";

/**
 * What every window of this browser has to know of a payment without an outcome: `sent` to the platform, left to the
 * `provider`, or begun in the browser that the phone `app` has opened. It holds nothing of the card, and is forgotten as soon as the outcome is known.
 */
export interface UnderWay {
  by: "sent" | "provider" | "app";
  ownerid: Id | undefined;
  /** Milliseconds. */
  at: number;
}

/** Names, in the address of a window without memory, the payment that has led there, by its key. */
export const PAID_FROM_FRAME = "paid_from_frame";

const KEY = "payments_under_way";
const LASTS = 30 * 60_000;

type All = Record<string, UnderWay>;

export const paymentKey = (kind: "reservation" | "document" | "request", id: Id): string => `${kind}/${id}`;

const fresh = (KIV: Kiv): All =>
  Object.fromEntries(
    Object.entries(KIV.permanentLocalStorage.get<All>(KEY) ?? {}).filter(([, { at }]) => Date.now() - at < LASTS),
  );

/** Answers the moment, which tells this attempt from others. */
export function rememberUnderWay(KIV: Kiv, key: string, by: UnderWay["by"]): number {
  const entry: UnderWay = { by, ownerid: KIV.getLoggedUserId(), at: Date.now() };
  KIV.permanentLocalStorage.set(KEY, { ...fresh(KIV), [key]: entry });
  return entry.at;
}

export function forgetUnderWay(KIV: Kiv, key: string): void {
  const { [key]: _, ...others } = fresh(KIV);
  if (Object.keys(others).length) KIV.permanentLocalStorage.set(KEY, others);
  else KIV.permanentLocalStorage.unset(KEY);
}

/** Ends a payment that the phone app's own browser has brought back unmade. Of a document, it does not tell which one. */
export function forgetReturned(KIV: Kiv, kind = "", id: Id = ""): void {
  for (const [key, { by }] of Object.entries(fresh(KIV))) {
    if (key === `${kind}/${id}` || (kind === "document" && by === "app" && key.startsWith("document/"))) {
      forgetUnderWay(KIV, key);
    }
  }
}

/** The next person on a shared device has nothing to do with them. */
export const forgetAllUnderWay = (KIV: Kiv): void => void KIV.permanentLocalStorage.unset(KEY);

export function findUnderWay(KIV: Kiv, key: string): UnderWay | undefined {
  const entry = fresh(KIV)[key];
  return String(entry?.ownerid) === String(KIV.getLoggedUserId()) ? entry : undefined;
}

/** Lets one window of the browser at a time pay the same thing. */
export const alone = <Value>(key: string, run: () => Promise<Value>): Promise<Value> =>
  "locks" in navigator ? navigator.locks.request(`payment/${key}`, run) : run();
