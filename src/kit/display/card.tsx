import type { CSSProperties, ReactNode } from "react";
import { classes } from "../elements.ts";
import type { UiColor, UiPadding } from "../theme/theme.ts";
import { useMobileLayout, useUiTheme } from "../theme/theme-context.tsx";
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
  /** Takes most of a phone's width and two thirds of a larger window's. */
  viewportAware?: boolean;
}

export function UiCard({ scrollable, viewportAware, ...box }: UiCardProps) {
  const mobile = useMobileLayout();
  const style = useBoxStyle(box);
  if (scrollable) return <UiScrollBox {...box} />;
  const width = viewportAware ? (mobile ? "90%" : "66.6666666667%") : box.width;
  return (
    <div className="ui-card" style={{ ...style, width, padding: inset(box.padding) }} data-e2eid={box.e2eid}>
      {box.children}
    </div>
  );
}

function UiScrollBox(box: UiScrollBoxProps) {
  const style = useBoxStyle(box);
  return (
    <div className="ui-card" style={{ ...style, width: box.width }} data-e2eid={box.e2eid}>
      <div
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by keyboard
        tabIndex={0}
        className={classes("ui-card__scroll", box.hideScrollbar && "ui-card__scroll--bare")}
        style={{ padding: inset(box.padding) }}
      >
        {box.children}
      </div>
    </div>
  );
}

const inset = (padding?: UiPadding) => (padding ? `var(--ui-padding-${padding})` : 0);

function useBoxStyle({ backgroundColor = "white", border, shadow, height }: UiScrollBoxProps): CSSProperties {
  const { colors, layout } = useUiTheme();
  return {
    backgroundColor: colors[backgroundColor],
    border: border && `${layout.borderWidth[border]} solid ${colors.gainsboro}`,
    boxShadow: shadow ? layout.baseBoxShadow : undefined,
    height,
  };
}
