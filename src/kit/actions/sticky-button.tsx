import { type CSSProperties, memo, type ReactNode } from "react";
import { useUiTheme } from "../theme/theme-context.tsx";
import "./button.css";

interface UiStickyButtonProps {
  children?: ReactNode;
  onClick?: () => void;
  disabled?: boolean;
  describedBy?: string;
  e2eid?: string;
}

interface UiStickyBarProps extends UiStickyButtonProps {
  /** Content above the button. On the page itself, the button's bar could cover it. */
  about?: ReactNode;
}

/** Shows the page's main action in a bar that stays at the bottom of a phone's screen. */
export const UiStickyButton = memo(({ about, ...props }: UiStickyBarProps) => (
  <div className="ui-bottom-bar">
    {about}
    <UiBarButton {...props} />
  </div>
));

/** A full-width button for a bar at the bottom of the screen. */
export function UiBarButton({ children, onClick, disabled, describedBy, e2eid }: UiStickyButtonProps) {
  const { button, layout } = useUiTheme();
  const style: CSSProperties = {
    ...button.base,
    ...(disabled && button.disabled),
    paddingBlock: layout.padding.micro,
    minHeight: layout.baseHeights.normal,
  };
  return (
    <button
      type="button"
      className="ui-bar-button"
      style={style}
      aria-disabled={disabled || undefined}
      aria-describedby={describedBy}
      onClick={() => !disabled && onClick?.()}
      data-e2eid={e2eid}
    >
      {children}
    </button>
  );
}
