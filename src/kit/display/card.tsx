/*
 * Draws a box around its children, with colours, border and shadow from the theme, either as one
 * plain element or with an inner element for scrolling. Both variants take their common style from
 * the same hook and add width and padding themselves. The plain box has its padding on the outer
 * element, the scrollable one on the inner element.
 */
import type { CSSProperties, ReactNode } from "react";
import { joinClasses } from "../element-props.ts";
import type { UiColor, UiPadding } from "../theme/theme.ts";
import { useIsNarrowWindow, useUiTheme } from "../theme/theme-context.tsx";
import "./card.css";

interface UiScrollBoxProps {
  backgroundColor?: UiColor;
  border?: "standard";
  children?: ReactNode;
  height?: string;
  hideScrollbar?: boolean;
  padding?: UiPadding;
  shadow?: boolean;
  width?: string;
  e2eid?: string;
}

interface UiCardProps extends UiScrollBoxProps {
  scrollable?: boolean;
  /** Sets the width to 90% in a narrow window, and to two thirds in a wider one. Has no effect on a scrollable card. */
  viewportAware?: boolean;
}

export function UiCard({ scrollable, viewportAware, ...boxProps }: UiCardProps) {
  const mobile = useIsNarrowWindow();
  const style = useBoxStyle(boxProps);
  // Return only after both hooks have run: React needs the same hooks in the same order on each
  // render, even when `scrollable` changes.
  if (scrollable) return <UiScrollBox {...boxProps} />;
  // With `viewportAware` a given `width` is ignored, so "300px" still becomes "90%" in a narrow
  // window.
  const width = viewportAware ? (mobile ? "90%" : "66.6666666667%") : boxProps.width;
  return (
    <div
      className="ui-card"
      style={{ ...style, width, padding: getPaddingStyle(boxProps.padding) }}
      data-e2eid={boxProps.e2eid}
    >
      {boxProps.children}
    </div>
  );
}

function UiScrollBox(boxProps: UiScrollBoxProps) {
  const style = useBoxStyle(boxProps);
  return (
    <div className="ui-card" style={{ ...style, width: boxProps.width }} data-e2eid={boxProps.e2eid}>
      <div
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keyboard users can only scroll this element if it can be focused
        tabIndex={0}
        className={joinClasses("ui-card__scroll", boxProps.hideScrollbar && "ui-card__scroll--bare")}
        style={{ padding: getPaddingStyle(boxProps.padding) }}
      >
        {boxProps.children}
      </div>
    </div>
  );
}

const getPaddingStyle = (padding?: UiPadding) => (padding ? `var(--ui-padding-${padding})` : 0);

/**
 * Width and padding are left out, because the callers treat them differently. Without `border` or
 * `shadow` the property is undefined, and React then sets no such style.
 */
function useBoxStyle({ backgroundColor = "white", border, shadow, height }: UiScrollBoxProps): CSSProperties {
  const { colors, layout } = useUiTheme();
  return {
    backgroundColor: colors[backgroundColor],
    border: border && `${layout.borderWidth[border]} solid ${colors.gainsboro}`,
    boxShadow: shadow ? layout.baseBoxShadow : undefined,
    height,
  };
}
