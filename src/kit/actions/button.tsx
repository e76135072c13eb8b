import type { CSSProperties, ReactNode, Ref } from "react";
import { UiIcon, type UiIconSource } from "../display/icon.tsx";
import { classes } from "../elements.ts";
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
  /** Shows a spinner and takes no clicks. */
  loading?: boolean;
  /** Ids of what the button is about. */
  describedBy?: string;
  e2eid?: string;
}

export function UiButton(props: UiButtonProps) {
  const { type = "solid", link, danger, size = "normal", icon, children, onClick, width, loading } = props;
  const { button, layout } = useUiTheme();
  const off = props.disabled || loading;
  const color = link ? "link" : danger ? "danger" : "primary";
  const style: CSSProperties = {
    ...button.base,
    ...(size === "small" && button.small),
    ...(off && button.disabled),
    // The height is a least height, so that a long translation may take a second line.
    paddingBlock: layout.padding.micro,
    minHeight: layout.baseHeights[size],
    width,
  };
  return (
    // Not `disabled`, which would drop the keyboard's focus while the button works.
    <button
      ref={props.ref}
      type="button"
      className={classes("ui-button", `ui-button--${type}`, `ui-button--${color}`, `ui-button--${size}`)}
      style={style}
      aria-disabled={off || undefined}
      aria-busy={loading || undefined}
      aria-describedby={props.describedBy}
      onClick={() => !off && onClick?.()}
      data-e2eid={props.e2eid}
    >
      <span className={classes("ui-button__content", size === "small" && "ui-button__content--small")}>
        {icon && <UiIcon name={icon} size="medium" />}
        {children}
        {loading && <UiIcon name="SpinnerThirdSolid" size="medium" rotate />}
      </span>
    </button>
  );
}
