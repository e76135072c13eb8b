/*
 * Maps an appointment's status to colours and a translated text, and renders them as a small tag.
 * Small factories fix the colours for a group of statuses, the table assigns each status to a
 * group, and `getStatusTag` looks a status up and translates its text. The component builds on
 * that lookup but lets the caller replace the text.
 */
import { STATUS_TEXT_KEYS } from "../../records/reservation-status.ts";
import { t } from "../../translations/translator.ts";
import type { UiColor } from "../theme/theme.ts";
import "../inputs/label.css";

interface TagDefinition {
  color: UiColor;
  background: UiColor;
  /**
   * Keys of the texts, which are joined with " - " in this order.
   */
  textKeys: string[];
}

/**
 * Takes the colours first and returns a function that takes the text keys, so statuses of one
 * group cannot drift apart in colour.
 */
const createTagFactory =
  (color: UiColor, background: UiColor) =>
  (...textKeys: string[]): TagDefinition => ({ color, background, textKeys });
const waiting = createTagFactory("warning", "warning_light");
const past = createTagFactory("text_light", "gainsboro");
const failed = createTagFactory("danger", "danger_light");
const done = createTagFactory("success", "success_light");

/**
 * The property names are the status values that callers pass as `type`. Combined statuses list two
 * keys: paid and checked in shows both texts, separated by " - ".
 */
const tags = {
  APPOINTMENT_STATUS_TAG_PAYMENT_PENDING: waiting(STATUS_TEXT_KEYS.PAYMENT_PENDING),
  APPOINTMENT_STATUS_TAG_PENDING_APPROVAL: waiting(STATUS_TEXT_KEYS.PENDING_APPROVAL),
  APPOINTMENT_STATUS_TAG_OFFERED: waiting(STATUS_TEXT_KEYS.OFFERED),
  APPOINTMENT_STATUS_TAG_PAYMENT_SUBMITTED: waiting(STATUS_TEXT_KEYS.PAYMENT_SUBMITTED),
  APPOINTMENT_STATUS_TAG_PAYMENT_REFUNDED: past(STATUS_TEXT_KEYS.PAYMENT_REFUNDED),
  APPOINTMENT_STATUS_TAG_PAYMENT_REFUND_SUBMITTED: past(STATUS_TEXT_KEYS.PAYMENT_REFUND_SUBMITTED),
  APPOINTMENT_STATUS_TAG_NO_SHOW: past(STATUS_TEXT_KEYS.NO_SHOW),
  APPOINTMENT_STATUS_TAG_NOT_PAID: failed(STATUS_TEXT_KEYS.NOT_PAID),
  APPOINTMENT_STATUS_TAG_CANCELLED: failed(STATUS_TEXT_KEYS.CANCELLED),
  APPOINTMENT_STATUS_TAG_CANCELLATION_OPEN: waiting(STATUS_TEXT_KEYS.CANCELLATION_OPEN),
  APPOINTMENT_STATUS_TAG_PAID: done(STATUS_TEXT_KEYS.PAID),
  APPOINTMENT_STATUS_TAG_PAID_MANUALLY: done(STATUS_TEXT_KEYS.PAID_MANUALLY),
  APPOINTMENT_STATUS_TAG_CHECKED_IN: done(STATUS_TEXT_KEYS.CHECKED_IN),
  APPOINTMENT_STATUS_TAG_CHECKED_OUT: done(STATUS_TEXT_KEYS.CHECKED_OUT),
  APPOINTMENT_STATUS_TAG_PAID_CHECKED_IN: done(STATUS_TEXT_KEYS.PAID, STATUS_TEXT_KEYS.CHECKED_IN),
  APPOINTMENT_STATUS_TAG_PAID_MANUALLY_CHECKED_IN: done(STATUS_TEXT_KEYS.PAID_MANUALLY, STATUS_TEXT_KEYS.CHECKED_IN),
  APPOINTMENT_STATUS_TAG_CONFIRMED_BY_PATIENT: done(STATUS_TEXT_KEYS.CONFIRMED_BY_PATIENT),
  APPOINTMENT_STATUS_TAG_CONFIRMED: done(STATUS_TEXT_KEYS.CONFIRMED),
  APPOINTMENT_TAG_REMOTE: createTagFactory("medium_purple", "anti_flash_white")("Online"),
};

/**
 * Derived from the table, so a new entry extends the type by itself.
 */
export type StatusTagType = keyof typeof tags;

/** Returns a status's colours and text, or undefined if the status is unknown. */
export function getStatusTag(type: string) {
  // Checks own properties only. Otherwise a type such as "constructor" would find a member
  // inherited from Object instead of counting as unknown.
  const tag = Object.hasOwn(tags, type) ? tags[type as StatusTagType] : undefined;
  // Translates on each call rather than when the module loads, so the text follows the
  // translations in force at that time. The spread returns a new object and leaves the shared
  // entry unchanged.
  return tag && { ...tag, text: tag.textKeys.map((key) => t(key)).join(" - ") };
}

/** Shows an appointment's status to staff. `text` replaces the default text. */
export function UiReservationStatusTag({ type, text }: { type: string; text?: string }) {
  // Undefined for an unknown status, so the lines below need their fallbacks.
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
