import type { Kiv } from "../../core/kiv.ts";

/** Documents and requests that can no longer be paid, with the platform's reason, which their records do not tell. */
const KEY = "refused_payments";

const all = (KIV: Kiv) => KIV.localStorage.get(KEY) ?? {};

/** `key` is that of `paymentKey`. */
export const rememberFinalRefusal = (KIV: Kiv, key: string, reason: string): void =>
  void KIV.localStorage.set(KEY, { ...all(KIV), [key]: reason });

export const finalRefusal = (KIV: Kiv, key: string): string | undefined => all(KIV)[key];
