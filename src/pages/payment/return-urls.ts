import type { Kiv } from "../../core/kiv.ts";
import { replaceWithUrl } from "../../core/navigation/leave-page.ts";
import { getParentPageUrl } from "../../core/navigation/parent-frame.ts";
import type { Id } from "../../core/platform-data.ts";
import { PAYMENT_RESULT_PARAMETER } from "../../core/session/payment-return.ts";
import { createReturnUrl } from "../../services/return-url.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { isAppScheme, isWebUrl } from "../../utilities/url-checks.ts";
import type { PaymentKind } from "./payment-types.ts";

type PhoneAppPaymentResult = "success" | "error";
/** Older versions of the phone app expect "error" instead of "danger". */
type PhoneAppAlertType = "success" | "warning" | "danger" | "error";
type OptionalId = Id | null | undefined;

/**
 * Returns the URL scheme of the phone app that has opened this page for a payment. Returns undefined if the page shows
 * the result itself.
 */
export function findPhoneAppScheme(KIV: Kiv, kind: PaymentKind): string | undefined {
  const isOpenedByApp = kind === "document" ? KIV.isAuthModeEnabled() : KIV.isFromAuthModePayment();
  const { schemaUrl } = KIV.querystring;
  return isOpenedByApp && isAppScheme(schemaUrl) ? schemaUrl : undefined;
}

function createPhoneAppUrl(KIV: Kiv, params: [name: string, value: OptionalId][]): string {
  const allParams: [string, OptionalId][] = [["auth_mode", KIV.constants.AUTH_MODE_FROM_PAYMENT], ...params];
  const query = allParams.map(([name, value]) => `${name}=${encodeURIComponent(String(value ?? null))}`).join("&");
  return `${KIV.querystring.schemaUrl}://?${query}`;
}

export const buildReservationReturnUrl = (
  KIV: Kiv,
  response: PhoneAppPaymentResult,
  alertType: PhoneAppAlertType,
  alertMsg: string,
  resid: OptionalId,
  userid: OptionalId,
): string =>
  createPhoneAppUrl(KIV, [
    ["response", response],
    ["alertType", alertType],
    ["alertMsg", alertMsg],
    ["resid", resid],
    ["userid", userid],
    ["type", "reservation"],
  ]);

export const buildDocumentReturnUrl = (
  KIV: Kiv,
  response: PhoneAppPaymentResult,
  alertType: PhoneAppAlertType,
  alertMsg: string,
  episodeid: OptionalId,
  downloadid: OptionalId,
  userid: OptionalId,
): string =>
  createPhoneAppUrl(KIV, [
    ["response", response],
    ["alertType", alertType],
    ["alertMsg", alertMsg],
    ["episodeid", episodeid],
    ["downloadid", downloadid],
    ["userid", userid],
    ["type", "document"],
  ]);

export const returnToAppFromReservationPayment = (...details: Parameters<typeof buildReservationReturnUrl>): void =>
  replaceWithUrl(buildReservationReturnUrl(...details));

export const returnToAppFromDocumentPayment = (...details: Parameters<typeof buildDocumentReturnUrl>): void =>
  replaceWithUrl(buildDocumentReturnUrl(...details));

export interface ReturnUrls {
  success: string;
  cancel: string;
  error: string;
}

/**
 * Returns the URLs to which the provider returns the patient: those of the phone app that has opened the payment,
 * otherwise the default URLs.
 */
export function getReturnUrls(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  userid: OptionalId,
  episodeid: OptionalId,
  defaultUrls: ReturnUrls,
): ReturnUrls {
  if (kind === "request" || !findPhoneAppScheme(KIV, kind) || !empty(KIV.querystring.pay_payment_request))
    return defaultUrls;
  const buildUrl = (response: PhoneAppPaymentResult, type: PhoneAppAlertType, msg: string) =>
    kind === "reservation"
      ? buildReservationReturnUrl(KIV, response, type, msg, id, userid)
      : buildDocumentReturnUrl(
          KIV,
          response,
          type,
          msg,
          response === "success" ? null : episodeid,
          response === "success" ? id : null,
          userid,
        );
  return {
    // The payment is not confirmed yet, because the provider returns the patient before it notifies the clinic.
    success: buildUrl("success", "success", t("Kiv Payment Being Confirmed")),
    cancel: buildUrl("error", "warning", t("KIV App Payment Not Completed By Patient")),
    error: buildUrl("error", "error", t("KIV App Payment Not Completed Error")),
  };
}

/**
 * Returns the URL to which the platform redirects the patient after the provider's page. This is the parent page's URL
 * only if the app really runs inside this page, because anybody could write a link that names another page.
 */
export function getPaymentResultUrl(KIV: Kiv, key: string, result: "paid" | "unpaid"): string {
  const parentUrl = getParentPageUrl(KIV);
  // Keeps the patient's id in the URL for staff, because the clinic's system may have opened the app for one patient.
  const requiredParams = KIV.isAdminLoggedIn() ? [PAYMENT_RESULT_PARAMETER, "userid"] : [PAYMENT_RESULT_PARAMETER];
  const getOwnUrl = () =>
    createReturnUrl(
      KIV.getKivPageUrl({ page: "index" }, { [PAYMENT_RESULT_PARAMETER]: `${result}/${key}` }, [], true),
      requiredParams,
    );
  const isFramed = isWebUrl(parentUrl);
  const url = new URL(isFramed ? createReturnUrl(parentUrl) : getOwnUrl());
  // Adds only successful results to the parent page's URL. The parent page may pass the same URL to the app again, and
  // "unpaid" would then cancel a later payment attempt.
  if (isFramed && result === "paid") url.searchParams.set(PAYMENT_RESULT_PARAMETER, `${result}/${key}`);
  // Adds the language, because the parent page does not know which one the user has selected.
  if (!empty(KIV.querystring.lang)) url.searchParams.set("lang", KIV.querystring.lang ?? "");
  return url.href;
}
