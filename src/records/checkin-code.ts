import { constants } from "../core/constants.ts";
import type { Digits, Flag } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPayButtonVisible } from "./reservation-payment.ts";
import { isPaymentMade } from "./reservation-status.ts";

/** Part of a clinic's check-in settings, which come with the appointments. */
export interface CheckinConfiguration {
  /** 0 never, 1 always, 2 once paid, 3 once paid or with a stored payment. */
  showCheckinCode?: Digits | null;
  checkinCodeType?: Digits | null;
  checkinMsgDesktop?: string | null;
  checkinMsgMobile?: string | null;
  /** The appointment's page shows the code. */
  showCheckinCodeInAppointmentDetailPage?: Flag;
  /** The phone app has a button to check in with. */
  showCheckinButtonInApp?: Flag;
  /** Metres around the place within which a patient can check in. */
  minDistanceToSelfCheckin?: Digits | null;
  /** Minutes before and after the start between which a patient can check in. */
  checkinMaxMinutesBeforeAppointment?: Digits | null;
  checkinMaxAdvanceTime?: Digits | null;
}

interface ShownCode {
  checkin_code_displayed: string;
  checkin_code_displayed_size: string;
  msg: string;
  /** Null when the code is only written. */
  checkincode_image_url: string | null;
}

export interface CheckinCodeInfo extends Partial<ShownCode> {
  visibility: boolean;
  /** `CHECKIN_QR`, `CHECKIN_BARCODE` or `CHECKIN_NUMERIC`. */
  type: number;
  /** The patient gets the code by paying first. */
  payBefore: boolean;
}

const [NEVER, ALWAYS, ONCE_PAID, ONCE_PAYMENT_IS_SURE] = [0, 1, 2, 3];

function codeSize(code: string): string {
  if (code.length <= 10) return "2.4em";
  return code.length <= 20 ? "2em" : "1.2em";
}

function instanceOf(KIV: Kiv, { resid }: ReservationFields): string {
  if (!KIV.config.isPortalInstance()) return KIV.getDbName();
  const [, instance = "", ...others] = String(resid ?? "").split("@");
  return others.length === 0 ? instance : "";
}

function codeImage(KIV: Kiv, reservation: ReservationFields, code: string): string {
  const access = KIV.config.getAccessPointConfig("guest")?.checkincode_image ?? "";
  const address = `${access}&dbName=${KIV.getDbName()}&checkin_code=${encodeURIComponent(code)}&target_dbName=${instanceOf(KIV, reservation)}`;
  return KIV.isFromKEZ111() ? `${address}&auth_mode=${constants.AUTH_MODE_KEZ111}` : address;
}

/** The code that the patient shows or types in at the clinic, and whether it may be shown yet. */
export function getCheckinCodeInfo(
  KIV: Kiv,
  reservation: ReservationFields,
  configuration: CheckinConfiguration,
): CheckinCodeInfo {
  const mode = wholeNumber(configuration.showCheckinCode);
  const type = wholeNumber(configuration.checkinCodeType);
  const hidden = { visibility: false, type, payBefore: false };
  const { checkin_code, checkin_info } = reservation;
  const disabled = [
    KIV.getLoggedUserDataField("checkin_disabled"),
    reservation.checkin_disabled,
    reservation.insurance_checkin_disabled,
  ];
  if (mode === NEVER || !checkin_code || disabled.some((flag) => !empty(flag))) return hidden;

  const isPaid = isPaymentMade(reservation);
  const hasStoredCard = !empty(KIV.getLoggedUserDataField("user_payment"));
  const isShown =
    mode === ALWAYS || (mode === ONCE_PAID && isPaid) || (mode === ONCE_PAYMENT_IS_SURE && (isPaid || hasStoredCard));
  if (!isShown) {
    const waitsForPayment = mode === ONCE_PAID || (mode === ONCE_PAYMENT_IS_SURE && !hasStoredCard);
    return { ...hidden, payBefore: waitsForPayment && isPayButtonVisible(KIV, reservation) };
  }

  if (checkin_info && !empty(checkin_info)) {
    const code = String(checkin_info.code ?? "");
    return {
      visibility: true,
      type: constants.CHECKIN_NUMERIC,
      payBefore: false,
      checkin_code_displayed: code,
      checkin_code_displayed_size: codeSize(code),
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
    checkin_code_displayed_size: codeSize(code),
    msg: instruction || t("Checkin"),
    checkincode_image_url: codeImage(KIV, reservation, code),
  };
}

/** The picture of a code, whose address answers with a picture written as an address; nothing where it cannot be had. */
export async function fetchCodePicture(address: string | null | undefined): Promise<string | undefined> {
  if (!address) return undefined;
  try {
    const answer = await fetch(address);
    const picture = answer.ok ? (await answer.text()).trim() : "";
    return picture.startsWith("data:image/") ? picture : undefined;
  } catch {
    return undefined;
  }
}
