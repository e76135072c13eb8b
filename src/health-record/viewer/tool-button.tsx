import { UiIcon, type UiIconSource } from "../../kit/index.ts";

interface ToolButtonProps {
  /** It shows no text, and a screen reader needs one. */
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
    // Not `disabled`, which would drop the keyboard's focus with the last step.
    aria-disabled={disabled || undefined}
    onClick={() => !disabled && onClick()}
  >
    <UiIcon name={icon} size="standard" />
  </button>
);
