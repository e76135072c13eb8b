/*
 * Builds the values that the printed page shows for an appointment's status. One status key is
 * worked out first, and the text, class, colour and shape of the result all follow from it. Paid
 * appointments also get a stamp and a price, statuses with an alert class get an alert text, and
 * the others keep only the three basic fields.
 */
import type { Kiv } from "../core/kiv.ts";
import { getTranslationLanguage, t } from "../translations/translator.ts";
import { realEmpty } from "../utilities/emptiness.ts";
import { escapeHtml } from "../utilities/text.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import {
  getReservationStatusKey,
  getStatusClass,
  getStatusClassIgnoringTime,
  getStatusText,
  type ReservationStatusKey,
  type StatusClass,
} from "./reservation-status.ts";

/** Texts and colours for an appointment's status on the printed page. */
export interface ReservationStatusInfo {
  status_text: string;
  status_class: StatusClass;
  /**
   * Ignores the time, unlike `status_class`: a confirmed appointment that has started has the
   * class `gray` but keeps the colour `#85ca19`.
   */
  status_color: string;
  reservation_status?: string;
  reservation_status_class?: string;
  /** HTML of the "paid" stamp on the printed page. */
  print_reservation_paid_stamp?: string;
  price?: ReservationFields["activityPrice"];
}

const STATUS_COLORS: Record<StatusClass, string> = { warning: "#ffc900", gray: "#ef473a", success: "#85ca19" };

/**
 * A status without an entry here, such as `NO_SHOW`, gets no alert fields at all.
 */
const ALERT_CLASSES: Partial<Record<ReservationStatusKey, string>> = {
  PAYMENT_PENDING: "alert alert-warning",
  PENDING_APPROVAL: "alert alert-warning",
  OFFERED: "alert alert-warning",
  NOT_PAID: "alert alert-danger",
  CANCELLED: "alert alert-danger",
  PAYMENT_SUBMITTED: "alert alert-warning",
};

/**
 * The address and the text both stand inside quoted attributes, so both are escaped.
 */
function createPaidStampHtml(KIV: Kiv): string {
  const file = `paid-${getTranslationLanguage(KIV.config.get("lang"))}.jpg`;
  const url = escapeHtml(`${KIV.config.getKivImageBaseUrl()}/${file}`);
  return `<img src="${url}" alt="${escapeHtml(t("Paid"))}" border="0">`;
}

export function createReservationStatusInfo(KIV: Kiv, reservation: ReservationFields): ReservationStatusInfo {
  // Without the second argument, the key is never `CHECKED_OUT`, even if a doctor is logged in.
  const statusKey = getReservationStatusKey(reservation);
  const info: ReservationStatusInfo = {
    status_text: getStatusText(statusKey),
    status_class: getStatusClass(KIV, reservation, statusKey),
    status_color: STATUS_COLORS[getStatusClassIgnoringTime(statusKey)],
  };
  if (statusKey === "PAID" || statusKey === "PAID_MANUALLY") {
    // The online price wins if there is one: 50 with an online price of "40" gives "40".
    const { online_activityPrice, activityPrice } = reservation;
    return {
      ...info,
      reservation_status: "",
      print_reservation_paid_stamp: createPaidStampHtml(KIV),
      price: realEmpty(online_activityPrice) ? activityPrice : online_activityPrice,
    };
  }
  const reservation_status_class = ALERT_CLASSES[statusKey];
  if (!reservation_status_class) return info;
  const confirmationNote = statusKey === "PENDING_APPROVAL" ? ` ${t("Appointment SMS Confirmation")}` : "";
  return { ...info, reservation_status: `${info.status_text}${confirmationNote}`, reservation_status_class };
}
