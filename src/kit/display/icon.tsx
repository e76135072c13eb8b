import type { IconDefinition } from "@fortawesome/free-solid-svg-icons";
import type { SVGAttributes } from "react";
import { classes } from "../elements.ts";
import type { UiColor, UiIconSize } from "../theme/theme.ts";
import { glyphs, type UiIconName } from "./icons.ts";
import "./icon.css";

/** A glyph of the kit, or a drawing that only one page needs and brings along. */
export type UiIconSource = UiIconName | IconDefinition;

interface UiIconProps {
  name: UiIconSource | "";
  color?: UiColor;
  size?: UiIconSize | "";
  /** Turns without end, as a sign of waiting. */
  rotate?: boolean;
  e2eid?: string;
}

/** A glyph beside a text. Screen readers skip it, so whatever it says alone needs a label on the control around it. */
export function UiIcon({ name, color, size, rotate, e2eid }: UiIconProps) {
  if (typeof name === "string" && name !== "FastCheckin" && !Object.hasOwn(glyphs, name)) return <span />;
  // A clinic's accent may be too pale for a thin line on white.
  const shade = color === "primary" || color === "caribbean_green" ? "ink" : "color";
  const style = { fontSize: `var(--ui-icon-${size || "small"})`, color: color && `var(--ui-${shade}-${color})` };
  return (
    <span className={classes("ui-icon", rotate && "ui-icon--rotating")} style={style} data-e2eid={e2eid}>
      <Glyph name={name as UiIconSource} />
    </span>
  );
}

function Glyph({ name, ...attributes }: { name: UiIconSource } & Omit<SVGAttributes<SVGSVGElement>, "name">) {
  if (name === "FastCheckin") return <FastCheckin {...attributes} />;
  const [width, height, , , path] = (typeof name === "string" ? glyphs[name] : name).icon;
  return (
    <svg viewBox={`0 0 ${width} ${height}`} fill="currentColor" aria-hidden="true" {...attributes}>
      {[path].flat().map((line) => (
        <path key={line} d={line} />
      ))}
    </svg>
  );
}

const FastCheckin = (attributes: SVGAttributes<SVGSVGElement>) => (
  <svg viewBox="0 0 52 30" fill="none" stroke="#3E5789" aria-hidden="true" {...attributes}>
    <path d="M6 6H20M1 14H17M10 22H20" strokeLinecap="round" />
    <circle cx="37" cy="15" r="14.5" />
    <path d="M31 15.95L35.035 20L44 11" strokeLinecap="round" strokeLinejoin="round" />
  </svg>
);
