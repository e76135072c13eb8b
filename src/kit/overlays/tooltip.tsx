import { type ReactNode, useId, useLayoutEffect, useRef, useState } from "react";
import "./tooltip.css";

interface UiTooltipProps {
  children: ReactNode;
  text: string;
  maxWidth?: string;
}

const TRIGGER_DISTANCE_PX = 10;
const WINDOW_MARGIN_PX = 8;

/** Shows a text below its children while the pointer or the keyboard focus is on them. */
export function UiTooltip({ children, text, maxWidth }: UiTooltipProps) {
  const triggerRef = useRef<HTMLDivElement>(null);
  const boxRef = useRef<HTMLDivElement>(null);
  const [position, setPosition] = useState({ top: 0, left: 0 });
  const [isShown, setIsShown] = useState(false);
  const id = useId();

  useLayoutEffect(() => {
    if (!triggerRef.current || !boxRef.current) return;
    const { left, right } = boxRef.current.getBoundingClientRect();
    const overflowWidth = right + WINDOW_MARGIN_PX - document.documentElement.clientWidth;
    setPosition({
      top: triggerRef.current.offsetHeight + triggerRef.current.offsetTop + TRIGGER_DISTANCE_PX,
      // Moves the box inwards, because even a hidden box beyond the window's edge makes the page scroll sideways.
      left: -Math.max(0, Math.min(overflowWidth, left - WINDOW_MARGIN_PX)),
    });
  }, []);

  if (!children || !text) return null;
  return (
    <div className="ui-tooltip">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the events only show the tooltip, whose text is also the element's description */}
      <div
        ref={triggerRef}
        className="ui-tooltip__trigger"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: keyboard users can only read the tooltip if its element can be focused
        tabIndex={0}
        aria-describedby={id}
        onMouseEnter={() => setIsShown(true)}
        onMouseLeave={() => setIsShown(false)}
        onFocus={() => setIsShown(true)}
        onBlur={() => setIsShown(false)}
        onKeyDown={(event) => event.key === "Escape" && setIsShown(false)}
      >
        {children}
      </div>
      <div
        ref={boxRef}
        id={id}
        role="tooltip"
        className="ui-tooltip__box"
        style={{ ...position, maxWidth, visibility: isShown ? "visible" : "hidden" }}
      >
        <p>{text}</p>
      </div>
    </div>
  );
}
