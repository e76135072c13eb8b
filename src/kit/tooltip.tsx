import { type ReactNode, useId, useLayoutEffect, useRef, useState } from "react";
import "./tooltip.css";

interface UiTooltipProps {
  children: ReactNode;
  text: string;
  maxWidth?: string;
}

const DISTANCE = 10;

/** Shows a text under its children while the pointer or the keyboard's focus is on them. */
export function UiTooltip({ children, text, maxWidth }: UiTooltipProps) {
  const trigger = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  const [shown, setShown] = useState(false);
  const id = useId();

  useLayoutEffect(() => {
    const element = trigger.current;
    if (element) setTop(element.offsetHeight + element.offsetTop + DISTANCE);
  }, []);

  if (!children || !text) return null;
  return (
    <div className="ui-tooltip">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only shows what the description says anyway */}
      <div
        ref={trigger}
        className="ui-tooltip__trigger"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a keyboard has no other way to the text
        tabIndex={0}
        aria-describedby={id}
        onMouseEnter={() => setShown(true)}
        onMouseLeave={() => setShown(false)}
        onFocus={() => setShown(true)}
        onBlur={() => setShown(false)}
        onKeyDown={(event) => event.key === "Escape" && setShown(false)}
      >
        {children}
      </div>
      <div
        id={id}
        role="tooltip"
        className="ui-tooltip__box"
        style={{ top, maxWidth, visibility: shown ? "visible" : "hidden" }}
      >
        <p>{text}</p>
      </div>
    </div>
  );
}
