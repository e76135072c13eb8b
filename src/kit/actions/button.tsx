/*
 * Renders a button whose look comes from two sources: class names for type, colour and size, and
 * inline styles from the theme. `disabled` and `loading` merge into one inactive state, which
 * controls the style, the ARIA attribute and the click guard together.
 */
import type { CSSProperties, ReactNode, Ref } from "react";
import { UiIcon, type UiIconSource } from "../display/icon.tsx";
import { joinClasses } from "../element-props.ts";
import type { UiHeight } from "../theme/theme.ts";
import { useUiTheme } from "../theme/theme-context.tsx";
import "./button.css";

interface UiButtonProps {
  ref?: Ref<HTMLButtonElement>;
  type?: "solid" | "light" | "text";
  link?: boolean;
  danger?: boolean;
  size?: UiHeight;
  icon?: UiIconSource;
  children?: ReactNode;
  onClick?: () => void;
  disabled?: boolean;
  width?: string;
  /** Shows a spinner and ignores clicks. */
  loading?: boolean;
  describedBy?: string;
  e2eid?: string;
}

export function UiButton(props: UiButtonProps) {
  const { type = "solid", link, danger, size = "normal", icon, children, onClick, width, loading } = props;
  const { button, layout } = useUiTheme();
  // The browser still sends clicks to an inactive button, so the check in `onClick` below is what
  // blocks them.
  const isInactive = props.disabled || loading;
  // `link` wins over `danger` if both are set.
  const color = link ? "link" : danger ? "danger" : "primary";
  // Later entries override earlier ones. The disabled look therefore wins over the small one, and
  // an undefined `width` still replaces a width from the theme's styles.
  const style: CSSProperties = {
    ...button.base,
    ...(size === "small" && button.small),
    ...(isInactive && button.disabled),
    // Sets only a minimum height, because a long translation may need a second line.
    paddingBlock: layout.padding.micro,
    minHeight: layout.baseHeights[size],
    width,
  };
  return (
    // Uses `aria-disabled`, because `disabled` would remove the focus from a loading button.
    <button
      ref={props.ref}
      type="button"
      className={joinClasses("ui-button", `ui-button--${type}`, `ui-button--${color}`, `ui-button--${size}`)}
      style={style}
      aria-disabled={isInactive || undefined}
      aria-busy={loading || undefined}
      aria-describedby={props.describedBy}
      onClick={() => !isInactive && onClick?.()}
      data-e2eid={props.e2eid}
    >
      <span className={joinClasses("ui-button__content", size === "small" && "ui-button__content--small")}>
        {icon && <UiIcon name={icon} size="medium" />}
        {typeof children === "string" ? <span>{children}</span> : children}
        {loading && <UiIcon name="SpinnerThirdSolid" size="medium" rotate />}
      </span>
    </button>
  );
}
