import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";

/**
 * What every window of this browser has to know of a payment without an outcome: `sent` to the platform, left to the
 * `provider`, begun in the browser that the phone `app` has opened, or `paid` by the provider's word, of which the
 * clinic will hear. It holds nothing of the card, and is forgotten as soon as the outcome is known.
 */
export interface UnderWay {
  by: "sent" | "provider" | "app" | "paid";
  ownerid: Id | undefined;
  /** Milliseconds. */
  at: number;
}

/** Names, in the address to which a provider leads back, how the payment has ended there and its key. */
export const PAYMENT_END = "payment_end";

const KEY = "payments_under_way";
const LASTS = 30 * 60_000;

export type PaymentsUnderWay = Record<string, UnderWay>;

export const paymentKey = (kind: "reservation" | "document" | "request", id: Id): string => `${kind}/${id}`;

const fresh = (KIV: Kiv): PaymentsUnderWay =>
  Object.fromEntries(
    Object.entries(KIV.permanentLocalStorage.get(KEY) ?? {}).filter(([, { at }]) => Date.now() - at < LASTS),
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

/** The next person on a shared device has nothing to do with them. */
export const forgetAllUnderWay = (KIV: Kiv): void => void KIV.permanentLocalStorage.unset(KEY);

export function findUnderWay(KIV: Kiv, key: string): UnderWay | undefined {
  const entry = fresh(KIV)[key];
  return String(entry?.ownerid) === String(KIV.getLoggedUserId()) ? entry : undefined;
}

/**
 * The provider has said how a payment has ended: made, so that the clinic will hear of it, or called off. Anybody can
 * write a link that says so: it counts only for what was begun in this browser.
 */
export function endUnderWay(KIV: Kiv, key: string, isPaid: boolean): void {
  const { [key]: entry, ...others } = fresh(KIV);
  if (!entry) return;
  if (isPaid) KIV.permanentLocalStorage.set(KEY, { ...others, [key]: { ...entry, by: "paid" } });
  else forgetUnderWay(KIV, key);
}

/** The document whose payment was opened last by the phone app, which is not told which one was called off. */
export const latestDocument = (KIV: Kiv): string | undefined =>
  Object.entries(fresh(KIV))
    .filter(([key, { by }]) => by === "app" && key.startsWith("document/"))
    .sort(([, one], [, other]) => other.at - one.at)[0]?.[0];

/** Lets one window of the browser at a time pay the same thing. */
export const alone = <Value>(key: string, run: () => Promise<Value>): Promise<Value> =>
  "locks" in navigator ? navigator.locks.request(`payment/${key}`, run) : run();
