import type { IconDefinition } from "@fortawesome/free-solid-svg-icons";
import type { SVGAttributes } from "react";
import { joinClasses } from "../element-props.ts";
import type { UiColor, UiIconSize } from "../theme/theme.ts";
import { ICONS, type UiIconName } from "./icons.ts";
import "./icon.css";

/** The name of an icon of the kit, or an imported icon that only one page uses. */
export type UiIconSource = UiIconName | IconDefinition;

interface UiIconProps {
  name: UiIconSource | "";
  color?: UiColor;
  size?: UiIconSize | "";
  /** Rotates the icon continuously, for loading indicators. */
  rotate?: boolean;
  e2eid?: string;
}

/** Shows an icon. Screen readers ignore it, so a button that shows only an icon needs a label. */
export function UiIcon({ name, color, size, rotate, e2eid }: UiIconProps) {
  if (typeof name === "string" && name !== "FastCheckin" && !Object.hasOwn(ICONS, name)) return <span />;
  // Uses a shade that is dark enough for thin lines, because a clinic's accent colour may be too pale.
  const variant = color === "primary" || color === "caribbean_green" ? "ink" : "color";
  const style = { fontSize: `var(--ui-icon-${size || "small"})`, color: color && `var(--ui-${variant}-${color})` };
  return (
    <span className={joinClasses("ui-icon", rotate && "ui-icon--rotating")} style={style} data-e2eid={e2eid}>
      <IconDrawing name={name as UiIconSource} />
    </span>
  );
}

function IconDrawing({ name, ...attributes }: { name: UiIconSource } & Omit<SVGAttributes<SVGSVGElement>, "name">) {
  if (name === "FastCheckin") return <FastCheckinIcon {...attributes} />;
  const [width, height, , , path] = (typeof name === "string" ? ICONS[name] : name).icon;
  return (
    <svg viewBox={`0 0 ${width} ${height}`} fill="currentColor" aria-hidden="true" {...attributes}>
      {[path].flat().map((pathData) => (
        <path key={pathData} d={pathData} />
      ))}
    </svg>
  );
}

const FastCheckinIcon = (attributes: SVGAttributes<SVGSVGElement>) => (
  <svg viewBox="0 0 52 30" fill="none" stroke="#3E5789" aria-hidden="true" {...attributes}>
    <path d="M6 6H20M1 14H17M10 22H20" strokeLinecap="round" />
    <circle cx="37" cy="15" r="14.5" />
    <path d="M31 15.95L35.035 20L44 11" strokeLinecap="round" strokeLinejoin="round" />
  </svg>
);
