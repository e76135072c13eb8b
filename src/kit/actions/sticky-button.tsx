import { type CSSProperties, memo, type ReactNode } from "react";
import { useUiTheme } from "../theme/theme-context.tsx";
import "./button.css";

interface UiBottomBarButtonProps {
  children?: ReactNode;
  onClick?: () => void;
  disabled?: boolean;
  describedBy?: string;
  e2eid?: string;
}

interface UiStickyButtonProps extends UiBottomBarButtonProps {
  /** Shown in the bar, above the button. The bar could cover this content if it were on the page itself. */
  contentAbove?: ReactNode;
}

/**
 * Shows the page's main action in a bar at the bottom of the window. In a low window, such as a phone held sideways,
 * the bar scrolls with the page.
 */
export const UiStickyButton = memo(({ contentAbove, ...props }: UiStickyButtonProps) => (
  <div className="ui-bottom-bar">
    {contentAbove}
    <UiBottomBarButton {...props} />
  </div>
));

/** A full-width button for a bar at the bottom of the screen. */
export function UiBottomBarButton({ children, onClick, disabled, describedBy, e2eid }: UiBottomBarButtonProps) {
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
