import { formatHourMinute } from "../core/formats/date-helpers.ts";
import { formatClockTime } from "../core/formats/human-dates.ts";
import type { Kiv } from "../core/kiv.ts";
import {
  getWebsiteRequestParameterNames,
  removeLinkParameters,
  removeWebsiteRequestParameters,
} from "../core/navigation/page-url.ts";
import { getPendingChanges, isPending } from "../core/page/pending-change-storage.ts";
import type { WindowValues } from "../core/storage/stored-values.ts";
import { omitKeys, pickKeys } from "../utilities/record-keys.ts";

/**
 * The URL parameters of a request that a patient has sent from the clinic's website. The clinic's own system opens the
 * app with them, and `openedAt` says when. They contain no patient id.
 *
 * The window stores the latest request until it is booked. Each phone call stores the request that its own booking
 * answers.
 */
export type WebsiteRequest = Record<string, string>;

/** URL parameters with the id of a website request. A link that contains only a caller has none of them. */
export const WEBSITE_REQUEST_ID_PARAMETERS = ["booking_requestid", "lead_id"] as const;

/**
 * Returns the name and value of the id, because different kinds of requests may have the same number. Returns an empty
 * text if there is no id.
 */
export function getWebsiteRequestKey(
  linkParameters: object = {},
  idNames: readonly string[] = WEBSITE_REQUEST_ID_PARAMETERS,
): string {
  const kind = idNames.find((name) => Reflect.get(linkParameters, name));
  return kind ? `${kind} ${Reflect.get(linkParameters, kind)}` : "";
}

/**
 * Whether the request ids in `sent` belong to this request. If several appointments are booked together, `sent`
 * contains only one of the request's ids.
 */
export function isSameWebsiteRequest(request: object = {}, sent: object = {}): boolean {
  const idNames = WEBSITE_REQUEST_ID_PARAMETERS.filter((kind) => Reflect.get(sent, kind));
  return idNames.length > 0 && idNames.every((kind) => Reflect.get(request, kind) === Reflect.get(sent, kind));
}

/** Returns the time when staff have opened the request, to distinguish it from requests in other windows. */
export const formatRequestOpenedAt = (KIV: Kiv, { openedAt }: WebsiteRequest): string =>
  formatClockTime(KIV, formatHourMinute(new Date(Number(openedAt))));

export const getWebsiteRequestOfLink = (KIV: Kiv): WebsiteRequest =>
  pickKeys(KIV.querystring, getWebsiteRequestParameterNames(KIV)) as WebsiteRequest;

/**
 * Returns the request that the current booking answers. If the user is not a member of staff, returns all parameters of
 * the link.
 */
export const getWebsiteRequestOfBooking = (KIV: Kiv): WebsiteRequest =>
  KIV.isAdminLoggedIn() ? (KIV.localStorage.get("callWebsiteRequest") ?? {}) : KIV.querystring;

/**
 * Returns the latest request that has not been booked. Returns undefined while its booking is being sent, or has an
 * unknown result.
 */
export function findUnbookedWebsiteRequest(
  KIV: Kiv,
  storageKey: "lastWebsiteRequest" | "declinedWebsiteRequest" = "lastWebsiteRequest",
): WebsiteRequest | undefined {
  const storedRequest = KIV.localStorage.get(storageKey);
  const sentRequests = getPendingChanges(KIV)
    .filter(isPending)
    .flatMap(({ data }) => Object.values<object>(Reflect.get(data, "requests") ?? {}));
  return sentRequests.some((sentRequest) => isSameWebsiteRequest(storedRequest, sentRequest))
    ? undefined
    : storedRequest;
}

/** Saves whether the current booking answers the request. Staff choose this on the summary. */
export function setBookingAnswersWebsiteRequest(KIV: Kiv, request: WebsiteRequest, isAnswered: boolean): void {
  const [callWebsiteRequest, declinedWebsiteRequest] = isAnswered ? [request] : [undefined, request];
  KIV.localStorage.set({ callWebsiteRequest, declinedWebsiteRequest });
  if (!isAnswered) removeLinkParameters(KIV, getWebsiteRequestParameterNames(KIV));
}

/**
 * Deletes a request after it was answered. `sent` contains the ids that were sent with the booking. Other requests
 * stay, because staff may already be working on the next one.
 */
export function deleteAnsweredWebsiteRequest(KIV: Kiv, sent: object = {}): void {
  const name = getWebsiteRequestKey(sent);
  if (!KIV.isAdminLoggedIn()) removeWebsiteRequestParameters(KIV);
  if (!KIV.isAdminLoggedIn() || !name) return;
  const { localStorage: store } = KIV;
  const requestKeys = ["lastWebsiteRequest", "callWebsiteRequest", "declinedWebsiteRequest"] as const;
  const omitAnsweredRequest = (values: Partial<WindowValues>): Partial<WindowValues> =>
    omitKeys(
      values,
      requestKeys.filter((place) => isSameWebsiteRequest(values[place], sent)),
    );
  const calls = Object.entries(store.get("archivedPhoneCalls") ?? {}).map(([call, values]) => [
    call,
    omitAnsweredRequest(values),
  ]);
  store.attributes = { ...omitAnsweredRequest(store.attributes), archivedPhoneCalls: Object.fromEntries(calls) };
  if (isSameWebsiteRequest(KIV.querystring, sent)) removeLinkParameters(KIV, getWebsiteRequestParameterNames(KIV));
  KIV.trigger("change:state", name);
}
