import { t } from "../../phrases/translator.ts";
import { conditionTexts as texts } from "../../records/reservation-status.ts";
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
  APPOINTMENT_STATUS_TAG_PAYMENT_PENDING: waiting(texts.PAYMENT_PENDING),
  APPOINTMENT_STATUS_TAG_PENDING_APPROVAL: waiting(texts.PENDING_APPROVAL),
  APPOINTMENT_STATUS_TAG_OFFERED: waiting(texts.OFFERED),
  APPOINTMENT_STATUS_TAG_PAYMENT_SUBMITTED: waiting(texts.PAYMENT_SUBMITTED),
  APPOINTMENT_STATUS_TAG_PAYMENT_REFUNDED: past(texts.PAYMENT_REFUNDED),
  APPOINTMENT_STATUS_TAG_PAYMENT_REFUND_SUBMITTED: past(texts.PAYMENT_REFUND_SUBMITTED),
  APPOINTMENT_STATUS_TAG_NO_SHOW: past(texts.NO_SHOW),
  APPOINTMENT_STATUS_TAG_NOT_PAID: failed(texts.NOT_PAID),
  APPOINTMENT_STATUS_TAG_CANCELLED: failed(texts.CANCELLED),
  APPOINTMENT_STATUS_TAG_CANCELLATION_OPEN: waiting(texts.CANCELLATION_OPEN),
  APPOINTMENT_STATUS_TAG_PAID: done(texts.PAID),
  APPOINTMENT_STATUS_TAG_PAID_MANUALLY: done(texts.PAID_MANUALLY),
  APPOINTMENT_STATUS_TAG_CHECKED_IN: done(texts.CHECKED_IN),
  APPOINTMENT_STATUS_TAG_CHECKED_OUT: done(texts.CHECKED_OUT),
  APPOINTMENT_STATUS_TAG_PAID_CHECKED_IN: done(texts.PAID, texts.CHECKED_IN),
  APPOINTMENT_STATUS_TAG_PAID_MANUALLY_CHECKED_IN: done(texts.PAID_MANUALLY, texts.CHECKED_IN),
  APPOINTMENT_STATUS_TAG_CONFIRMED_BY_PATIENT: done(texts.CONFIRMED_BY_PATIENT),
  APPOINTMENT_STATUS_TAG_CONFIRMED: done(texts.CONFIRMED),
  APPOINTMENT_TAG_REMOTE: look("medium_purple", "anti_flash_white")("Online"),
};

export type ReservationStatusTag = keyof typeof tags;

/** Colours and text of a state, also for what is not drawn by the browser. */
export function statusTagLook(type: string) {
  const known = Object.hasOwn(tags, type) ? tags[type as ReservationStatusTag] : undefined;
  return known && { ...known, text: known.label.map((key) => t(key)).join(" - ") };
}

/** Only staff see it drawn. `text`: in other words than usual. */
export function UiReservationStatusTag({ type, text }: { type: string; text?: string }) {
  const known = statusTagLook(type);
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
