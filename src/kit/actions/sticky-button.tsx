import { type CSSProperties, memo, type ReactNode } from "react";
import { useUiTheme } from "../theme/theme-context.tsx";
import "./button.css";

interface UiStickyButtonProps {
  children?: ReactNode;
  onClick?: () => void;
  disabled?: boolean;
  /** Ids of what the button is about. */
  describedBy?: string;
  e2eid?: string;
}

interface UiStickyBarProps extends UiStickyButtonProps {
  /** Shown above the button, because the bar may cover it on the page. */
  about?: ReactNode;
}

/** The page's main action on a phone, always within reach of the thumb. */
export const UiStickyButton = memo(({ about, ...props }: UiStickyBarProps) => (
  <div className="ui-bottom-bar">
    {about}
    <UiBarButton {...props} />
  </div>
));

/** The full-width button of a bottom bar. */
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
