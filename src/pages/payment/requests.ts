import { constants } from "../../core/constants.ts";
import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { isSessionLost } from "../../core/requests/answer-check.ts";
import { answerOrNothing, checked } from "../../core/requests/certain-answer.ts";
import type { RequestData } from "../../core/requests/request-types.ts";
import { t } from "../../phrases/translator.ts";
import { isOfFamily } from "../../records/link-of-other.ts";
import { isPaymentReturned } from "../../records/reservation-status.ts";
import { lookUpUser } from "../../records/user-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import { NOT_SENT } from "./contract.ts";
import type { PaymentEntity, PaymentKind } from "./model.ts";

/** Where the platform keeps what can be paid, and under which name it wants the id of a payment. */
const resources = {
  reservation: { collection: "reservations", idField: "resid" },
  document: { collection: "downloads", idField: "downloadid" },
  request: { collection: "payment_requests", idField: "requestid" },
} as const satisfies Record<PaymentKind, object>;

/** The platform refused to show a record; its message says why. */
export class RefusedEntity extends Error {}

const nameFields = ["social_name", "fname", "lname", "lname2", "lname_2", "birthday"] as const;

/** Only appointments name their patient, and staff have to see whose document or request they pay. */
async function patientOfRecord(KIV: Kiv, kind: PaymentKind, userid?: Id | null): Promise<Partial<PaymentEntity>> {
  if (kind === "reservation" || empty(userid) || !KIV.isAdminLoggedIn()) return {};
  const user = await lookUpUser(KIV, userid as Id).catch(() => undefined);
  return pickKeys(user, nameFields);
}

/** A document whose payment was given back is to be paid like any other. For an appointment that is the end. */
function readPayable(kind: PaymentKind, answer: ResponseEnvelope): PaymentEntity | undefined {
  const value = answer.return as (PaymentEntity & { results?: PaymentEntity }) | undefined;
  const record = value?.results ?? value;
  const isDueAgain = kind === "document" && record !== undefined && isPaymentReturned(record);
  return isDueAgain ? { ...record, payment_status: constants.RES_PENDING_PAYMENT } : record;
}

/** The record as it stands now. Rejects with `RefusedEntity`, or with nothing when the patient has been told already. */
export async function getPayable(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  userid?: Id | null,
  query: RequestData = {},
): Promise<PaymentEntity> {
  const patient = patientOfRecord(KIV, kind, userid);
  const received = await answerOrNothing(KIV, {
    searchPath: `${resources[kind].collection}/${pathSegment(id)}`,
    querystring: { ...query, ...(!empty(userid) && { userid }) },
    ajax: { options: { method: "GET", nocache: 1 } },
  });
  const answer = received && checked(KIV, received);
  if (!answer) return Promise.reject(received ? undefined : new Error("The platform did not answer"));
  const entity = readPayable(kind, answer);
  if (answer.result !== "OK" || !entity) {
    // A link in a message may be a relative's, who has an account of their own.
    const isOfOther = !empty(userid) && !KIV.isAdminLoggedIn() && !isOfFamily(KIV, userid);
    const hint = answer.result === "ERROR" && isOfOther && t("Kiv Payment Of Another Account");
    throw new RefusedEntity([answer.msg, hint].filter(Boolean).join(" "));
  }
  return { ...(await patient), ...entity };
}

/** The same for looking up behind the page: nothing when it cannot be told, and no word to the patient. */
export async function lookUp(
  KIV: Kiv,
  { kind, id, userid }: { kind: PaymentKind; id: Id; userid?: Id | null | undefined },
): Promise<PaymentEntity | undefined> {
  const answer = await answerOrNothing(KIV, {
    searchPath: `${resources[kind].collection}/${pathSegment(id)}`,
    querystring: empty(userid) ? {} : { userid },
    ajax: { options: { method: "GET", nocache: 1 } },
  });
  // The patient signs in anew and comes back here, where the page looks again.
  if (answer && isSessionLost(answer)) checked(KIV, answer);
  return answer?.result === "OK" ? readPayable(kind, answer) : undefined;
}

/** What the platform need not know, or knows better. */
const OWN_FIELDS = ["cancel_return", "return", "notify_url", "public_key", "business", "account", "account_type"];

export const withoutOwnFields = (data: RequestData): RequestData =>
  Object.fromEntries(Object.entries(data).filter(([name]) => !OWN_FIELDS.includes(name)));

/** A card entered for this payment only is the one that is charged, whatever is stored. */
function withOneCard(data: RequestData): RequestData {
  if (empty(data.payment_method_nonce) && empty(data.paymillToken)) return data;
  const { user_paymentid: _, ...once } = data;
  return once;
}

/** Charges. Nothing when it is unknown whether the platform did. */
export async function postPayment(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  data: RequestData,
  outcome: Outcome,
  onWithheld?: () => void,
): Promise<ResponseEnvelope | undefined> {
  const { collection, idField } = resources[kind];
  const received = await answerOrNothing(KIV, {
    searchPath: `${collection}/${pathSegment(id)}/_pay`,
    ajax: { options: { method: "POST" }, data: { ...withOneCard(withoutOwnFields(data)), [idField]: id } },
    outcome,
    onWithheld,
  });
  const hasSignedOut = !KIV.isLoggedIn();
  const answer = received && checked(KIV, received);
  // Who has no session is refused at the door: nothing was charged.
  if (!received || !isSessionLost(received)) return answer;
  return hasSignedOut ? { ...received, exception: NOT_SENT } : received;
}
