import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";

/** Requests that can no longer be paid, with the platform's reason, which their records do not tell. */
const KEY = "refused_payment_requests";

const all = (KIV: Kiv) => KIV.localStorage.get(KEY) ?? {};

export const rememberFinalRefusal = (KIV: Kiv, id: Id, reason: string): void =>
  void KIV.localStorage.set(KEY, { ...all(KIV), [id]: reason });

export const finalRefusal = (KIV: Kiv, id: Id): string | undefined => all(KIV)[id];
