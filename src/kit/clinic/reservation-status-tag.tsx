import { STATUS_TEXT_KEYS as texts } from "../../records/reservation-status.ts";
import { t } from "../../translations/translator.ts";
import type { UiColor } from "../theme/theme.ts";
import "../inputs/label.css";

interface TagStyle {
  color: UiColor;
  background: UiColor;
  label: string[];
}

const createTagStyle =
  (color: UiColor, background: UiColor) =>
  (...label: string[]): TagStyle => ({ color, background, label });
const waiting = createTagStyle("warning", "warning_light");
const past = createTagStyle("text_light", "gainsboro");
const failed = createTagStyle("danger", "danger_light");
const done = createTagStyle("success", "success_light");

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
  APPOINTMENT_TAG_REMOTE: createTagStyle("medium_purple", "anti_flash_white")("Online"),
};

export type ReservationStatusTag = keyof typeof tags;

/** Returns a status's colours and text, or undefined if it is unknown. Documents use it, too. */
export function getStatusTag(type: string) {
  const tagStyle = Object.hasOwn(tags, type) ? tags[type as ReservationStatusTag] : undefined;
  return tagStyle && { ...tagStyle, text: tagStyle.label.map((key) => t(key)).join(" - ") };
}

/** Status tag, shown only to staff. `text` replaces the default text. */
export function UiReservationStatusTag({ type, text }: { type: string; text?: string }) {
  const statusTag = getStatusTag(type);
  const style = {
    color: `var(--ui-ink-${statusTag?.color ?? "black"})`,
    background: `var(--ui-color-${statusTag?.background ?? "black"})`,
  };
  return (
    <div className="ui-label ui-status-tag" style={style}>
      <p>{text ?? statusTag?.text}</p>
    </div>
  );
}
