import { UiIcon, type UiIconSource } from "../../kit/index.ts";

interface ToolButtonProps {
  /** For screen readers and the tooltip, because the button shows only an icon. */
  label: string;
  icon: UiIconSource;
  disabled?: boolean;
  onClick(): void;
}

export const ToolButton = ({ label, icon, disabled, onClick }: ToolButtonProps) => (
  <button
    type="button"
    className="document-viewer__tool"
    aria-label={label}
    title={label}
    // Uses `aria-disabled`, because `disabled` would remove the keyboard focus when the last zoom step is reached.
    aria-disabled={disabled || undefined}
    onClick={() => !disabled && onClick()}
  >
    <UiIcon name={icon} size="standard" />
  </button>
);
