import { formatHourMinute } from "../core/formats/date-helpers.ts";
import { formatClockTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import type { WindowValues } from "../core/memory/remembered.ts";
import { askedByRequest, endOfLink, endOfRequest } from "../core/navigation/page-address.ts";
import { isOpen, openEntries } from "../core/page/change-states.ts";
import { omitKeys, pickKeys } from "../utilities/record-keys.ts";

/**
 * What somebody has sent from the clinic's website, and with which its own system opens the app for staff: the part of the
 * link that belongs to it, and when it was opened (`openedAt`). It names no patient. The window knows the one that was
 * opened there last, until a booking has answered it; a call knows the one that its own booking answers.
 */
export type LinkedRequest = Record<string, string>;

/** By which the clinic hears what a booking answers. A link that only names a caller has none. */
export const requestNumbers = ["booking_requestid", "lead_id"] as const;

/** With the kind of its number, which one of another kind may have too. */
export function nameOfLink(asked: object = {}, kinds: readonly string[] = requestNumbers): string {
  const kind = kinds.find((name) => Reflect.get(asked, name));
  return kind ? `${kind} ${Reflect.get(asked, kind)}` : "";
}

/** Several appointments that are booked together are `sent` with one of its numbers alone. */
export function isAnsweredBy(request: object = {}, sent: object = {}): boolean {
  const kinds = requestNumbers.filter((kind) => Reflect.get(sent, kind));
  return kinds.length > 0 && kinds.every((kind) => Reflect.get(request, kind) === Reflect.get(sent, kind));
}

/** By which staff tell it from one that they have opened in another window. */
export const timeOfOpening = (KIV: Kiv, { openedAt }: LinkedRequest): string =>
  formatClockTime(KIV, formatHourMinute(new Date(Number(openedAt))));

export const asksOf = (KIV: Kiv): LinkedRequest => pickKeys(KIV.querystring, askedByRequest(KIV)) as LinkedRequest;

/** What the booking answers that is being put together. */
export const answeredRequest = (KIV: Kiv): LinkedRequest =>
  KIV.isAdminLoggedIn() ? (KIV.localStorage.get("requestOfCall") ?? {}) : KIV.querystring;

/** The one that was opened last, unless what answers it is on its way, or nobody knows yet what has become of that. */
export function waitingRequest(
  KIV: Kiv,
  place: "openRequest" | "declinedRequest" = "openRequest",
): LinkedRequest | undefined {
  const open = KIV.localStorage.get(place);
  const sent = openEntries(KIV)
    .filter(isOpen)
    .flatMap(({ data }) => Object.values<object>(Reflect.get(data, "requests") ?? {}));
  return sent.some((one) => isAnsweredBy(open, one)) ? undefined : open;
}

/** Staff say on the summary whether their booking answers it. */
export function chooseRequest(KIV: Kiv, request: LinkedRequest, isAnswered: boolean): void {
  const [requestOfCall, declinedRequest] = isAnswered ? [request] : [undefined, request];
  KIV.localStorage.set({ requestOfCall, declinedRequest });
  if (!isAnswered) endOfLink(KIV, askedByRequest(KIV));
}

/** Staff may be busy with the next caller by now: `sent` says what has been answered. */
export function endRequest(KIV: Kiv, sent: object = {}): void {
  const name = nameOfLink(sent);
  if (!KIV.isAdminLoggedIn()) endOfRequest(KIV);
  if (!KIV.isAdminLoggedIn() || !name) return;
  const { localStorage: store } = KIV;
  const places = ["openRequest", "requestOfCall", "declinedRequest"] as const;
  const without = (values: Partial<WindowValues>): Partial<WindowValues> =>
    omitKeys(
      values,
      places.filter((place) => isAnsweredBy(values[place], sent)),
    );
  const calls = Object.entries(store.get("calls") ?? {}).map(([call, values]) => [call, without(values)]);
  store.attributes = { ...without(store.attributes), calls: Object.fromEntries(calls) };
  if (isAnsweredBy(KIV.querystring, sent)) endOfLink(KIV, askedByRequest(KIV));
  KIV.trigger("change:state", name);
}
