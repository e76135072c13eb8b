import type { Kiv } from "../../core/kiv.ts";
import type { Id, NumericValue } from "../../core/platform-data.ts";
import { isPageAllowedForLink } from "../../core/session/link-session.ts";
import { getOnlinePrice } from "../../records/reservation-price.ts";
import { isReservationResourceVisible } from "../../records/reservation-status.ts";
import { buildPaymentKey } from "../../services/pending-payments.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { getKioskEndRoute } from "./kiosk-end-page.ts";
import type { PayableRecord, PaymentKind, PaymentModel } from "./payment-types.ts";
import type { ProviderModule } from "./provider-contract.ts";
import { loadProvider } from "./providers/index.ts";
import { fetchPayableRecord } from "./requests.ts";
import { findPhoneAppScheme, getPaymentResultUrl, getReturnUrls } from "./return-urls.ts";

type OptionalId = Id | null | undefined;

/**
 * Returns whether the user can store a card. Staff cannot, because they pay for many patients. Users of a payment link
 * cannot, because they may not be the patient. Links from the patient's phone app are an exception.
 */
export const canStoreCards = (KIV: Kiv): boolean =>
  !KIV.isAdminLoggedIn() && (!KIV.isFromAuthModePayment() || findPhoneAppScheme(KIV, "reservation") !== undefined);

const replaceSpacesWithUnderscores = (text: string) => text.replaceAll(" ", "_");

function getReturnPages(KIV: Kiv, kind: PaymentKind, entityId: Id, patientId: OptionalId) {
  const [id, userid] = [encodePathSegment(entityId), encodePathSegment(patientId)];
  if (kind === "reservation" && KIV.isKioskKiv()) {
    return { ok: getKioskEndRoute(entityId), cancel: getKioskEndRoute(entityId, "unpaid") };
  }
  const userPath = empty(patientId) ? "" : `userid/${userid}`;
  // After a payment, returns staff to the payment page, which opens the patient's appointment or list of appointments
  // with the result. After a cancelled payment, staff return to the patient's page.
  if (kind !== "request" && KIV.isAdminLoggedIn()) {
    const patientRoute = empty(patientId) ? "patients" : `patients/user/${userid}`;
    const page = kind === "document" ? "document" : "pay";
    return {
      ok: ["payment", `payment/${page}/${id}${userPath && `/${userPath}`}`],
      cancel: ["patients", kind === "document" ? patientRoute : `${patientRoute}/print/${id}`],
    };
  }
  // Returns the patient to a page that shows the payment status of the record, even if the patient has cancelled the
  // payment.
  switch (kind) {
    case "reservation": {
      const appointmentPage = ["reservations", `${userPath && `${userPath}/`}print/${id}`];
      return { ok: appointmentPage, cancel: appointmentPage };
    }
    case "document": {
      // Returns to the payment page if the user came through a payment link, because such a link does not give access
      // to the health record.
      const documentPage = isPageAllowedForLink(KIV, "dossier")
        ? ["dossier", `user/${userid}/documents/${id}`]
        : ["payment", `payment/document/${id}/userid/${userid}`];
      return { ok: documentPage, cancel: documentPage };
    }
    case "request": {
      const route = `payment/request/${id}/userid/${userid}`;
      return { ok: ["payment", `${route}/success`], cancel: ["payment", `${route}/failed`] };
    }
  }
}

/** Returns the parameters with which the platform can return the patient from the provider's page to the app. */
export function fetchingPaymentParams(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  userid: OptionalId,
  episodeid?: OptionalId,
): Record<string, unknown> {
  const key = buildPaymentKey(kind, id);
  const unpaidUrl = getPaymentResultUrl(KIV, key, "unpaid");
  const redirectUrls = { success: getPaymentResultUrl(KIV, key, "paid"), cancel: unpaidUrl, error: unpaidUrl };
  const returnUrls = getReturnUrls(KIV, kind, id, userid, episodeid, redirectUrls);
  const { ok, cancel } = getReturnPages(KIV, kind, id, userid);
  return {
    from_payment: 1,
    payment_redirect_success_url: returnUrls.success,
    payment_redirect_cancel_url: returnUrls.cancel,
    payment_redirect_error_url: returnUrls.error,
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

function getItemName(KIV: Kiv, entity: PayableRecord, kind: PaymentKind): string {
  if (kind === "request") return String(entity.payment_reason ?? "");
  if (kind === "document") return `${t(entity.category_description ?? "")} ${t("For the Day")} ${entity.created ?? ""}`;
  const { typologyTitle, activity_web_title, activityTitle, start_date, startTime, resourceName } = entity;
  const service = `${typologyTitle} - ${empty(activity_web_title) ? activityTitle : activity_web_title}`;
  const time = `${t("For the Day")} ${start_date} ${t("Reservation Summary hour")} ${startTime}`;
  const hasDoctorName = isReservationResourceVisible(KIV, entity) && !empty(resourceName);
  return `${service} ${time}${hasDoctorName ? ` ${t("With")} ${resourceName}` : ""}`;
}

/** Returns the price of the record. For an appointment, this is the online price. */
export const getPayableAmount = (entity: PayableRecord, kind: PaymentKind): NumericValue =>
  kind === "reservation" ? getOnlinePrice(entity) : (entity.price ?? "");

/** Creates the payment data before the provider completes them. The payer is the signed-in user. */
export function createPaymentModel(
  KIV: Kiv,
  id: Id,
  userid: OptionalId,
  entity: PayableRecord,
  kind: PaymentKind,
): PaymentModel {
  const payer = KIV.getLoggedUserData() ?? {};
  const last_name = `${payer.lname ?? ""}${empty(payer.lname_2) ? "" : ` ${payer.lname_2}`}`;
  const item_name = getItemName(KIV, entity, kind);
  const separatorIndex = String(id).indexOf("@");
  const [localId, dbName] =
    separatorIndex > 0
      ? [String(id).slice(0, separatorIndex), String(id).slice(separatorIndex + 1)]
      : [id, KIV.getDbName()];
  const amount = getPayableAmount(entity, kind);
  const returnUrls = getReturnUrls(KIV, kind, id, userid, entity.episodeid, {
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
    return: returnUrls.success,
    cancel_return: returnUrls.cancel,
    error_return: returnUrls.error,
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
    invoice: replaceSpacesWithUnderscores(`${last_name} ${item_name}`),
  };
}

export interface LoadedPayment {
  response: PayableRecord;
  /** Undefined if the record cannot be paid online. */
  provider: ProviderModule | undefined;
  /**
   * Undefined if there is no provider, or if the payment is impossible. In the second case, the provider has opened
   * another page.
   */
  payment_model: PaymentModel | undefined;
}

/** Fetches the record to be paid and loads its provider. Rejects if one of them fails. */
export async function getPaymentEntity(
  KIV: Kiv,
  id: Id,
  userid: OptionalId,
  kind: PaymentKind,
): Promise<LoadedPayment> {
  // Fetches the document an additional time before the payment, because the return URL of the phone app contains the
  // document's episode.
  const needsEpisode = kind === "document" && findPhoneAppScheme(KIV, kind) !== undefined;
  const episodeid = needsEpisode ? (await fetchPayableRecord(KIV, kind, id, userid)).episodeid : undefined;
  const query = fetchingPaymentParams(KIV, kind, id, userid, episodeid);
  const record = await fetchPayableRecord(KIV, kind, id, userid, query);
  const response = canStoreCards(KIV) ? record : { ...record, user_payment: null };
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
