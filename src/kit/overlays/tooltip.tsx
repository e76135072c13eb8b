import { type ReactNode, useId, useLayoutEffect, useRef, useState } from "react";
import "./tooltip.css";

interface UiTooltipProps {
  children: ReactNode;
  text: string;
  maxWidth?: string;
}

const DISTANCE = 10;
const EDGE = 8;

/** Shows a text under its children while the pointer or the keyboard's focus is on them. */
export function UiTooltip({ children, text, maxWidth }: UiTooltipProps) {
  const trigger = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState({ top: 0, left: 0 });
  const [shown, setShown] = useState(false);
  const id = useId();

  useLayoutEffect(() => {
    if (!trigger.current || !box.current) return;
    const { left, right } = box.current.getBoundingClientRect();
    const beyond = right + EDGE - document.documentElement.clientWidth;
    setPlace({
      top: trigger.current.offsetHeight + trigger.current.offsetTop + DISTANCE,
      // Even while it is hidden, a box beyond the edge makes the page scroll sideways.
      left: -Math.max(0, Math.min(beyond, left - EDGE)),
    });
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
        ref={box}
        id={id}
        role="tooltip"
        className="ui-tooltip__box"
        style={{ ...place, maxWidth, visibility: shown ? "visible" : "hidden" }}
      >
        <p>{text}</p>
      </div>
    </div>
  );
}
