import { assertApp } from "../core/assert-app.ts";
import { log } from "../core/environment.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id, ResponseEnvelope } from "../core/platform-data.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { addHiddenFormToPage, externalLinkProtocolValidator } from "./form-posting.ts";

/**
 * A request to the clinic to arrange an appointment, for example because no slot could be booked. Kept in the session
 * storage until it is sent.
 */
export interface DeferredRequest {
  activityid?: Id;
  activityTitle?: string;
  typologyTitle?: string;
  /** The language of the service's title. */
  lang?: string;
  insuranceid?: Id;
  areaid?: Id;
  areaTitle?: string;
  areaAddress?: string;
  areaRegion?: string;
  areaProvince?: string;
  resourceid?: Id;
  resourceName?: string;
  activityTags?: unknown;
  prescription_code?: string;
  /** The identity number on the prescription. */
  user_idnumber?: string;
  prescription_doctor?: string;
  prescription_priority?: string | number;
  prescription_summary?: string;
  from_fallback?: unknown;
  kivBookabilityOptions?: { deferredTarget?: string | null } | null;
  /**
   * URL of the clinic's own form, in records of the older search page. Other records have
   * `kivBookabilityOptions.deferredTarget`.
   */
  app_request_url?: string | null;
  /** Other services that are requested together with this one. */
  others?: Pick<DeferredRequest, "activityid" | "activityTitle" | "typologyTitle">[];
  [name: string]: unknown;
}

export interface CancellationFormReservation {
  id: Id;
  activityid?: Id;
  activityTitle?: string;
  areaTitle?: string;
  insuranceid?: Id;
  typologyTitle?: string;
  fname?: string;
  lname?: string;
  lname_2?: string;
  lname2?: string;
  phone?: string;
  address?: string;
  deferred_cancel_url?: string | null;
}

type FieldEntries = [name: string, value: unknown][];

const pickFieldEntries = (record: object, names: string[]): FieldEntries =>
  names.map((name) => [name, Reflect.get(record, name)]);
const omitEmptyFieldEntries = (fields: FieldEntries): FieldEntries => fields.filter(([, value]) => !empty(value));

/** Sends the request to the clinic through the platform. */
export function makeDeferredRequest(
  KIV: Kiv,
  extraFields: Record<string, unknown> | null | undefined,
  loading: boolean,
  onDone: ((response?: ResponseEnvelope) => void) | null | undefined,
  onFail: ((failure?: unknown) => void) | null | undefined,
  deferredRequest: DeferredRequest,
  patientId: Id | null = null,
  options: RequestOptions = {},
): void {
  assertApp(KIV);
  const data = Object.fromEntries([
    ...omitEmptyFieldEntries(pickFieldEntries(deferredRequest, ["insuranceid", "areaid"])),
    ...pickFieldEntries(deferredRequest, ["activityTitle", "typologyTitle", "areaTitle", "areaAddress"]),
    ["requested_for_userid", patientId ?? KIV.getLoggedUserId()],
    ...pickFieldEntries(deferredRequest, [
      "activityTags",
      "prescription_code",
      "prescription_doctor",
      "prescription_priority",
      "prescription_summary",
    ]),
    ...omitEmptyFieldEntries(
      pickFieldEntries(deferredRequest, ["from_fallback", "resourceName", "resourceid", "areaRegion"]),
    ),
    ...Object.entries(extraFields ?? {}),
  ]);
  const logAndCall =
    <Result>(callback: ((result: Result) => void) | null | undefined) =>
    (result: Result) => {
      log(KIV, result);
      callback?.(result);
    };
  KIV.ajaxRest({
    searchPath: `activities/${encodePathSegment(deferredRequest.activityid)}/_apprequest`,
    ajax: { options: { method: "POST" }, data },
    loading: { enabled: loading },
    acceptsEmptyResponse: true,
    preventThrowException: Boolean(onFail),
    ...options,
  }).then(logAndCall(onDone), logAndCall(onFail));
}

/** Returns form fields with which the clinic's page can lead the patient back to the app. */
function getReturnToAppFields(): FieldEntries {
  const schemaUrl = window.KIV_globals?.customerConfig?.schemaUrl;
  return isMobileApp() && schemaUrl
    ? [
        ["from", "app"],
        ["schemaUrl", schemaUrl],
      ]
    : [["from", "web"]];
}

const getInstanceFields = (KIV: Kiv): FieldEntries => [
  ["dbName", KIV.getDbName()],
  ["lang", KIV.config.get("lang")],
];

/** Creates the form that sends the request to the clinic's own page, and adds the form to the document. */
export function createDeferredForm(KIV: Kiv, deferredRequest: DeferredRequest): HTMLFormElement {
  assertApp(KIV);
  const target = deferredRequest.kivBookabilityOptions?.deferredTarget || deferredRequest.app_request_url;
  return addHiddenFormToPage("deferredForm", externalLinkProtocolValidator(KIV, target), [
    ...pickFieldEntries(deferredRequest, ["insuranceid", "activityid", "activityTitle", "typologyTitle"]),
    ...getInstanceFields(KIV),
    ...omitEmptyFieldEntries(
      pickFieldEntries(deferredRequest, ["areaTitle", "areaAddress", "areaRegion", "areaProvince", "activityTags"]),
    ),
    ...getReturnToAppFields(),
    ...(KIV.isLoggedIn() ? Object.entries(KIV.getMainLoggedUserData()) : []),
  ]);
}

/**
 * Creates the form that sends a cancellation to the clinic's own page, and adds the form to the document. The form has
 * no action if the clinic has no page for cancellations.
 */
export function createCancelDeferredForm(KIV: Kiv, reservation: CancellationFormReservation): HTMLFormElement {
  assertApp(KIV);
  return addHiddenFormToPage("deferredForm", externalLinkProtocolValidator(KIV, reservation.deferred_cancel_url), [
    ...pickFieldEntries(reservation, [
      "activityid",
      "activityTitle",
      "areaTitle",
      "insuranceid",
      "typologyTitle",
      "fname",
      "lname",
      "phone",
    ]),
    ["request_type", "cancel_request"],
    ["resid", reservation.id],
    ["areaAddress", reservation.address],
    ...getInstanceFields(KIV),
    ["user_name", `${reservation.fname} ${reservation.lname}`],
    ...omitEmptyFieldEntries([["lname_2", reservation.lname2 || reservation.lname_2]]),
    ...getReturnToAppFields(),
  ]);
}
