/*
 * Lays out its children with CSS flexbox, turning its properties into an inline style and the
 * names of gaps into the theme's CSS variables.
 */
import type { ReactNode } from "react";
import type { UiGap } from "../theme/theme.ts";

interface UiFlexBoxProps {
  children?: ReactNode;
  direction?: "row" | "row-reverse" | "column" | "column-reverse";
  verticalAlign?: "initial" | "start" | "end" | "center" | "baseline" | "stretch" | "flex-end";
  horizontalAlign?: "initial" | "start" | "end" | "center" | "space-between" | "space-around" | "space-evenly";
  gap?: UiGap;
  columnGap?: UiGap;
  flexWrap?: "wrap" | "nowrap" | "wrap-reverse";
  width?: string;
  height?: string;
}

/**
 * `verticalAlign` always sets `align-items` and `horizontalAlign` sets `justify-content`, so the names fit only rows.
 */
export function UiFlexBox(props: UiFlexBoxProps) {
  const { children, direction = "column", flexWrap = "nowrap", gap, columnGap, width, height = "initial" } = props;
  const gapStyle = gap ? `var(--ui-gap-${gap})` : "0px";
  // `gap` sets both distances, and `columnGap` overrides the one between columns: `gap` "micro"
  // alone gives `var(--ui-gap-micro)` twice. The `minWidth` of 0 lets the box shrink below the
  // width of its content when it is itself an item in a row.
  const style = {
    display: "flex",
    flexDirection: direction,
    flexWrap,
    alignItems: props.verticalAlign ?? "initial",
    justifyContent: props.horizontalAlign ?? "initial",
    rowGap: gapStyle,
    columnGap: columnGap ? `var(--ui-gap-${columnGap})` : gapStyle,
    minWidth: 0,
    width,
    height,
  };
  return <div style={style}>{children}</div>;
}
