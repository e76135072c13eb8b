import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { realEmpty } from "../utilities/emptiness.ts";
import { escapeMarkup } from "../utilities/text.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import {
  conditionClass,
  conditionText,
  type ReservationCondition,
  reservationCondition,
  type StatusClass,
  statusClass,
} from "./reservation-status.ts";

/** How the operator's console and the printed page word an appointment's state. */
export interface ReservationStatusInfo {
  status_text: string;
  status_class: StatusClass;
  status_color: string;
  reservation_status?: string;
  reservation_status_class?: string;
  /** Markup of the stamp on the printed page. */
  print_reservation_paid_stamp?: string;
  price?: ReservationFields["activityPrice"];
}

const COLORS: Record<StatusClass, string> = { warning: "#ffc900", gray: "#ef473a", success: "#85ca19" };

const ALERTS: Partial<Record<ReservationCondition, string>> = {
  PAYMENT_PENDING: "alert alert-warning",
  PENDING_APPROVAL: "alert alert-warning",
  OFFERED: "alert alert-warning",
  NOT_PAID: "alert alert-danger",
  CANCELLED: "alert alert-danger",
  PAYMENT_SUBMITTED: "alert alert-warning",
};

function paidStamp(KIV: Kiv): string {
  // The language can come from the page's address.
  const file = `paid-${encodeURIComponent(String(KIV.config.get("lang")))}.jpg`;
  const address = escapeMarkup(`${KIV.config.getKivImageBaseUrl()}/${file}`);
  return `<img src="${address}" alt="${escapeMarkup(t("Paid"))}" border="0">`;
}

export function reservationStatusInfo(KIV: Kiv, reservation: ReservationFields): ReservationStatusInfo {
  const condition = reservationCondition(reservation);
  const info: ReservationStatusInfo = {
    status_text: conditionText(condition),
    status_class: statusClass(KIV, reservation, condition),
    status_color: COLORS[conditionClass(condition)],
  };
  if (condition === "PAID" || condition === "PAID_MANUALLY") {
    const { online_activityPrice, activityPrice } = reservation;
    return {
      ...info,
      reservation_status: "",
      print_reservation_paid_stamp: paidStamp(KIV),
      price: realEmpty(online_activityPrice) ? activityPrice : online_activityPrice,
    };
  }
  const reservation_status_class = ALERTS[condition];
  if (!reservation_status_class) return info;
  const followUp = condition === "PENDING_APPROVAL" ? ` ${t("Appointment SMS Confirmation")}` : "";
  return { ...info, reservation_status: `${info.status_text}${followUp}`, reservation_status_class };
}
