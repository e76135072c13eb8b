import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Flag, NumericValue } from "../core/platform-data.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPayButtonVisible } from "./reservation-payment.ts";
import { isPaymentSubmittedOrReceived } from "./reservation-status.ts";

/** The part of a clinic's check-in settings that comes with the appointments. */
export interface CheckinConfiguration {
  /** 0: never, 1: always, 2: after the payment, 3: after the payment, or if the patient has stored a payment card. */
  showCheckinCode?: NumericValue | null;
  checkinCodeType?: NumericValue | null;
  checkinMsgDesktop?: string | null;
  checkinMsgMobile?: string | null;
  showCheckinCodeInAppointmentDetailPage?: Flag;
  showCheckinButtonInApp?: Flag;
  /** Patients can check in within this distance from the location, in metres. */
  minDistanceToSelfCheckin?: NumericValue | null;
  /**
   * Patients can check in from `checkinMaxMinutesBeforeAppointment` before the start until `checkinMaxAdvanceTime`
   * after it, both in minutes.
   */
  checkinMaxMinutesBeforeAppointment?: NumericValue | null;
  checkinMaxAdvanceTime?: NumericValue | null;
}

interface VisibleCheckinCode {
  checkin_code_displayed: string;
  checkin_code_displayed_size: string;
  msg: string;
  /** Null if the code is shown without an image. */
  checkincode_image_url: string | null;
}

export interface CheckinCodeInfo extends Partial<VisibleCheckinCode> {
  visibility: boolean;
  /** `CHECKIN_QR`, `CHECKIN_BARCODE` or `CHECKIN_NUMERIC`. */
  type: number;
  /** Whether the patient gets the code after a payment that is possible now. */
  payBefore: boolean;
}

const [SHOW_NEVER, SHOW_ALWAYS, SHOW_AFTER_PAYMENT, SHOW_AFTER_PAYMENT_OR_WITH_PAYMENT_CARD] = [0, 1, 2, 3];

function getCodeFontSize(code: string): string {
  if (code.length <= 10) return "2.4em";
  return code.length <= 20 ? "2em" : "1.2em";
}

function getClinicDbName(KIV: Kiv, { resid }: ReservationFields): string {
  if (!KIV.config.isPortalInstance()) return KIV.getDbName();
  const [, instance = "", ...others] = String(resid ?? "").split("@");
  return others.length === 0 ? instance : "";
}

function getCheckinCodeImageUrl(KIV: Kiv, reservation: ReservationFields, code: string): string {
  const access = KIV.config.getAccessPointConfig("guest")?.checkincode_image ?? "";
  const url = `${access}&dbName=${KIV.getDbName()}&checkin_code=${encodeURIComponent(code)}&target_dbName=${getClinicDbName(KIV, reservation)}`;
  return KIV.isFromKEZ111() ? `${url}&auth_mode=${constants.AUTH_MODE_KEZ111}` : url;
}

/** Returns the code that the patient shows or types at the clinic, and whether it is visible yet. */
export function getCheckinCodeInfo(
  KIV: Kiv,
  reservation: ReservationFields,
  configuration: CheckinConfiguration,
): CheckinCodeInfo {
  const mode = toInteger(configuration.showCheckinCode);
  const type = toInteger(configuration.checkinCodeType);
  const hiddenCodeInfo = { visibility: false, type, payBefore: false };
  const { checkin_code, checkin_info } = reservation;
  const disabled = [
    KIV.getLoggedUserDataField("checkin_disabled"),
    reservation.checkin_disabled,
    reservation.insurance_checkin_disabled,
  ];
  if (mode === SHOW_NEVER || !checkin_code || disabled.some((flag) => !empty(flag))) return hiddenCodeInfo;

  const isPaid = isPaymentSubmittedOrReceived(reservation);
  const hasStoredCard = !empty(KIV.getLoggedUserDataField("user_payment"));
  const isShown =
    mode === SHOW_ALWAYS ||
    (mode === SHOW_AFTER_PAYMENT && isPaid) ||
    (mode === SHOW_AFTER_PAYMENT_OR_WITH_PAYMENT_CARD && (isPaid || hasStoredCard));
  if (!isShown) {
    const isPaymentMissing =
      mode === SHOW_AFTER_PAYMENT || (mode === SHOW_AFTER_PAYMENT_OR_WITH_PAYMENT_CARD && !hasStoredCard);
    return { ...hiddenCodeInfo, payBefore: isPaymentMissing && isPayButtonVisible(KIV, reservation) };
  }

  if (checkin_info && !empty(checkin_info)) {
    const code = String(checkin_info.code ?? "");
    return {
      visibility: true,
      type: constants.CHECKIN_NUMERIC,
      payBefore: false,
      checkin_code_displayed: code,
      checkin_code_displayed_size: getCodeFontSize(code),
      msg: checkin_info.description ?? "",
      checkincode_image_url: null,
    };
  }
  const code = String(checkin_code);
  const instruction = KIV.config.isMobile() ? configuration.checkinMsgMobile : configuration.checkinMsgDesktop;
  return {
    visibility: true,
    type,
    payBefore: false,
    checkin_code_displayed: code,
    checkin_code_displayed_size: getCodeFontSize(code),
    msg: instruction || t("Checkin"),
    checkincode_image_url: getCheckinCodeImageUrl(KIV, reservation, code),
  };
}

/** Fetches the image of a code. The response is a data URL as text. Returns undefined after an error. */
export async function fetchCheckinCodeImage(url: string | null | undefined): Promise<string | undefined> {
  if (!url) return undefined;
  try {
    const response = await fetch(url);
    const dataUrl = response.ok ? (await response.text()).trim() : "";
    return dataUrl.startsWith("data:image/") ? dataUrl : undefined;
  } catch {
    return undefined;
  }
}
