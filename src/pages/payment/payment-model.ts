import type { Digits, Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { isOpenByLink } from "../../core/session/link-session.ts";
import { t } from "../../phrases/translator.ts";
import { onlinePrice } from "../../records/reservation-price.ts";
import { isReservationResourceVisible } from "../../records/reservation-status.ts";
import { paymentKey } from "../../services/payments-under-way.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import type { ProviderModule } from "./contract.ts";
import { kioskEnd } from "./kiosk.ts";
import type { PaymentEntity, PaymentKind, PaymentModel } from "./model.ts";
import { loadProvider } from "./providers/index.ts";
import { getPayable } from "./requests.ts";
import { callingApp, entryAddress, returnAddresses } from "./return-addresses.ts";

type Person = Id | null | undefined;

/**
 * Cards are kept for whoever is signed in. Staff pay for many people, and must not charge one for another; a link to pay
 * may have been sent on to whoever pays, unless the patient's own phone app has asked for it.
 */
export const keepsCards = (KIV: Kiv): boolean =>
  !KIV.isAdminLoggedIn() && (!KIV.isFromAuthModePayment() || callingApp(KIV, "reservation") !== undefined);

const underscored = (text: string) => text.replaceAll(" ", "_");

function returnPages(KIV: Kiv, kind: PaymentKind, entityId: Id, person: Person) {
  const [id, userid] = [pathSegment(entityId), pathSegment(person)];
  if (kind === "reservation" && KIV.isKioskKiv()) {
    return { ok: kioskEnd(entityId), cancel: kioskEnd(entityId, "unpaid") };
  }
  const forPatient = empty(person) ? "" : `userid/${userid}`;
  // The payment's own page tells staff what has become of it, and leads on to the patient's appointment.
  if (kind !== "request" && KIV.isAdminLoggedIn()) {
    const patient = empty(person) ? "patients" : `patients/user/${userid}`;
    const page = kind === "document" ? "document" : "pay";
    return {
      ok: ["payment", `payment/${page}/${id}${forPatient && `/${forPatient}`}`],
      cancel: ["patients", kind === "document" ? patient : `${patient}/print/${id}`],
    };
  }
  // What is paid tells what has become of its payment, also of one that was called off.
  switch (kind) {
    case "reservation": {
      const appointment = ["reservations", `${forPatient && `${forPatient}/`}print/${id}`];
      return { ok: appointment, cancel: appointment };
    }
    case "document": {
      // By a link for the payment the health record stays closed, and that page tells the same.
      const document = isOpenByLink(KIV, "dossier")
        ? ["dossier", `user/${userid}/documents/${id}`]
        : ["payment", `payment/document/${id}/userid/${userid}`];
      return { ok: document, cancel: document };
    }
    case "request": {
      const route = `payment/request/${id}/userid/${userid}`;
      return { ok: ["payment", `${route}/success`], cancel: ["payment", `${route}/failed`] };
    }
  }
}

/** What the platform has to know to bring the patient back from the provider's page. */
export function fetchingPaymentParams(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  userid: Person,
  episodeid?: Person,
): Record<string, unknown> {
  const key = paymentKey(kind, id);
  const unpaid = entryAddress(KIV, key, "unpaid");
  const entries = { success: entryAddress(KIV, key, "paid"), cancel: unpaid, error: unpaid };
  const addresses = returnAddresses(KIV, kind, id, userid, episodeid, entries);
  const { ok, cancel } = returnPages(KIV, kind, id, userid);
  return {
    from_payment: 1,
    payment_redirect_success_url: addresses.success,
    payment_redirect_cancel_url: addresses.cancel,
    payment_redirect_error_url: addresses.error,
    payment_return_dbName: KIV.getDbName(),
    payment_return_memberid: KIV.getLoggedUserId(),
    payment_ok_return_page: ok[0],
    payment_ok_return_route: ok[1],
    payment_cancel_return_page: cancel[0],
    payment_cancel_return_route: cancel[1],
    payment_ko_return_page: KIV.getCurrentPage(),
    payment_ko_return_route: KIV.getCurrentRoute(),
    ...(KIV.fromMobileApp() && { payment_mobileapp: 1 }),
  };
}

function itemText(KIV: Kiv, entity: PaymentEntity, kind: PaymentKind): string {
  if (kind === "request") return String(entity.payment_reason ?? "");
  if (kind === "document") return `${t(entity.category_description ?? "")} ${t("For the Day")} ${entity.created ?? ""}`;
  const { typologyTitle, activity_web_title, activityTitle, start_date, startTime, resourceName } = entity;
  const service = `${typologyTitle} - ${empty(activity_web_title) ? activityTitle : activity_web_title}`;
  const time = `${t("For the Day")} ${start_date} ${t("Reservation Summary hour")} ${startTime}`;
  const isDoctorNamed = isReservationResourceVisible(KIV, entity) && !empty(resourceName);
  return `${service} ${time}${isDoctorNamed ? ` ${t("With")} ${resourceName}` : ""}`;
}

/** What the patient pays for it. */
export const amountOf = (entity: PaymentEntity, kind: PaymentKind): Digits =>
  kind === "reservation" ? onlinePrice(entity) : (entity.price ?? "");

/** The record of one payment, before its provider completes it. The payer is whoever is signed in. */
export function createPaymentModel(
  KIV: Kiv,
  id: Id,
  userid: Person,
  entity: PaymentEntity,
  kind: PaymentKind,
): PaymentModel {
  const payer = KIV.getLoggedUserData() ?? {};
  const last_name = `${payer.lname ?? ""}${empty(payer.lname_2) ? "" : ` ${payer.lname_2}`}`;
  const item_name = itemText(KIV, entity, kind);
  const at = String(id).indexOf("@");
  const [localId, dbName] = at > 0 ? [String(id).slice(0, at), String(id).slice(at + 1)] : [id, KIV.getDbName()];
  const amount = amountOf(entity, kind);
  const addresses = returnAddresses(KIV, kind, id, userid, entity.episodeid, {
    success: entity.payment_success_return_url ?? "",
    cancel: entity.payment_cancel_return_url ?? "",
    error: entity.payment_error_return_url ?? "",
  });
  const { user_payment, payment_data } = entity;
  return {
    method: entity.payment_method ?? "",
    endpoint: entity.payment_endpoint ?? "",
    account: "",
    account_type: "",
    currency_code: entity.payment_currency_code ?? "",
    amount,
    subtotal: amount,
    item_name,
    first_name: payer.fname ?? "",
    last_name,
    email: payer.email ?? "",
    address1: payer.address ?? "",
    zip: payer.cp ?? "",
    city: payer.city ?? "",
    custom: `${dbName}###${localId}`,
    notify_url: entity.payment_notify_url ?? "",
    return: addresses.success,
    cancel_return: addresses.cancel,
    error_return: addresses.error,
    lc: "",
    cbt: "",
    night_phone_a: "",
    template: "",
    timestamp: "",
    hash: "",
    ...(payment_data && !empty(payment_data) && { business: payment_data.data_1 ?? "" }),
    ...(user_payment &&
      !empty(user_payment) && {
        user_payment: { ...user_payment, card_type: user_payment.card_type?.toLowerCase() },
        user_paymentid: user_payment.user_paymentid,
      }),
    invoice: underscored(`${last_name} ${item_name}`),
  };
}

export interface OpenedPayment {
  response: PaymentEntity;
  /** Missing where there is nothing to pay online. */
  provider: ProviderModule | undefined;
  /** Missing without a provider, or when it has led the patient elsewhere. */
  payment_model: PaymentModel | undefined;
}

/** Fetches what is to be paid, with its provider. Rejects when either cannot be had. */
export async function getPaymentEntity(KIV: Kiv, id: Id, userid: Person, kind: PaymentKind): Promise<OpenedPayment> {
  // The phone app goes back to the document's episode, which only the document tells.
  const needsEpisode = kind === "document" && callingApp(KIV, kind) !== undefined;
  const episodeid = needsEpisode ? (await getPayable(KIV, kind, id, userid)).episodeid : undefined;
  const query = fetchingPaymentParams(KIV, kind, id, userid, episodeid);
  const received = await getPayable(KIV, kind, id, userid, query);
  const response = keepsCards(KIV) ? received : { ...received, user_payment: null };
  const provider = await loadProvider(KIV, response.payment_method, response.payment_data);
  if (!provider) return { response, provider, payment_model: undefined };
  const model = createPaymentModel(KIV, id, userid, response, kind);
  const payment_model = provider.ProviderUtilities.completePaymentModel(
    KIV,
    model,
    response,
    kind === "reservation" ? (userid ?? null) : null,
    kind,
  );
  return { response, provider, payment_model };
}
