import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { leavePageFor } from "../../core/navigation/leave-page.ts";
import { pageAround } from "../../core/navigation/parent-frame.ts";
import { PAYMENT_END } from "../../core/session/paid-visit.ts";
import { t } from "../../phrases/translator.ts";
import { addressForOthers } from "../../services/way-back-address.ts";
import { isAppScheme, isWebAddress } from "../../utilities/app-scheme.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { PaymentKind } from "./model.ts";

type Response = "success" | "error";
/** Apps of earlier versions know "error" from the providers' return. */
type AlertType = "success" | "warning" | "danger" | "error";
type Part = Id | null | undefined;

/** The phone app that has opened this page for a payment; nothing when the page shows the outcome itself. */
export function callingApp(KIV: Kiv, kind: PaymentKind): string | undefined {
  const isOpenedByApp = kind === "document" ? KIV.isAuthModeEnabled() : KIV.isFromAuthModePayment();
  const { schemaUrl } = KIV.querystring;
  return isOpenedByApp && isAppScheme(schemaUrl) ? schemaUrl : undefined;
}

function appAddress(KIV: Kiv, details: [name: string, value: Part][]): string {
  const all: [string, Part][] = [["auth_mode", KIV.constants.AUTH_MODE_FROM_PAYMENT], ...details];
  const query = all.map(([name, value]) => `${name}=${encodeURIComponent(String(value ?? null))}`).join("&");
  return `${KIV.querystring.schemaUrl}://?${query}`;
}

export const buildReservationReturnUrl = (
  KIV: Kiv,
  response: Response,
  alertType: AlertType,
  alertMsg: string,
  resid: Part,
  userid: Part,
): string =>
  appAddress(KIV, [
    ["response", response],
    ["alertType", alertType],
    ["alertMsg", alertMsg],
    ["resid", resid],
    ["userid", userid],
    ["type", "reservation"],
  ]);

export const buildDocumentReturnUrl = (
  KIV: Kiv,
  response: Response,
  alertType: AlertType,
  alertMsg: string,
  episodeid: Part,
  downloadid: Part,
  userid: Part,
): string =>
  appAddress(KIV, [
    ["response", response],
    ["alertType", alertType],
    ["alertMsg", alertMsg],
    ["episodeid", episodeid],
    ["downloadid", downloadid],
    ["userid", userid],
    ["type", "document"],
  ]);

export const returnToAppFromReservationPayment = (...details: Parameters<typeof buildReservationReturnUrl>): void =>
  leavePageFor(buildReservationReturnUrl(...details));

export const returnToAppFromDocumentPayment = (...details: Parameters<typeof buildDocumentReturnUrl>): void =>
  leavePageFor(buildDocumentReturnUrl(...details));

export interface ReturnAddresses {
  success: string;
  cancel: string;
  error: string;
}

/** Where a provider's page sends the patient: to the phone app that has opened the payment, or to the given addresses. */
export function returnAddresses(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  userid: Part,
  episodeid: Part,
  otherwise: ReturnAddresses,
): ReturnAddresses {
  if (kind === "request" || !callingApp(KIV, kind) || !empty(KIV.querystring.pay_payment_request)) return otherwise;
  const build = (response: Response, type: AlertType, msg: string) =>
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
    // The provider leads back before the clinic has heard of the money.
    success: build("success", "success", t("Kiv Payment Being Confirmed")),
    cancel: build("error", "warning", t("KIV App Payment Not Completed By Patient")),
    error: build("error", "error", t("KIV App Payment Not Completed Error")),
  };
}

/**
 * The page to which the platform leads a patient who comes back from a provider. Anybody can write a link that names a
 * page around the app; only one that is really there may have the patient.
 */
export function entryAddress(KIV: Kiv, key: string, end: "paid" | "unpaid"): string {
  const parent = pageAround(KIV);
  // Staff whom the clinic's system has sent for one patient come back to that one.
  const needed = KIV.isAdminLoggedIn() ? [PAYMENT_END, "userid"] : [PAYMENT_END];
  const own = () => addressForOthers(KIV.getKivPageUrl({ page: "index" }, { [PAYMENT_END]: `${end}/${key}` }), needed);
  const isFramed = isWebAddress(parent);
  const address = new URL(isFramed ? addressForOthers(parent) : own());
  // A page around the app may keep the address and tell it again, even once the patient has begun anew. What was paid can
  // bear that; an attempt that they may have paid must not be called off by it.
  if (isFramed && end === "paid") address.searchParams.set(PAYMENT_END, `${end}/${key}`);
  // The page around the app builds it anew, and has not heard which language was chosen there.
  if (!empty(KIV.querystring.lang)) address.searchParams.set("lang", KIV.querystring.lang ?? "");
  return address.href;
}
