/*
 * Draws a button that shows the selected date and opens a calendar panel below it. The panel's
 * component is loaded lazily, so the panel appears only when the field is open and the component
 * is there. A click measures the room below the button first, and the panel is then moved up by
 * what is lacking. Choosing a day stores it, closes the panel and reports the day to the caller,
 * who supplies the formatted text.
 */
import { useRef, useState } from "react";
import { t } from "../../translations/translator.ts";
import { UiIcon } from "../display/icon.tsx";
import { createLazyComponentLoader } from "../lazy-component.ts";
import { useUiTheme } from "../theme/theme-context.tsx";
import { useLazyComponent } from "../use-lazy-component.ts";
import "./date-picker.css";

const lazyCalendarPanel = createLazyComponentLoader(async () => (await import("./calendar-panel.tsx")).CalendarPanel);

interface UiDatePickerProps {
  onChange: (day: Date) => void;
  /** The selected date, formatted for display. */
  value?: string | null;
  placeholder?: string;
  disabled?: boolean;
  error?: boolean;
  /** Accessible name for screen readers. */
  label?: string;
}

/**
 * Serves both as the panel's greatest height and in the overflow sum, so the panel cannot grow
 * taller than the room reckoned for it.
 */
const PANEL_HEIGHT_PX = 295;

/** A field for a past date or today, such as a birthday or an earlier appointment. */
export function UiDatePicker(props: UiDatePickerProps) {
  const { onChange, value, placeholder = "gg/mm/aaaa", disabled, error, label } = props;
  const { input } = useUiTheme();
  const buttonRef = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const CalendarPanel = useLazyComponent(lazyCalendarPanel, open, () => setOpen(false));
  // The panel opens at today and, after a choice, at the day chosen here. `value` is display text
  // and is not parsed into this state.
  const [day, setDay] = useState(() => new Date());
  const [overflowHeight, setOverflowHeight] = useState(0);

  const toggle = () => {
    const bottom = buttonRef.current?.getBoundingClientRect().bottom ?? 0;
    // With the button's bottom at 600 in a window 800 high, 600 + 295 - 800 = 95, so the panel
    // moves up by 95 pixels. With the bottom at 400 the sum is negative and becomes 0.
    setOverflowHeight(Math.max(0, bottom + PANEL_HEIGHT_PX - window.innerHeight));
    setOpen(!open);
  };
  const selectDay = (selectedDay: Date) => {
    setDay(selectedDay);
    setOpen(false);
    // The panel is about to disappear with the focused day in it, so keyboard users are put back
    // on the field.
    buttonRef.current?.focus();
    onChange(selectedDay);
  };

  return (
    <div className="ui-date-picker">
      <button
        ref={buttonRef}
        type="button"
        className="ui-date-picker__field"
        style={{
          ...input.container.standard.normal,
          ...(disabled && input.container.disabled),
          ...(error && input.container.error),
        }}
        disabled={disabled}
        aria-expanded={open}
        aria-label={`${label ?? t("KIV Date Picker")}: ${value || placeholder}`}
        onClick={toggle}
      >
        <span
          className="ui-date-picker__value"
          style={{ color: disabled || !value ? "var(--ui-ink-manatee)" : "var(--ui-color-text)" }}
        >
          {value || placeholder}
        </span>
        <UiIcon name="CalendarDaysLight" color={disabled ? "manatee" : "primary"} size="medium" />
      </button>
      {open && CalendarPanel && (
        <div
          className="ui-date-picker__panel"
          style={{ width: buttonRef.current?.offsetWidth, maxHeight: PANEL_HEIGHT_PX, marginTop: -overflowHeight }}
        >
          <CalendarPanel day={day} onChoose={selectDay} />
        </div>
      )}
    </div>
  );
}
