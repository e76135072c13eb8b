import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { askedByRequest, changeQuery, endOfLink, personal } from "../core/navigation/page-address.ts";
import { empty } from "../utilities/emptiness.ts";
import { omitKeys, pickKeys } from "../utilities/record-keys.ts";
import {
  allRequests,
  changeRequest,
  isSame,
  type LinkedRequest,
  linkedRequest,
  nameOfRequest,
} from "./linked-request.ts";

/**
 * Whose a request from the website is, only staff can tell, and they may be mistaken: as long as it is open they can say
 * otherwise, whenever a visit begins and on the summary.
 */

const nameOf = ({ asks }: LinkedRequest) => nameOfRequest({ querystring: asks });
const numbersOf = (request: LinkedRequest | undefined) => pickKeys(request?.asks, personal) as LinkedRequest["asks"];

/** Latest first. */
const openRequests = (KIV: Kiv): LinkedRequest[] =>
  Object.values(allRequests(KIV))
    .filter(({ isBooked }) => !isBooked)
    .reverse();

/** Who has called the clinic may be named by the patient's own number. */
const isOf =
  (patient: unknown) =>
  ({ asks, userid }: LinkedRequest): boolean =>
    isSame(userid ?? asks.lead_contact_id, patient);

const mayBeOf = ({ userid }: LinkedRequest, patient: unknown): boolean => !userid || isSame(userid, patient);

/** What a visit for this patient, or for nobody yet, may be for. */
export function requestInQuestion(KIV: Kiv, patient: unknown): LinkedRequest | undefined {
  const here = linkedRequest(KIV);
  const isHere = here && !here.isBooked && (empty(patient) || mayBeOf(here, patient));
  return isHere ? here : openRequests(KIV).find(isOf(patient));
}

/** Whether the clinic hears with a booking which request it answers. */
const isSent = ({ asks }: LinkedRequest, isMultiple: boolean): boolean =>
  Boolean(asks.lead_id || (!isMultiple && asks.booking_requestid));

/** The request that a booking answers, or could answer. */
export function requestOfBooking(
  KIV: Kiv,
  patient: unknown,
  isMultiple: boolean,
): { request: LinkedRequest; isAnswered: boolean } | undefined {
  const here = linkedRequest(KIV);
  const isAnswered = here && isSent(here, isMultiple) && mayBeOf(here, patient);
  if (isAnswered) return { request: here, isAnswered };
  const open = openRequests(KIV).filter((request) => isSent(request, isMultiple));
  const request = open.find(isOf(patient)) ?? open.find(({ userid }) => !userid) ?? open[0];
  return request && { request, isAnswered: false };
}

/** The address asks for this from now on, and for nothing of another request. */
export function putRequest(KIV: Kiv, asks: LinkedRequest["asks"] = {}): void {
  endOfLink(KIV, askedByRequest(KIV));
  Object.assign(KIV.querystring, asks);
  changeQuery((query) => {
    for (const [name, value] of Object.entries(asks)) query.set(name, value);
  });
}

/** It waits for somebody else, and is the last one to be offered again. */
export function freeRequest(KIV: Kiv, request: LinkedRequest): void {
  const name = nameOf(request);
  const others = omitKeys(allRequests(KIV), [name]);
  KIV.localStorage.set("linkedRequests", { [name]: { ...request, userid: "" }, ...others });
}

/** Staff say on the summary that their booking answers this request, or none. */
export function chooseRequest(KIV: Kiv, patient: Id | null | undefined, request: LinkedRequest | undefined): void {
  const before = linkedRequest(KIV);
  if (request) changeRequest(KIV, request, { userid: patient ?? "" });
  else if (before) freeRequest(KIV, before);
  KIV.localStorage.set("chosenRequest", request ? nameOf(request) : "");
  // The service has been chosen already.
  putRequest(KIV, numbersOf(request));
}

/**
 * Going back brings no answered request into force again, and a visit for which another time is chosen keeps to what staff
 * have said on its summary. True when the address has asked for something else.
 */
export function keepToChosenRequest(KIV: Kiv): boolean {
  const address = new URL(window.location.href);
  const query = address.searchParams;
  const asked = { querystring: Object.fromEntries(query) };
  const isOfVisit = /^#(search|availabilities)/.test(address.hash);
  const chosen = isOfVisit ? KIV.localStorage.get("chosenRequest") : undefined;
  const request = openRequests(KIV).find((one) => nameOf(one) === chosen);
  const isKept = chosen === undefined || nameOfRequest(asked) === (request ? chosen : "");
  if (isKept && !linkedRequest(KIV, asked)?.isBooked) return false;
  for (const name of askedByRequest(asked)) query.delete(name);
  for (const [name, value] of Object.entries(numbersOf(request))) query.set(name, value);
  window.history.replaceState(window.history.state, "", address);
  return true;
}
