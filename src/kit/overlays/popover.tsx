import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import "./popover.css";

interface UiPopoverProps {
  open?: boolean;
  anchorEl?: HTMLElement | null;
  children?: ReactNode;
  sameWidthOfAnchor?: boolean;
  maxHeight?: string;
}

/** A box just below its anchor. It is placed when it opens, and anew only when the window takes another width. */
export function UiPopover({ open, anchorEl, children, ...rest }: UiPopoverProps) {
  if (!open || !anchorEl || !children) return null;
  return (
    <PlacedBox anchor={anchorEl} {...rest}>
      {children}
    </PlacedBox>
  );
}

const DISTANCE = 5;
const EDGE = 8;
const BORDER = 1;

interface PlacedBoxProps extends Pick<UiPopoverProps, "children" | "sameWidthOfAnchor" | "maxHeight"> {
  anchor: HTMLElement;
}

function PlacedBox({ anchor, children, sameWidthOfAnchor, maxHeight }: PlacedBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<CSSProperties>({});
  const [width, setWidth] = useState<string>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: an open box must not move under the user's finger
  useLayoutEffect(() => {
    let windowWidth = window.innerWidth;
    const findPlace = () => {
      const left = anchor.getBoundingClientRect().left;
      const beyond = left + (box.current?.offsetWidth ?? 0) + EDGE - document.documentElement.clientWidth;
      setPlace({
        left: `${anchor.offsetLeft}px`,
        top: `${anchor.offsetTop + anchor.offsetHeight + DISTANCE}px`,
        // A menu at the right edge of a phone would make the page scroll sideways.
        transform: beyond > 0 && !sameWidthOfAnchor ? `translateX(-${Math.min(beyond, left - EDGE)}px)` : undefined,
      });
      if (sameWidthOfAnchor) setWidth(`${anchor.offsetWidth - 2 * BORDER}px`);
    };
    const follow = () => {
      if (windowWidth === window.innerWidth) return;
      windowWidth = window.innerWidth;
      findPlace();
    };
    findPlace();
    window.addEventListener("resize", follow);
    return () => window.removeEventListener("resize", follow);
  }, []);

  return (
    <div ref={box} className="ui-popover" style={{ ...place, maxHeight, overflowY: maxHeight ? "auto" : undefined }}>
      <div className="ui-popover__content" style={sameWidthOfAnchor ? { width, maxWidth: "none" } : undefined}>
        {children}
      </div>
    </div>
  );
}
