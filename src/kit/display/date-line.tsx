/*
 * Shows a date that the caller has already formatted, with an icon before it and, for a cancelled
 * or missed appointment, a translated word after it.
 */
import { t } from "../../translations/translator.ts";
import { joinClasses } from "../element-props.ts";
import type { UiColor, UiFontSize } from "../theme/theme.ts";
import { UiIcon } from "./icon.tsx";
import type { UiIconName } from "./icons.ts";
import "./date-line.css";

interface UiDateLineProps {
  children: string;
  icon?: { name: UiIconName; color?: UiColor };
  color?: UiColor | null;
  size?: UiFontSize;
  isCancelled?: boolean;
  isNoShow?: boolean;
}

/**
 * `as const` keeps the literal types, so that the object fits the icon and colour names that the
 * `icon` property allows.
 */
const calendar = { name: "CalendarLight", color: "manatee" } as const;

/** Date of an appointment, struck through if the appointment was cancelled or missed. */
export function UiDateLine(props: UiDateLineProps) {
  // The calendar replaces only a missing icon as a whole. A given icon without a colour does not
  // get the calendar's colour. If `color` is null or absent, the date inherits its colour.
  const { children, icon = calendar, color, size = "medium", isCancelled, isNoShow } = props;
  const isStruckThrough = isCancelled || isNoShow;
  return (
    <div
      className="ui-date-line"
      style={{
        color: color ? `var(--ui-ink-${color})` : undefined,
        fontSize: `var(--ui-text-${size}, var(--ui-text-standard))`,
      }}
    >
      <span className="ui-date-line__date">
        <UiIcon name={icon.name} color={icon.color} size={size} />
        <span className={joinClasses(isStruckThrough && "ui-date-line__off")}>{children}</span>
      </span>
      {isStruckThrough && (
        <span style={{ color: `var(--ui-ink-${isCancelled ? "danger" : "text_light"})` }}>
          {t(isNoShow ? "No Show" : "Cancelled")}
        </span>
      )}
    </div>
  );
}
