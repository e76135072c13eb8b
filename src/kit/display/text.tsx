import type { ReactNode } from "react";
import { aroundPhone } from "../../phrases/clinic-phone.ts";
import { classes, clickable } from "../elements.ts";
import { latePart } from "../late-part.ts";
import type { UiColor, UiFontFamily, UiFontSize, UiFontWeight } from "../theme/theme.ts";
import { useLatePart } from "../use-late-part.ts";
import { UiIcon } from "./icon.tsx";
import type { UiIconName } from "./icons.ts";
import type { MarkupLineProps } from "./markup-line.tsx";
import "./text.css";

export interface UiTextProps {
  children?: ReactNode;
  color?: UiColor;
  /** Markup that is shown in place of the children. */
  dangerouslySetInnerHTML?: string;
  icon?: { name: UiIconName | ""; color?: UiColor };
  size?: UiFontSize;
  weight?: UiFontWeight;
  /** Makes the line a link. */
  onClick?: () => void;
  fontFamily?: UiFontFamily;
  /** Leaves the icon's place empty, so that lines with and without icon stand in one column. */
  blankIcon?: boolean;
  e2eid?: string;
}

export const markupLine = latePart<MarkupLineProps>(async () => (await import("./markup-line.tsx")).MarkupLine);

function LateMarkup(props: MarkupLineProps) {
  const MarkupLine = useLatePart(markupLine, true);
  return MarkupLine ? <MarkupLine {...props} /> : <div className={props.className} />;
}

/** Whoever is late or lost taps the number. */
export function withPhone(text: ReactNode): ReactNode {
  const parts = typeof text === "string" ? aroundPhone(text) : undefined;
  if (!parts) return text;
  return (
    <>
      {parts.before}
      <a href={`tel:${parts.phone}`}>{parts.phone}</a>
      {parts.after}
    </>
  );
}

export function UiText(props: UiTextProps) {
  const { children, color, dangerouslySetInnerHTML, icon, onClick, blankIcon, e2eid } = props;
  const { size = "standard", weight = "regular", fontFamily = "roboto" } = props;
  const style = {
    color: color && !onClick ? `var(--ui-ink-${color})` : undefined,
    fontSize: `var(--ui-text-${size}, var(--ui-text-standard))`,
    fontWeight: `var(--ui-weight-${weight}, var(--ui-weight-regular))`,
    fontFamily: `var(--ui-font-${fontFamily}, var(--ui-font-roboto))`,
  };
  const text = { className: "ui-text__content", "data-e2eid": e2eid };
  const content = dangerouslySetInnerHTML || children;
  return (
    <div className={classes("ui-text", !!onClick && "ui-text--link")} style={style} {...clickable(onClick, "link")}>
      {blankIcon ? (
        <span className="ui-text__blank" />
      ) : (
        icon?.name && <UiIcon name={icon.name} color={icon.color} size={size} e2eid={e2eid && `${e2eid}-icon`} />
      )}
      {dangerouslySetInnerHTML && /[<&]/.test(dangerouslySetInnerHTML) ? (
        <LateMarkup {...text} markup={dangerouslySetInnerHTML} />
      ) : (
        <div {...text}>{onClick ? content : withPhone(content)}</div>
      )}
    </div>
  );
}
