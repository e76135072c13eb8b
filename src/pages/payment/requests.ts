import { constants } from "../../core/constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id, ResponseEnvelope } from "../../core/platform-data.ts";
import type { RequestData } from "../../core/requests/request-types.ts";
import { isSessionLost } from "../../core/requests/response-check.ts";
import { checkResponseOrUndefined, fetchUncheckedResponse } from "../../core/requests/unchecked-response.ts";
import { isUserOrFamilyMember } from "../../records/link-for-other-user.ts";
import { isPaymentRefunded } from "../../records/reservation-status.ts";
import { fetchUserInBackground } from "../../records/user-requests.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import type { PayableRecord, PaymentKind } from "./payment-types.ts";
import { PAYMENT_NOT_SENT_CODE } from "./provider-contract.ts";

/** The platform's path for each kind of payment, and the name of its id field. */
const ENDPOINT_BY_KIND = {
  reservation: { collection: "reservations", idField: "resid" },
  document: { collection: "downloads", idField: "downloadid" },
  request: { collection: "payment_requests", idField: "requestid" },
} as const satisfies Record<PaymentKind, object>;

/**
 * The record cannot be paid, because the platform does not return it or its payment provider is unknown. The message
 * contains the reason.
 */
export class RecordRefusedError extends Error {}

const PATIENT_NAME_FIELDS = ["social_name", "fname", "lname", "lname2", "lname_2", "birthday"] as const;

/**
 * Fetches the patient's name for staff. Only appointments contain the name, but staff need to see whose document or
 * request they pay.
 */
async function fetchPatientName(KIV: Kiv, kind: PaymentKind, userid?: Id | null): Promise<Partial<PayableRecord>> {
  if (kind === "reservation" || empty(userid) || !KIV.isAdminLoggedIn()) return {};
  const user = await fetchUserInBackground(KIV, userid as Id).catch(() => undefined);
  return pickKeys(user, PATIENT_NAME_FIELDS);
}

/**
 * Returns the record from the response. Marks a document whose payment was refunded as unpaid, because only documents
 * can be paid again after a refund.
 */
function parsePayableRecord(kind: PaymentKind, response: ResponseEnvelope): PayableRecord | undefined {
  const value = response.return as (PayableRecord & { results?: PayableRecord }) | undefined;
  const record = value?.results ?? value;
  const isPayableAgain = kind === "document" && record !== undefined && isPaymentRefunded(record);
  return isPayableAgain ? { ...record, payment_status: constants.RES_PENDING_PAYMENT } : record;
}

/**
 * Fetches the current record. Rejects with `RecordRefusedError` if the platform does not return the record, and with
 * another error if there is no response. Rejects with undefined if the patient has already seen an alert.
 */
export async function fetchPayableRecord(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  userid?: Id | null,
  query: RequestData = {},
): Promise<PayableRecord> {
  const patient = fetchPatientName(KIV, kind, userid);
  const rawResponse = await fetchUncheckedResponse(KIV, {
    searchPath: `${ENDPOINT_BY_KIND[kind].collection}/${encodePathSegment(id)}`,
    querystring: { ...query, ...(!empty(userid) && { userid }) },
    ajax: { options: { method: "GET", nocache: 1 } },
  });
  const response = rawResponse && checkResponseOrUndefined(KIV, rawResponse);
  if (!response) return Promise.reject(rawResponse ? undefined : new Error("The platform did not answer"));
  const entity = parsePayableRecord(kind, response);
  if (response.result !== "OK" || !entity) {
    // Adds a hint if the link may be for another patient, for example a relative with an own account.
    const isForOtherUser = !empty(userid) && !KIV.isAdminLoggedIn() && !isUserOrFamilyMember(KIV, userid);
    const hint = response.result === "ERROR" && isForOtherUser && t("Kiv Payment Of Another Account");
    throw new RecordRefusedError([response.msg, hint].filter(Boolean).join(" "));
  }
  return { ...(await patient), ...entity };
}

/**
 * Fetches the current record without showing errors, apart from an expired session. Returns undefined if the request
 * fails.
 */
export async function fetchPayableRecordSilently(
  KIV: Kiv,
  { kind, id, userid }: { kind: PaymentKind; id: Id; userid?: Id | null | undefined },
): Promise<PayableRecord | undefined> {
  const response = await fetchUncheckedResponse(KIV, {
    searchPath: `${ENDPOINT_BY_KIND[kind].collection}/${encodePathSegment(id)}`,
    querystring: empty(userid) ? {} : { userid },
    ajax: { options: { method: "GET", nocache: 1 } },
  });
  // Opens the sign-in page if the session has expired. Afterwards the user returns here, and the page checks again.
  if (response && isSessionLost(response)) checkResponseOrUndefined(KIV, response);
  return response?.result === "OK" ? parsePayableRecord(kind, response) : undefined;
}

/** Fields that are not sent to the platform, because it does not need them or has better values. */
const INTERNAL_FIELDS = ["cancel_return", "return", "notify_url", "public_key", "business", "account", "account_type"];

export const omitInternalFields = (data: RequestData): RequestData =>
  Object.fromEntries(Object.entries(data).filter(([name]) => !INTERNAL_FIELDS.includes(name)));

/**
 * Returns the data without the stored card's id if the patient has chosen another card or PayPal account for this
 * payment. Otherwise the platform would charge the stored card.
 */
function omitReplacedCardId(data: RequestData): RequestData {
  if (empty(data.payment_method_nonce) && empty(data.paymillToken)) return data;
  const { user_paymentid: _, ...dataWithoutStoredCard } = data;
  return dataWithoutStoredCard;
}

/**
 * Sends the payment to the platform, which charges the patient. Returns undefined if it is unknown whether the patient
 * was charged.
 */
export async function postPayment(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  data: RequestData,
  requestContext: RequestContext,
  onResponseDiscarded?: () => void,
): Promise<ResponseEnvelope | undefined> {
  const { collection, idField } = ENDPOINT_BY_KIND[kind];
  const rawResponse = await fetchUncheckedResponse(KIV, {
    searchPath: `${collection}/${encodePathSegment(id)}/_pay`,
    ajax: { options: { method: "POST" }, data: { ...omitReplacedCardId(omitInternalFields(data)), [idField]: id } },
    requestContext,
    onResponseDiscarded,
  });
  const wasSignedOut = !KIV.isLoggedIn();
  const response = rawResponse && checkResponseOrUndefined(KIV, rawResponse);
  // Without a session, the platform refuses the request before it charges anything.
  if (!rawResponse || !isSessionLost(rawResponse)) return response;
  return wasSignedOut ? { ...rawResponse, exception: PAYMENT_NOT_SENT_CODE } : rawResponse;
}
