import { t } from "../../phrases/translator.ts";
import type { UiColor } from "../theme/theme.ts";
import "../inputs/label.css";

interface TagLook {
  color: UiColor;
  background: UiColor;
  label: string[];
}

const look =
  (color: UiColor, background: UiColor) =>
  (...label: string[]): TagLook => ({ color, background, label });
const waiting = look("warning", "warning_light");
const past = look("text_light", "gainsboro");
const failed = look("danger", "danger_light");
const done = look("success", "success_light");

const tags = {
  APPOINTMENT_STATUS_TAG_PAYMENT_PENDING: waiting("Payment pending"),
  APPOINTMENT_STATUS_TAG_PENDING_APPROVAL: waiting("Pending Approval"),
  APPOINTMENT_STATUS_TAG_OFFERED: waiting("Kiv Visit Offered"),
  APPOINTMENT_STATUS_TAG_PAYMENT_SUBMITTED: waiting("Payment Pending Confirmation"),
  APPOINTMENT_STATUS_TAG_PAYMENT_REFUNDED: past("Payment refunded"),
  APPOINTMENT_STATUS_TAG_PAYMENT_REFUND_SUBMITTED: past("Payment refund submitted"),
  APPOINTMENT_STATUS_TAG_NO_SHOW: past("No Show"),
  APPOINTMENT_STATUS_TAG_NOT_PAID: failed("Not paid"),
  APPOINTMENT_STATUS_TAG_CANCELLED: failed("Cancelled"),
  APPOINTMENT_STATUS_TAG_CANCELLATION_OPEN: waiting("Kiv Cancellation Open"),
  APPOINTMENT_STATUS_TAG_PAID: done("Paid"),
  APPOINTMENT_STATUS_TAG_PAID_MANUALLY: done("Kiv Manual Payment Status"),
  APPOINTMENT_STATUS_TAG_CHECKED_IN: done("Checkin Status Checkedin"),
  APPOINTMENT_STATUS_TAG_CHECKED_OUT: done("Checked-out"),
  APPOINTMENT_STATUS_TAG_PAID_CHECKED_IN: done("Paid", "Checkin Status Checkedin"),
  APPOINTMENT_STATUS_TAG_PAID_MANUALLY_CHECKED_IN: done("Kiv Manual Payment Status", "Checkin Status Checkedin"),
  APPOINTMENT_STATUS_TAG_CONFIRMED_BY_PATIENT: done("Confirmed"),
  APPOINTMENT_STATUS_TAG_CONFIRMED: done("Confirmed"),
  APPOINTMENT_TAG_REMOTE: look("medium_purple", "anti_flash_white")("Online"),
};

export type ReservationStatusTag = keyof typeof tags;

const BY_PATIENT = "APPOINTMENT_STATUS_TAG_CONFIRMED_BY_PATIENT";

/** Colours and text of a state, also for what is not drawn by the browser. */
export function statusTagLook(type: string, isForStaff = false) {
  const known = Object.hasOwn(tags, type) ? tags[type as ReservationStatusTag] : undefined;
  const label = isForStaff && type === BY_PATIENT ? ["KIV Confirmed by patient Staff"] : known?.label;
  return known && { ...known, text: label?.map((key) => t(key)).join(" - ") };
}

/** Only staff see it drawn. `text`: in other words than usual. */
export function UiReservationStatusTag({ type, text }: { type: string; text?: string }) {
  const known = statusTagLook(type, true);
  const style = {
    color: `var(--ui-ink-${known?.color ?? "black"})`,
    background: `var(--ui-color-${known?.background ?? "black"})`,
  };
  return (
    <div className="ui-label ui-status-tag" style={style}>
      <p>{text ?? known?.text}</p>
    </div>
  );
}
