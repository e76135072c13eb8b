import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { forgetChange, makeChange } from "../../core/page/ledger.ts";
import { watchPage } from "../../core/page/left-page.ts";
import type { Outcome as Finder } from "../../core/page/outcome.ts";
import { explainException, HandledException } from "../../core/requests/answer-check.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { User } from "../../records/user.ts";
import { fullName, withBirthday } from "../../records/user-fields.ts";
import { lookUpUser } from "../../records/user-requests.ts";
import { clinicRequest, requestTexts } from "../../records/visit-changes.ts";
import { history } from "../../screen/index.ts";
import { createDeferredForm, type DeferredObject, makeDeferredRequest } from "../../services/deferred.ts";
import { createHiddenFormInput, handleFormRedirection } from "../../services/form-posting.ts";
import { followAppWideRefusal } from "../../shell/refusals.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import { serviceName } from "../../utilities/service-name.ts";
import { escapeMarkup } from "../../utilities/text.ts";
import { changeVisit, readVisit } from "../visit.ts";
import { LATEST_REQUEST } from "./latest-request.ts";
import { personAskedFor, withOwnPrescription } from "./person.ts";

/**
 * What has become of a request to the clinic. "told": the whole app has to do with it, such as a session that is over,
 * and the patient knows. `id` is the platform's name for the request, where it gives one.
 */
export type Outcome = Result & {
  /** Finds whoever has sent the request, wherever they are by now. */
  sender?: Finder;
  /** Whom staff have sent it for. */
  patient?: string | undefined;
  requestedFor?: Id | undefined;
  /** What was asked for, and for whom of the family. */
  about?: string;
};

type Result =
  | { kind: "sent"; id?: Id; otherIds?: (Id | undefined)[] }
  | ({ kind: "unanswered" } & Unsent)
  | ({ kind: "told" } & Unsent)
  | ({ kind: "refused"; msg?: string } & Unsent);

interface Unsent {
  /** What the clinic lacks, when it has a part of the request. */
  left?: DeferredObject;
  /** The services that it has been asked for. */
  arrived?: string;
}

export const isSent = (outcome: Outcome): outcome is Extract<Outcome, { kind: "sent" }> => outcome.kind === "sent";

/** The platform may take a request without a word. */
function outcomeOf(KIV: Kiv, answer: ResponseEnvelope | undefined): Result {
  if (!answer || answer.result === "OK") return { kind: "sent", id: answer?.return as Id | undefined };
  if (answer.exception === NO_ANSWER) return { kind: "unanswered" };
  if (followAppWideRefusal(KIV, answer)) return { kind: "told" };
  return { kind: "refused", msg: answer.result === "EXCEPTION" ? explainException(KIV, answer) : answer.msg };
}

/** Whoever sends such a request again must know what the clinic has, or it calls twice. */
function partlyArrived(outcome: Exclude<Outcome, { kind: "sent" }>, left: DeferredObject): AlertOptions {
  const services = [outcome.arrived ?? "", namesOf(left)].map(escapeMarkup);
  if (outcome.kind === "unanswered") {
    return { type: "warning", msg: t("Kiv Request Partly Unanswered", services), ignoreTimeout: true };
  }
  const reason = (outcome.kind === "refused" && outcome.msg) || "";
  return { type: "danger", msg: `${t("Kiv Request Partly Sent", services)} ${reason}`, ignoreTimeout: true };
}

/** What to tell of an outcome; nothing where the patient has been told already. */
export function alertOf(outcome: Outcome): AlertOptions | undefined {
  const alert = resultAlert(outcome);
  // Whoever has gone on reads by its name whatever has become of it.
  const isNamed = outcome.kind === "sent" && !outcome.patient && outcome.about && outcome.sender?.isHere();
  if (alert && isNamed) return { ...alert, msg: `${escapeMarkup(outcome.about)}: ${alert.msg}` };
  if (!alert || !outcome.patient) return alert;
  return { ...alert, msg: `${escapeMarkup(outcome.patient)}: ${alert.msg ?? ""}` };
}

function resultAlert(outcome: Outcome): AlertOptions | undefined {
  if (outcome.kind !== "sent" && outcome.left) return partlyArrived(outcome, outcome.left);
  switch (outcome.kind) {
    case "sent":
      return requestTexts.made();
    case "unanswered":
      return requestTexts.unknown();
    case "refused":
      return { type: "danger", msg: outcome.msg };
    default:
      return undefined;
  }
}

/** The same can be asked for one person after the other. */
const requestMatter = (KIV: Kiv, request: DeferredObject, requestedFor: Id | undefined): string =>
  `request:${requestedFor ?? KIV.getLoggedUserId()}:${namesOf(request)}`;

/** To whoever comes back to a request of which nobody knows whether it has arrived. */
export function tellUnanswered(
  KIV: Kiv,
  request: DeferredObject,
  { requestedFor, patient }: Partial<Pick<FilledIn, "requestedFor" | "patient">>,
): void {
  const matter = requestMatter(KIV, request, requestedFor);
  KIV.execute("KIV:alert", { ...alertOf({ kind: "unanswered", patient }), matter });
}

export function tellOutcome(KIV: Kiv, outcome: Outcome, words: AlertOptions = {}): void {
  const alert = alertOf(outcome);
  if (!alert) return;
  if (outcome.sender) outcome.sender.tell({ ...alert, ...words });
  else KIV.execute("KIV:alert", alert);
}

/**
 * Goes on to the search once the clinic has the request. On a kiosk the person's turn ends there, as after a booking:
 * whoever walks away must not stay signed in for the next one. Staff stand at the patient whom it was for, who may want
 * something else. Whoever has gone on already only hears of it.
 */
export function goOnAfterRequest(KIV: Kiv, alert: AlertOptions | undefined, sender?: Finder, requestedFor?: Id): void {
  if (sender && !sender.isHere()) {
    if (alert) sender.tell(alert);
    return;
  }
  // The page of the request has done its work: going back to it would only lead here again.
  if (KIV.isKioskKiv()) KIV.changePage("availabilities", "kiosk/request", { alert, replace: true });
  else {
    const matter = alert?.type === "success" ? LATEST_REQUEST : undefined;
    // What that page has to say must not take its place.
    const told = alert && { ...alert, matter, isOfLeftPage: true };
    const leadsToPatient = KIV.isAdminLoggedIn() && KIV.TM.isMenuPageVisibileForUserRole("patients");
    if (requestedFor && leadsToPatient) history.leadOn(() => KIV.goToMyReservations(requestedFor, told));
    else KIV.changePage("search", null, { alert: told, replace: true });
  }
}

/** What was filled in on a page of the request's own. */
export interface FilledIn {
  /** Beyond the request itself, for the platform. */
  answers: Record<string, unknown>;
  requestedFor: Id;
  /** Whom staff ask for. */
  patient?: string | undefined;
  /** By its number, the request from the website that it answers. */
  answered?: object;
}

const sendOne = (
  KIV: Kiv,
  request: DeferredObject,
  { answers, requestedFor }: Partial<FilledIn>,
  outcome: Finder,
): Promise<Result> =>
  new Promise((resolve) =>
    makeDeferredRequest(
      KIV,
      answers,
      true,
      (answer) => resolve(outcomeOf(KIV, answer)),
      null,
      request,
      requestedFor,
      // The pages have more to say than the request layer, which would put a page of its own in the place of one to come.
      { handlesNoAnswer: true, bypassCheckResponse: true, outcome, onWithheld: () => resolve({ kind: "told" }) },
    ),
  );

const serviceNames = ["activityid", "activityTitle", "typologyTitle"] as const;

const envelopes: Record<Result["kind"], ResponseEnvelope | undefined> = {
  sent: { result: "OK" },
  unanswered: { result: "ERROR", exception: NO_ANSWER },
  refused: { result: "ERROR" },
  told: undefined,
};

/**
 * Sends the request, one for each service, and always hears what has become of it, also when the connection breaks on
 * the way.
 */
export async function sendRequest(KIV: Kiv, asked: DeferredObject, filledIn?: FilledIn): Promise<Outcome> {
  const isLeft = watchPage();
  const ownerid = KIV.getLoggedUserId();
  const requestedFor = filledIn?.requestedFor ?? (await personAskedFor(KIV, asked));
  const request = await withOwnPrescription(KIV, asked, requestedFor);
  // Asked for first: the connection may be gone afterwards, or the page loaded anew.
  const patient = filledIn?.patient ?? (await patientOfStaff(KIV, requestedFor));
  // Nothing goes out in the name of whoever has signed in meanwhile.
  if (KIV.getLoggedUserId() !== ownerid) return { kind: "told" };
  const about = [nameInFamily(KIV, requestedFor), namesOf(request)].filter(Boolean).join(", ");
  const matter = requestMatter(KIV, request, requestedFor);
  let outcome = { kind: "told" } as Outcome;
  await makeChange(KIV, clinicRequest, {
    matter,
    about,
    data: { patient, requests: [{ ...filledIn?.answered }] },
    isShown: () => !isLeft(),
    async send(sender) {
      outcome = { ...(await sendEach(KIV, request, sender, { ...filledIn, requestedFor })), sender };
      return envelopes[outcome.kind];
    },
    // The pages have more to say of it.
    takeOver: () => true,
  });
  // Its form stays and says so, also after a reload.
  if (filledIn && outcome.kind === "unanswered") forgetChange(KIV, matter);
  return { ...outcome, patient, requestedFor, about };
}

/** Nothing for whoever can only ask for themselves. */
function nameInFamily(KIV: Kiv, userid: Id | undefined): string | undefined {
  const people = User.getReservationUsersByPatient(KIV);
  return Object.keys(people).length > 1 ? people[String(userid)]?.name : undefined;
}

/** Staff send requests for one caller after the other. */
async function patientOfStaff(KIV: Kiv, userid: Id | undefined): Promise<string | undefined> {
  if (!KIV.isAdminLoggedIn() || empty(userid)) return undefined;
  const user = await lookUpUser(KIV, userid as Id).catch(() => undefined);
  return user && withBirthday(fullName(user).trim(), user.birthday_formatted || user.birthday);
}

async function sendEach(
  KIV: Kiv,
  { others = [], ...first }: DeferredObject,
  sender: Finder,
  { answers = {}, requestedFor }: Partial<FilledIn>,
): Promise<Result> {
  const { others: _, ...own } = answers;
  const ids: (Id | undefined)[] = [];
  for (const [position, service] of [first, ...others].entries()) {
    // The answers may name the service once more.
    const named = pickKeys(
      service as DeferredObject,
      serviceNames.filter((name) => name in own),
    );
    const request = { ...first, ...service };
    const outcome = await sendOne(KIV, request, { answers: { ...own, ...named }, requestedFor }, sender);
    if (outcome.kind !== "sent") {
      if (position === 0) return outcome;
      const sent = [first, ...others].slice(0, position);
      changeVisit(KIV, { asked: [...(readVisit(KIV, "asked") ?? []), ...sent.map((one) => String(one.activityid))] });
      const arrived = sent.map(serviceName).join(", ");
      return { ...outcome, arrived, left: { ...request, others: others.slice(position) } };
    }
    ids.push(outcome.id);
  }
  const [id, ...otherIds] = ids;
  return { kind: "sent", id, ...(otherIds.length > 0 && { otherIds }) };
}

/** All services of a request in words. */
const namesOf = ({ others = [], ...first }: DeferredObject): string =>
  [first, ...others].map(serviceName).filter(Boolean).join(", ");

/** The same where the specialty of a single one stands below it. */
export const titlesOf = (request: DeferredObject): string =>
  request.others?.length ? namesOf(request) : (request.activityTitle ?? "");

/** Leads to the clinic's own form and lets the platform know of the request. */
export async function submitFilledIn(
  KIV: Kiv,
  asked: DeferredObject,
  { answers, requestedFor, formFields }: FilledIn & { formFields: Record<string, string> },
): Promise<void> {
  const request = await withOwnPrescription(KIV, asked, requestedFor);
  const { others = [], ...first } = request;
  // First, since the form may take the whole page away.
  for (const service of [first, ...others]) {
    makeDeferredRequest(KIV, answers, false, null, null, { ...first, ...service }, requestedFor);
  }
  openOwnForm(KIV, request, formFields);
}

/** The same without a page of the request's own. False when nobody can tell whom it is for, which the person then knows. */
export async function submitDeferredRequest(KIV: Kiv, request: DeferredObject): Promise<boolean> {
  const requestedFor = (await personAskedFor(KIV, request)) ?? "";
  const formFields = await relativeFields(KIV, requestedFor);
  if (!formFields) return false;
  await submitFilledIn(KIV, request, { answers: {}, requestedFor, formFields });
  return true;
}

/** `formFields` say whom the request is for, and what was filled in. */
export function openOwnForm(KIV: Kiv, request: DeferredObject, formFields: Record<string, string>): void {
  const form = createDeferredForm(KIV, { ...request, activityTitle: titlesOf(request) });
  form.append(...Object.entries(formFields).map(([name, value]) => createHiddenFormInput(name, value)));
  handleFormRedirection(KIV, form);
}

const personFields = "fname lname idnumber birthday gender address cp neighborhood city province region country".split(
  " ",
);

/**
 * Whom the request is for, on the clinic's own form, which names whoever is signed in by itself. Nothing when the platform
 * cannot tell, which the person then knows.
 */
export async function relativeFields(KIV: Kiv, userid: Id): Promise<Record<string, string> | undefined> {
  if (String(userid) === String(KIV.getLoggedUserId())) return {};
  const user = KIV.request("user:entity:new");
  const searchPath = `users/${pathSegment(userid)}`;
  const options = { searchPath, loading: { enabled: true }, preventThrowException: true };
  try {
    const { result, exception, msg } = await user.fetch(KIV, options);
    if (result !== "OK") {
      if (exception !== NO_ANSWER) KIV.execute("KIV:alert", { type: "danger", msg });
      return undefined;
    }
  } catch (failure) {
    if (failure instanceof HandledException || failure === undefined) return undefined;
    throw failure;
  }
  const hasStreetNumber = KIV.config.isSettingOn("showStreetNumberInAddress");
  const names = hasStreetNumber ? [...personFields, "street_number"] : personFields;
  const person = names.map((name) => [`requested_for_${name}`, String(user.get(name) ?? "")]);
  return { requested_for_userid: String(userid), ...Object.fromEntries(person) };
}
