/*
 * Renders an appointment as a card with a clickable summary and, below it, a row of actions. The
 * callbacks in the data decide what the card offers: an action without a callback gets no button,
 * and without any action the divider disappears too. The card keeps no state, so the caller has to
 * pass new data after an action has changed the appointment.
 */
import { t } from "../../translations/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiDivider } from "../display/divider.tsx";
import { UiIcon } from "../display/icon.tsx";
import type { UiIconName } from "../display/icons.ts";
import { UiText } from "../display/text.tsx";
import { getClickableProps } from "../element-props.ts";
import { UiReservationStatusTag } from "./reservation-status-tag.tsx";
import "./reservation-card.css";

export interface ReservationCardData {
  /** Date and time, formatted for display. */
  date?: string;
  activity: string;
  typology: string;
  resource?: string;
  area?: string;
  insurance?: string;
  tags?: string[];
  /** Text of the tag for a payment that is still due. */
  payment?: string;
  /**
   * Runs on a click on the summary only; the action buttons lie outside that element.
   */
  onClick?: () => void;
  onBookAgain?: () => void;
  onReschedule?: () => void;
  onCancel?: () => void;
  /** Disables the actions. A click on the card still opens the appointment. */
  disabled?: boolean;
}

export function UiReservationCard({ data }: { data: ReservationCardData }) {
  const { date, activity, typology, resource, area, insurance, tags = [], payment, disabled } = data;
  // Pairs each icon with its text in display order. A line without text is skipped, while the
  // first always appears because the template always contains the separator. Icons also serve as
  // React keys, so each may occur only once.
  const lines: [UiIconName, string | undefined][] = [
    ["ClipboardLight", `${typology} - ${activity}`],
    ["UserDoctorLight", resource],
    ["ShieldLight", insurance],
    ["BuildingLight", area],
  ];
  // Labels are translation keys and React keys at once. Only the cancel entry has `danger`, and
  // the button code tests whether that property is present, so `danger: false` on another entry
  // would also stop it from being styled as a link.
  const actions = [
    { label: "KIV Book Again", icon: "CalendarDaysLight", run: data.onBookAgain },
    { label: "Kiv Reschedule Button", icon: "ClockRotateLeftLight", run: data.onReschedule },
    { label: "Cancel Reservation", icon: "TrashCanLight", run: data.onCancel, danger: true },
  ] as const;
  // With only `onCancel` given, one button remains. Each button also contains the date as hidden
  // text, so that screen readers can tell the buttons of several cards apart.
  const availableActions = actions.filter((action) => action.run);

  return (
    <div className="ui-reservation">
      <div className="ui-reservation__summary" {...getClickableProps(data.onClick)}>
        <div className="ui-reservation__about">
          <UiText size="medium" weight="semiBold">
            {date}
          </UiText>
          <div className="ui-reservation__lines">
            {lines.map(
              ([icon, text]) =>
                text && (
                  <UiText key={icon} color="text_light" icon={{ name: icon, color: "primary" }}>
                    {text}
                  </UiText>
                ),
            )}
          </div>
          {tags.length > 0 && (
            <div className="ui-reservation__tags">
              {tags.map((tag) => (
                <UiReservationStatusTag key={tag} type={tag} />
              ))}
              {payment && <UiReservationStatusTag type="APPOINTMENT_STATUS_TAG_PAYMENT_PENDING" text={payment} />}
            </div>
          )}
        </div>
        <UiIcon name="ChevronRightSolid" color="auro_metal_saurus" />
      </div>
      {availableActions.length > 0 && (
        <>
          <UiDivider />
          <div className="ui-reservation__actions">
            {availableActions.map(({ label, icon, run, ...buttonProps }) => (
              <UiButton
                key={label}
                type="text"
                size="small"
                icon={icon}
                onClick={run}
                disabled={disabled}
                link={!("danger" in buttonProps)}
                {...buttonProps}
              >
                {t(label)}
                {date && <span className="qv-visually-hidden">{date}</span>}
              </UiButton>
            ))}
          </div>
        </>
      )}
    </div>
  );
}
