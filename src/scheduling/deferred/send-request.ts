import type { Kiv } from "../../core/kiv.ts";
import { submitChange, untrackChange } from "../../core/page/change-tracker.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { createPageLeftCheck } from "../../core/page/page-left-check.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id, ResponseEnvelope } from "../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { getExceptionMessage, HandledException } from "../../core/requests/response-check.ts";
import { appRouter } from "../../framework/index.ts";
import { requestToClinicAlerts, requestToClinicChange } from "../../records/appointment-changes.ts";
import { User } from "../../records/user.ts";
import { addBirthdayToName, getFullName } from "../../records/user-fields.ts";
import { fetchUserInBackground } from "../../records/user-requests.ts";
import { createDeferredForm, type DeferredRequest, makeDeferredRequest } from "../../services/deferred-requests.ts";
import { createHiddenFormInput, handleFormRedirection } from "../../services/form-posting.ts";
import { handleAppWideError } from "../../shell/response-errors.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import { getServiceName } from "../../utilities/service-name.ts";
import { escapeHtml } from "../../utilities/text.ts";
import { getBookingDraft, updateBookingDraft } from "../booking-draft.ts";
import { LATEST_REQUEST_ALERT_KEY } from "./latest-request-alert.ts";
import { findDeferredRequestPatientId, omitOtherPatientsPrescription } from "./request-patient.ts";

/**
 * The result of a deferred request.
 * - "unknown": the connection was lost, so the result is unknown.
 * - "handled": no message is needed. The user has been notified already, for example that the session has expired, or
 * another user has signed in.
 *
 * `id` is the platform's id of the request, if there is one.
 */
export type DeferredRequestResult = DeferredRequestStatus & {
  /** Knows whether the request page is still shown, and notifies the user who has sent the request on any page. */
  requestContext?: RequestContext;
  /** The patient's name, if staff have sent the request. */
  patient?: string | undefined;
  patientId?: Id | undefined;
  /** The services, and the family member for whom they were requested. */
  subjectName?: string;
};

type DeferredRequestStatus =
  | { kind: "sent"; id?: Id; otherIds?: (Id | undefined)[] }
  | ({ kind: "unknown" } & PartialDelivery)
  | ({ kind: "handled" } & PartialDelivery)
  | ({ kind: "refused"; msg?: string } & PartialDelivery);

interface PartialDelivery {
  /** The part of the request that the clinic has not received, if another part has arrived. */
  missingPart?: DeferredRequest;
  receivedServiceNames?: string;
}

export const isDeferredRequestSent = (
  result: DeferredRequestResult,
): result is Extract<DeferredRequestResult, { kind: "sent" }> => result.kind === "sent";

/**
 * Returns the status for a response of the platform. Opens the sign-in or the maintenance page if the response requires
 * it. An empty response counts as sent.
 */
function handleDeferredRequestResponse(KIV: Kiv, response: ResponseEnvelope | undefined): DeferredRequestStatus {
  if (!response || response.result === "OK") return { kind: "sent", id: response?.return as Id | undefined };
  if (response.exception === NO_RESPONSE_EXCEPTION) return { kind: "unknown" };
  if (handleAppWideError(KIV, response)) return { kind: "handled" };
  return { kind: "refused", msg: response.result === "EXCEPTION" ? getExceptionMessage(KIV, response) : response.msg };
}

/**
 * Creates an alert that says which services have arrived and which are missing. Otherwise the user might send all of
 * them again, and the clinic would call twice.
 */
function getPartlySentAlert(
  result: Exclude<DeferredRequestResult, { kind: "sent" }>,
  missingPart: DeferredRequest,
): AlertOptions {
  const services = [result.receivedServiceNames ?? "", formatServiceNames(missingPart)].map(escapeHtml);
  if (result.kind === "unknown") {
    return { type: "warning", msg: t("Kiv Request Partly Unanswered", services), ignoreTimeout: true };
  }
  const reason = (result.kind === "refused" && result.msg) || "";
  return { type: "danger", msg: `${t("Kiv Request Partly Sent", services)} ${reason}`, ignoreTimeout: true };
}

/** Returns the message about a result, or undefined if the user has been notified already. */
export function getDeferredRequestAlert(result: DeferredRequestResult): AlertOptions | undefined {
  const alert = getStatusAlert(result);
  // Adds the names of the services only while the request page is shown, because `notify` adds them on other pages.
  const needsSubjectName =
    result.kind === "sent" && !result.patient && result.subjectName && result.requestContext?.isStillOnPage();
  if (alert && needsSubjectName) return { ...alert, msg: `${escapeHtml(result.subjectName)}: ${alert.msg}` };
  if (!alert || !result.patient) return alert;
  return { ...alert, msg: `${escapeHtml(result.patient)}: ${alert.msg ?? ""}` };
}

function getStatusAlert(result: DeferredRequestResult): AlertOptions | undefined {
  if (result.kind !== "sent" && result.missingPart) return getPartlySentAlert(result, result.missingPart);
  switch (result.kind) {
    case "sent":
      return requestToClinicAlerts.made();
    case "unknown":
      return requestToClinicAlerts.unknown();
    case "refused":
      return { type: "danger", msg: result.msg };
    default:
      return undefined;
  }
}

/**
 * Returns the key under which the request is tracked. Contains the patient, because the same service can be requested
 * for several people.
 */
const getRequestSubjectKey = (KIV: Kiv, request: DeferredRequest, patientId: Id | undefined): string =>
  `request:${patientId ?? KIV.getLoggedUserId()}:${formatServiceNames(request)}`;

/** Shows that the result of the request is still unknown. Call this when the user returns to such a request. */
export function notifyUnknownRequestResult(
  KIV: Kiv,
  request: DeferredRequest,
  { patientId, patient }: Partial<Pick<DeferredRequestFormValues, "patientId" | "patient">>,
): void {
  const subject = getRequestSubjectKey(KIV, request, patientId);
  KIV.execute("KIV:alert", { ...getDeferredRequestAlert({ kind: "unknown", patient }), subject });
}

export function notifyDeferredRequestResult(
  KIV: Kiv,
  result: DeferredRequestResult,
  alertOptions: AlertOptions = {},
): void {
  const alert = getDeferredRequestAlert(result);
  if (!alert) return;
  if (result.requestContext) result.requestContext.notify({ ...alert, ...alertOptions });
  else KIV.execute("KIV:alert", alert);
}

/**
 * Opens the next page after the request was sent: the search, or for staff the appointments of the patient. A kiosk
 * ends the session instead, as after a booking, so that the next person does not use it. If the user has left the
 * request page already, only an alert appears.
 */
export function leaveDeferredRequestPage(
  KIV: Kiv,
  alert: AlertOptions | undefined,
  requestContext?: RequestContext,
  patientId?: Id,
): void {
  if (requestContext && !requestContext.isStillOnPage()) {
    if (alert) requestContext.notify(alert);
    return;
  }
  // Replaces the request page in the browser's history, because its request was already sent.
  if (KIV.isKioskKiv()) KIV.changePage("availabilities", "kiosk/request", { alert, replace: true });
  else {
    const subject = alert?.type === "success" ? LATEST_REQUEST_ALERT_KEY : undefined;
    // `isFromPreviousPage` keeps the alert when the next page shows its own alert.
    const alertOnNextPage = alert && { ...alert, subject, isFromPreviousPage: true };
    const canOpenPatient = KIV.isAdminLoggedIn() && KIV.TM.isMenuPageVisibileForUserRole("patients");
    if (patientId && canOpenPatient)
      appRouter.runWithRedirects(() => KIV.goToMyReservations(patientId, alertOnNextPage));
    else KIV.changePage("search", null, { alert: alertOnNextPage, replace: true });
  }
}

/** The values of the request page that are sent with a deferred request. */
export interface DeferredRequestFormValues {
  formValues: Record<string, unknown>;
  patientId: Id;
  /** The patient's name, if staff send the request. */
  patient?: string | undefined;
  /** The request from the clinic's website that this request answers. */
  websiteRequest?: object;
}

const sendServiceRequest = (
  KIV: Kiv,
  request: DeferredRequest,
  { formValues, patientId }: Partial<DeferredRequestFormValues>,
  requestContext: RequestContext,
): Promise<DeferredRequestStatus> =>
  new Promise((resolve) =>
    makeDeferredRequest(
      KIV,
      formValues,
      true,
      (response) => resolve(handleDeferredRequestResponse(KIV, response)),
      null,
      request,
      patientId,
      // The pages handle errors themselves. Otherwise the request layer would replace the next page by an error page.
      {
        handlesNoResponse: true,
        bypassCheckResponse: true,
        requestContext,
        onResponseDiscarded: () => resolve({ kind: "handled" }),
      },
    ),
  );

const SERVICE_NAME_FIELDS = ["activityid", "activityTitle", "typologyTitle"] as const;

const RESPONSES_BY_STATUS: Record<DeferredRequestStatus["kind"], ResponseEnvelope | undefined> = {
  sent: { result: "OK" },
  unknown: { result: "ERROR", exception: NO_RESPONSE_EXCEPTION },
  refused: { result: "ERROR" },
  handled: undefined,
};

/**
 * Sends one request for each service until a request fails, and returns the result. Sends nothing if another user has
 * signed in.
 */
export async function sendDeferredRequestToPlatform(
  KIV: Kiv,
  deferredRequest: DeferredRequest,
  formValues?: DeferredRequestFormValues,
): Promise<DeferredRequestResult> {
  KIV.phoneCallForms?.deleteAll();
  const hasLeftPage = createPageLeftCheck();
  const ownerId = KIV.getLoggedUserId();
  const patientId = formValues?.patientId ?? (await findDeferredRequestPatientId(KIV, deferredRequest));
  const request = await omitOtherPatientsPrescription(KIV, deferredRequest, patientId);
  // Loads the patient's name before sending, because the connection may be lost afterwards.
  const patient = formValues?.patient ?? (await fetchPatientNameForStaff(KIV, patientId));
  // Sends nothing if another user has signed in meanwhile.
  if (KIV.getLoggedUserId() !== ownerId) return { kind: "handled" };
  const subjectName = [findFamilyMemberName(KIV, patientId), formatServiceNames(request)].filter(Boolean).join(", ");
  const subject = getRequestSubjectKey(KIV, request, patientId);
  let result = { kind: "handled" } as DeferredRequestResult;
  await submitChange(KIV, requestToClinicChange, {
    subject,
    subjectName,
    data: { patient, requests: [{ ...formValues?.websiteRequest }] },
    isShown: () => !hasLeftPage(),
    async send(requestContext) {
      result = {
        ...(await sendRequestForEachService(KIV, request, requestContext, { ...formValues, patientId })),
        requestContext,
      };
      return RESPONSES_BY_STATUS[result.kind];
    },
    // The pages show their own messages about the result.
    continueWithResult: () => true,
  });
  // Stops tracking the request, because its form stays open and shows that the result is unknown, also after a reload.
  if (formValues && result.kind === "unknown") untrackChange(KIV, subject);
  return { ...result, patient, patientId, subjectName };
}

/** Returns the patient's name, also for the account holder. Returns undefined if the user has no family members. */
function findFamilyMemberName(KIV: Kiv, userid: Id | undefined): string | undefined {
  const people = User.getReservationUsersByPatient(KIV);
  return Object.keys(people).length > 1 ? people[String(userid)]?.name : undefined;
}

/** Staff send requests for many patients, so their messages contain the patient's name. */
async function fetchPatientNameForStaff(KIV: Kiv, userid: Id | undefined): Promise<string | undefined> {
  if (!KIV.isAdminLoggedIn() || empty(userid)) return undefined;
  const user = await fetchUserInBackground(KIV, userid as Id).catch(() => undefined);
  return user && addBirthdayToName(getFullName(user).trim(), user.birthday_formatted || user.birthday);
}

async function sendRequestForEachService(
  KIV: Kiv,
  { others: otherServices = [], ...firstService }: DeferredRequest,
  requestContext: RequestContext,
  { formValues = {}, patientId }: Partial<DeferredRequestFormValues>,
): Promise<DeferredRequestStatus> {
  const { others: _, ...ownValues } = formValues;
  const ids: (Id | undefined)[] = [];
  for (const [position, service] of [firstService, ...otherServices].entries()) {
    // The form values may contain the names of the first service. Replaces them by the names of the service that is
    // sent now.
    const serviceNames = pickKeys(
      service as DeferredRequest,
      SERVICE_NAME_FIELDS.filter((name) => name in ownValues),
    );
    const request = { ...firstService, ...service };
    const status = await sendServiceRequest(
      KIV,
      request,
      { formValues: { ...ownValues, ...serviceNames }, patientId },
      requestContext,
    );
    if (status.kind !== "sent") {
      if (position === 0) return status;
      const sentServices = [firstService, ...otherServices].slice(0, position);
      updateBookingDraft(KIV, {
        receivedServiceIds: [
          ...(getBookingDraft(KIV, "receivedServiceIds") ?? []),
          ...sentServices.map((service) => String(service.activityid)),
        ],
      });
      const receivedServiceNames = sentServices.map(getServiceName).join(", ");
      return { ...status, receivedServiceNames, missingPart: { ...request, others: otherServices.slice(position) } };
    }
    ids.push(status.id);
  }
  const [id, ...otherIds] = ids;
  return { kind: "sent", id, ...(otherIds.length > 0 && { otherIds }) };
}

const formatServiceNames = ({ others: otherServices = [], ...firstService }: DeferredRequest): string =>
  [firstService, ...otherServices].map(getServiceName).filter(Boolean).join(", ");

/** Like `formatServiceNames`, but without the specialty if there is only one service. */
export const formatShortServiceNames = (request: DeferredRequest): string =>
  request.others?.length ? formatServiceNames(request) : (request.activityTitle ?? "");

export async function sendRequestAndOpenClinicForm(
  KIV: Kiv,
  deferredRequest: DeferredRequest,
  { formValues, patientId, formFields }: DeferredRequestFormValues & { formFields: Record<string, string> },
): Promise<void> {
  KIV.phoneCallForms?.deleteAll();
  const request = await omitOtherPatientsPrescription(KIV, deferredRequest, patientId);
  const { others: otherServices = [], ...firstService } = request;
  // Sends the requests first, because the form may replace the page.
  for (const service of [firstService, ...otherServices]) {
    makeDeferredRequest(KIV, formValues, false, null, null, { ...firstService, ...service }, patientId);
  }
  openClinicForm(KIV, request, formFields);
}

/**
 * Sends the request through the clinic's own form, without showing a request page of the app. Returns false if the
 * patient's data cannot be loaded, after the user was notified.
 */
export async function submitDeferredRequest(KIV: Kiv, request: DeferredRequest): Promise<boolean> {
  const patientId = (await findDeferredRequestPatientId(KIV, request)) ?? "";
  const formFields = await fetchPatientFormFields(KIV, patientId);
  if (!formFields) return false;
  await sendRequestAndOpenClinicForm(KIV, request, { formValues: {}, patientId, formFields });
  return true;
}

/** `formFields` contains the patient's data and the values of the form. */
export function openClinicForm(KIV: Kiv, request: DeferredRequest, formFields: Record<string, string>): void {
  const form = createDeferredForm(KIV, { ...request, activityTitle: formatShortServiceNames(request) });
  form.append(...Object.entries(formFields).map(([name, value]) => createHiddenFormInput(name, value)));
  handleFormRedirection(KIV, form);
}

const CLINIC_FORM_PATIENT_FIELDS =
  "fname lname idnumber birthday gender address cp neighborhood city province region country".split(" ");

/**
 * Returns the patient's data for the clinic's own form. Returns an empty object for the signed-in user, because the
 * form already contains this user. Returns undefined if loading fails, after the user was notified.
 */
export async function fetchPatientFormFields(KIV: Kiv, userid: Id): Promise<Record<string, string> | undefined> {
  if (String(userid) === String(KIV.getLoggedUserId())) return {};
  const user = KIV.request("user:entity:new");
  const searchPath = `users/${encodePathSegment(userid)}`;
  const options = { searchPath, loading: { enabled: true }, preventThrowException: true };
  try {
    const { result, exception, msg } = await user.fetch(KIV, options);
    if (result !== "OK") {
      if (exception !== NO_RESPONSE_EXCEPTION) KIV.execute("KIV:alert", { type: "danger", msg });
      return undefined;
    }
  } catch (failure) {
    if (failure instanceof HandledException || failure === undefined) return undefined;
    throw failure;
  }
  const hasStreetNumber = KIV.config.isSettingOn("showStreetNumberInAddress");
  const names = hasStreetNumber ? [...CLINIC_FORM_PATIENT_FIELDS, "street_number"] : CLINIC_FORM_PATIENT_FIELDS;
  const person = names.map((name) => [`requested_for_${name}`, String(user.get(name) ?? "")]);
  return { requested_for_userid: String(userid), ...Object.fromEntries(person) };
}
