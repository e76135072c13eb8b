/*
 * Sends a patient's wish for an appointment, or for cancelling one, down two routes.
 * `makeDeferredRequest` posts it to the platform through `KIV.ajaxRest`, while the two form
 * functions return a hidden form for the clinic's own page, which the caller gets back as an
 * element. Both routes first collect `[name, value]` pairs from the record: some fields are passed
 * on even when they have no value, others are dropped when empty. The forms also carry the
 * instance, the language and how the patient can be led back.
 */
import { requireApp } from "../core/app-argument.ts";
import type { Id, ResponseEnvelope } from "../core/envelope.ts";
import { log } from "../core/environment.ts";
import type { Kiv } from "../core/kiv.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { isMobileApp } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { createHiddenForm, externalLinkProtocolValidator } from "./form-posting.ts";

/** What a patient asked for when no slot could be booked; kept in the session store until it is sent. */
export interface DeferredObject {
  activityid?: Id;
  activityTitle?: string;
  typologyTitle?: string;
  /** In which the service is named. */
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
  /** Where the widget search's records name the clinic's own form. */
  app_request_url?: string | null;
  /** Further services that are asked for together with this one. */
  others?: Pick<DeferredObject, "activityid" | "activityTitle" | "typologyTitle">[];
  /**
   * Lets a record carry further properties of any type. They are not sent along by themselves,
   * because the functions below pick fields by name.
   */
  [name: string]: unknown;
}

export interface DeferredCancellation {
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

type Fields = [name: string, value: unknown][];

/**
 * Keeps the order of `names`, and also keeps a name that the record lacks, with the value
 * undefined. Wrap the result in `filled` where such a field must not be sent.
 */
const fieldsOf = (record: object, names: string[]): Fields => names.map((name) => [name, Reflect.get(record, name)]);
const filled = (fields: Fields): Fields => fields.filter(([, value]) => !empty(value));

/** Asks the clinic to call the patient back. */
export function makeDeferredRequest(
  KIV: Kiv,
  extra: Record<string, unknown> | null | undefined,
  loading: boolean,
  onDone: ((answer?: ResponseEnvelope) => void) | null | undefined,
  onFail: ((failure?: unknown) => void) | null | undefined,
  deferred: DeferredObject,
  requestedFor: Id | null = null,
  options: RequestOptions = {},
): void {
  requireApp(KIV);
  // A later pair replaces an earlier one of the same name, so `extra` has the last word: with
  // `areaid` 3 in the record and `{ areaid: 7 }` in `extra`, 7 is sent. The logged user is used
  // only if `requestedFor` is null or undefined.
  const data = Object.fromEntries([
    ...filled(fieldsOf(deferred, ["insuranceid", "areaid"])),
    ...fieldsOf(deferred, ["activityTitle", "typologyTitle", "areaTitle", "areaAddress"]),
    ["requested_for_userid", requestedFor ?? KIV.getLoggedUserId()],
    ...fieldsOf(deferred, [
      "activityTags",
      "prescription_code",
      "prescription_doctor",
      "prescription_priority",
      "prescription_summary",
    ]),
    ...filled(fieldsOf(deferred, ["from_fallback", "resourceName", "resourceid", "areaRegion"])),
    ...Object.entries(extra ?? {}),
  ]);
  // Wraps a callback that may be missing, so that the outcome is logged in either case. As
  // `report(onFail)` is a function even without `onFail`, a rejected request counts as handled.
  const report =
    <Outcome>(callback: ((outcome: Outcome) => void) | null | undefined) =>
    (outcome: Outcome) => {
      log(KIV, outcome);
      callback?.(outcome);
    };
  // `options` comes last and replaces whole entries: an `ajax` in it discards the method and the
  // data built above, not just parts of them. Both handlers go into one `then`, so an error thrown
  // by `onDone` does not lead to `onFail`.
  KIV.ajaxRest({
    searchPath: `activities/${pathSegment(deferred.activityid)}/_apprequest`,
    ajax: { options: { method: "POST" }, data },
    loading: { enabled: loading },
    acceptsEmptyAnswer: true,
    preventThrowException: Boolean(onFail),
    ...options,
  }).then(report(onDone), report(onFail));
}

/** Tells the clinic's page how to lead the patient back. */
function originFields(): Fields {
  // The app is named as the origin only if its `schemaUrl` is known as well. Without it, even the
  // phone app reports "web".
  const schemaUrl = window.KIV_globals?.customerConfig?.schemaUrl;
  return isMobileApp() && schemaUrl
    ? [
        ["from", "app"],
        ["schemaUrl", schemaUrl],
      ]
    : [["from", "web"]];
}

/**
 * `lang` is the configured language here, not the `lang` of the deferred record.
 */
const instanceFields = (KIV: Kiv): Fields => [
  ["dbName", KIV.getDbName()],
  ["lang", KIV.config.get("lang")],
];

/** The request as a form for the clinic's own page. */
export function createDeferredForm(KIV: Kiv, deferred: DeferredObject): HTMLFormElement {
  requireApp(KIV);
  // Uses `||` so that an empty `deferredTarget` also falls back to `app_request_url`.
  const target = deferred.kivBookabilityOptions?.deferredTarget || deferred.app_request_url;
  return createHiddenForm("deferredForm", externalLinkProtocolValidator(KIV, target), [
    ...fieldsOf(deferred, ["insuranceid", "activityid", "activityTitle", "typologyTitle"]),
    ...instanceFields(KIV),
    ...filled(fieldsOf(deferred, ["areaTitle", "areaAddress", "areaRegion", "areaProvince", "activityTags"])),
    ...originFields(),
    ...(KIV.isLoggedIn() ? Object.entries(KIV.getMainLoggedUserData()) : []),
  ]);
}

/** The wish to cancel, for clinics that take cancellations on a page of their own. */
export function createCancelDeferredForm(KIV: Kiv, reservation: DeferredCancellation): HTMLFormElement {
  requireApp(KIV);
  // Has the same form name as the request, so `request_type` is what marks it as a cancellation.
  // `lname2` wins over `lname_2` if both are filled, and either is sent as `lname_2`; if both are
  // empty, the field is left out.
  return createHiddenForm("deferredForm", externalLinkProtocolValidator(KIV, reservation.deferred_cancel_url), [
    ...fieldsOf(reservation, [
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
    ...instanceFields(KIV),
    ["user_name", `${reservation.fname} ${reservation.lname}`],
    ...filled([["lname_2", reservation.lname2 || reservation.lname_2]]),
    ...originFields(),
  ]);
}
