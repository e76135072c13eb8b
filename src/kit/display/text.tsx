import type { ReactNode } from "react";
import { splitAtClinicPhone } from "../../translations/clinic-phone.ts";
import { getClickableProps, joinClasses } from "../element-props.ts";
import { createLazyComponentLoader } from "../lazy-component.ts";
import type { UiColor, UiFontFamily, UiFontSize, UiFontWeight } from "../theme/theme.ts";
import { useLazyComponent } from "../use-lazy-component.ts";
import { UiIcon } from "./icon.tsx";
import type { UiIconName } from "./icons.ts";
import type { SanitizedMarkupProps } from "./sanitized-markup.tsx";
import "./text.css";

export interface UiTextProps {
  children?: ReactNode;
  color?: UiColor;
  /** HTML to show instead of the children. */
  dangerouslySetInnerHTML?: string;
  /** True if only the clinic writes the HTML. It may then contain maps and films. */
  isClinicText?: boolean;
  icon?: { name: UiIconName | ""; color?: UiColor };
  size?: UiFontSize;
  weight?: UiFontWeight;
  /** Makes the text clickable, like a link. */
  onClick?: () => void;
  fontFamily?: UiFontFamily;
  /** Shows an empty space instead of an icon, so that the text is aligned with lines that have an icon. */
  blankIcon?: boolean;
  e2eid?: string;
}

export const lazySanitizedMarkup = createLazyComponentLoader<SanitizedMarkupProps>(
  async () => (await import("./sanitized-markup.tsx")).SanitizedMarkup,
);

function LazyMarkup(props: SanitizedMarkupProps) {
  const SanitizedMarkup = useLazyComponent(lazySanitizedMarkup, true);
  return SanitizedMarkup ? <SanitizedMarkup {...props} /> : <div className={props.className} />;
}

/** If the text contains the clinic's phone number, makes the number a link, so that patients can call with one tap. */
export function renderTextWithPhoneLink(text: ReactNode): ReactNode {
  const parts = typeof text === "string" ? splitAtClinicPhone(text) : undefined;
  if (!parts) return text;
  return (
    // The key replaces the whole element when the text changes. Otherwise React could not update the texts beside the
    // link after the browser has translated the page.
    <span key={String(text)}>
      {parts.before}
      <a href={`tel:${parts.phone}`}>{parts.phone}</a>
      {parts.after}
    </span>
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
    <div
      className={joinClasses("ui-text", !!onClick && "ui-text--link")}
      style={style}
      {...getClickableProps(onClick, "link")}
    >
      {blankIcon ? (
        <span className="ui-text__blank" />
      ) : (
        icon?.name && <UiIcon name={icon.name} color={icon.color} size={size} e2eid={e2eid && `${e2eid}-icon`} />
      )}
      {dangerouslySetInnerHTML && /[<&]/.test(dangerouslySetInnerHTML) ? (
        <LazyMarkup {...text} markup={dangerouslySetInnerHTML} isClinicText={props.isClinicText} />
      ) : (
        <div {...text}>{onClick ? content : renderTextWithPhoneLink(content)}</div>
      )}
    </div>
  );
}
