import { useRef, useState } from "react";
import { t } from "../../phrases/translator.ts";
import { UiIcon } from "../display/icon.tsx";
import { latePart } from "../late-part.ts";
import { useUiTheme } from "../theme/theme-context.tsx";
import { useLatePart } from "../use-late-part.ts";
import "./date-picker.css";

const calendarPanel = latePart(async () => (await import("./calendar-panel.tsx")).CalendarPanel);

interface UiDatePickerProps {
  onChange: (day: Date) => void;
  /** The chosen date as the caller writes it. */
  value?: string | null;
  placeholder?: string;
  disabled?: boolean;
  error?: boolean;
  /** Names the field for screen readers. */
  label?: string;
}

const PANEL_HEIGHT = 295;

/** A field for a date up to today, such as a birthday or the day of an earlier visit. */
export function UiDatePicker(props: UiDatePickerProps) {
  const { onChange, value, placeholder = "gg/mm/aaaa", disabled, error, label } = props;
  const { input } = useUiTheme();
  const field = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const CalendarPanel = useLatePart(calendarPanel, open, () => setOpen(false));
  const [day, setDay] = useState(() => new Date());
  const [beyondWindow, setBeyondWindow] = useState(0);

  const toggle = () => {
    const bottom = field.current?.getBoundingClientRect().bottom ?? 0;
    setBeyondWindow(Math.max(0, bottom + PANEL_HEIGHT - window.innerHeight));
    setOpen(!open);
  };
  const choose = (chosen: Date) => {
    setDay(chosen);
    setOpen(false);
    field.current?.focus();
    onChange(chosen);
  };

  return (
    <div className="ui-date-picker">
      <button
        ref={field}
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
          style={{ width: field.current?.offsetWidth, maxHeight: PANEL_HEIGHT, marginTop: -beyondWindow }}
        >
          <CalendarPanel day={day} onChoose={choose} />
        </div>
      )}
    </div>
  );
}
