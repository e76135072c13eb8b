import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { latestWork } from "../core/memory/latest-work.ts";
import { askedByRequest, endOfLink, endOfRequest, personal } from "../core/navigation/page-address.ts";
import { empty } from "../utilities/emptiness.ts";
import { pickKeys } from "../utilities/record-keys.ts";

/**
 * What somebody has sent from the clinic's website, and with which its own system opens the app for staff. It does not say
 * who that was: a request has a patient, or nobody yet.
 */
export interface LinkedRequest {
  /** The part of the link that belongs to it. */
  asks: Record<string, string>;
  /** Empty once staff have said that it is not for whom they had taken it. */
  userid?: Id | undefined;
  isBooked?: boolean;
}

export type Asked = Pick<Kiv, "querystring">;

/** With the kind of its number, which one of another kind may have too; a bare number would also lose its turn in a record. */
export function nameOfRequest({ querystring }: Asked): string {
  const kind = personal.find((name) => querystring[name]);
  return kind ? `${kind} ${querystring[kind]}` : "";
}

export const allRequests = ({ localStorage }: Kiv): Record<string, LinkedRequest> =>
  localStorage.get("linkedRequests") ?? {};

export const asksOf = (asked: Asked) => pickKeys(asked.querystring, askedByRequest(asked)) as LinkedRequest["asks"];

/** The request that the page's address names, or `asked`. */
export function linkedRequest(KIV: Kiv, asked: Asked = KIV): LinkedRequest | undefined {
  const name = KIV.isAdminLoggedIn() && nameOfRequest(asked);
  return name ? (allRequests(KIV)[name] ?? { asks: asksOf(asked) }) : undefined;
}

export function changeRequest(KIV: Kiv, request: LinkedRequest, change: Partial<LinkedRequest> = {}): void {
  const name = nameOfRequest({ querystring: request.asks });
  const { [name]: _, ...others } = allRequests(KIV);
  KIV.localStorage.set("linkedRequests", latestWork({ ...others, [name]: { ...request, ...change } }));
}

export const isSame = (one: unknown, other: unknown): boolean => !empty(one) && String(one) === String(other);

/** The patient for whom staff book with it first is the one who has made it, unless they say otherwise. */
export function noteRequestedFor(KIV: Kiv, userid: Id | null): void {
  const request = linkedRequest(KIV);
  if (request && !empty(userid) && empty(request.userid)) changeRequest(KIV, request, { userid: userid as Id });
}

/** The address as it counts for a patient, who is booked for without another one's request. */
export function askedFor(KIV: Kiv, patient: unknown): Kiv["querystring"] {
  const userid = linkedRequest(KIV)?.userid;
  return [userid, patient].some(empty) || isSame(userid, patient) ? KIV.querystring : {};
}

/** An earlier caller's booking may be answered while staff are busy with the next one: `sent` says what it has answered. */
export function endRequest(KIV: Kiv, patient: unknown, sent: object = {}): void {
  const here = linkedRequest(KIV);
  const isHere = isSame(here?.userid, patient);
  const isSent = ({ asks }: LinkedRequest) => personal.some((name) => isSame(asks[name], Reflect.get(sent, name)));
  const answered = isHere ? here : Object.values(allRequests(KIV)).find(isSent);
  if (answered) changeRequest(KIV, answered, { isBooked: true });
  if (isHere) endOfLink(KIV, askedByRequest(KIV));
  else if (!KIV.isAdminLoggedIn()) endOfRequest(KIV);
}
