import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { browserStore } from "../core/session/browser-session.ts";
import { inOneWindow } from "../utilities/one-window.ts";

/**
 * What every window of this browser has to know of an attempt to pay without an outcome: `sent` to the platform, left to
 * the `provider`, begun in the browser that the phone `app` has opened, or `paid` by the provider's word, of which the
 * clinic will hear. It holds nothing of the card, and is forgotten as soon as the outcome is known.
 */
export interface UnderWay {
  /** `unheard`: `paid`, and the clinic should have heard of it long ago. */
  by: "sent" | "provider" | "app" | "paid" | "unheard";
  ownerid: Id | undefined;
  /** Milliseconds; they tell an attempt from the others. */
  at: number;
}

const KEY = "payments_under_way";
const LASTS = 30 * 60_000;

export type PaymentsUnderWay = Record<string, UnderWay[]>;
type Test = (attempt: UnderWay) => boolean;

export const paymentKey = (kind: "reservation" | "document" | "request", id: Id): string => `${kind}/${id}`;

const isFresh: Test = ({ at }) => Date.now() - at < LASTS;

function read(KIV: Kiv): PaymentsUnderWay {
  const all = Object.entries(browserStore(KIV).get(KEY) ?? {}).map(
    ([key, attempts]) => [key, attempts.filter((one) => one.by === "paid" || isFresh(one))] as const,
  );
  return Object.fromEntries(all.filter(([, attempts]) => attempts.length > 0));
}

function change(KIV: Kiv, key: string, next: (attempts: UnderWay[]) => UnderWay[]): void {
  const { [key]: before = [], ...others } = read(KIV);
  const after = next(before);
  const all = after.length > 0 ? { ...others, [key]: after } : others;
  if (Object.keys(all).length > 0) browserStore(KIV).set(KEY, all);
  else browserStore(KIV).unset(KEY);
}

/** Answers the moment, which tells this attempt from others. A further step takes the place of the step `before`. */
export function rememberUnderWay(KIV: Kiv, key: string, by: UnderWay["by"], before?: number): number {
  const attempt: UnderWay = { by, ownerid: KIV.getLoggedUserId(), at: Date.now() };
  change(KIV, key, (attempts) => [...attempts.filter(({ at }) => at !== before), attempt]);
  return attempt.at;
}

/** The outcome is known: of the payment, or of those attempts only that are over. */
export const forgetUnderWay = (KIV: Kiv, key: string, isOver: Test = () => true): void =>
  change(KIV, key, (attempts) => attempts.filter((attempt) => !isOver(attempt)));

/** Of several attempts the one that says most: who has paid must not pay again, and what was sent can be looked up. */
export function findUnderWay(KIV: Kiv, key: string, isWanted: Test = () => true): UnderWay | undefined {
  const userid = String(KIV.getLoggedUserId());
  const attempts = (read(KIV)[key] ?? [])
    .filter(({ ownerid }) => String(ownerid) === userid)
    .map((one): UnderWay => (one.by === "paid" && !isFresh(one) ? { ...one, by: "unheard" } : one))
    .filter(isWanted);
  const latest = (by: UnderWay["by"]) => attempts.findLast((one) => one.by === by);
  return latest("paid") ?? latest("sent") ?? attempts.at(-1);
}

const isAtProvider: Test = ({ by }) => by === "provider" || by === "app";

/** The patient may have paid there. */
export const isLeftToProvider: Test = ({ by }) => by === "provider" || by === "unheard";

/**
 * The provider has said how an attempt has ended: paid, so that the clinic will hear of it, or called off. Anybody can
 * write a link that says so: it counts only for what was begun in this browser.
 */
export function endUnderWay(KIV: Kiv, key: string, isPaid: boolean): void {
  change(KIV, key, (attempts) => {
    const ended = attempts.findLast(isAtProvider);
    const others = attempts.filter((one) => one !== ended);
    return ended && isPaid ? [...others, { ...ended, by: "paid" }] : others;
  });
}

/** The patient says that they have not paid. What the provider or the platform has says more. */
export const callOffUnderWay = (KIV: Kiv, key: string): void => forgetUnderWay(KIV, key, isAtProvider);

/** The document whose payment was opened last by the phone app, which is not told which one was called off. */
export const latestDocument = (KIV: Kiv): string | undefined =>
  Object.entries(read(KIV))
    .flatMap(([key, attempts]) => attempts.map(({ by, at }) => ({ key, by, at })))
    .filter(({ key, by }) => by === "app" && key.startsWith("document/"))
    .sort((one, other) => other.at - one.at)[0]?.key;

/** Lets one window of the browser at a time pay the same thing. */
export const alone = <Value>(key: string, run: () => Promise<Value>): Promise<Value> =>
  inOneWindow(`payment/${key}`, run);
