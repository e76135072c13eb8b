/*
 * Shows content in a box below an anchor element while it is open. The outer component decides
 * whether there is a box at all, and the inner one measures the anchor and places the box.
 * Measuring runs in a layout effect after mounting, so the box is in place before the browser
 * paints it. Later only a resize handler measures again.
 */
import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import "./popover.css";

interface UiPopoverProps {
  open?: boolean;
  anchorEl?: HTMLElement | null;
  children?: ReactNode;
  sameWidthOfAnchor?: boolean;
  maxHeight?: string;
}

/** A box below its anchor element. It moves only if the window's width changes. */
export function UiPopover({ open, anchorEl, children, ...boxProps }: UiPopoverProps) {
  // Returning null unmounts the box, so its state is dropped and the next opening measures afresh.
  if (!open || !anchorEl || !children) return null;
  return (
    <PopoverBox anchor={anchorEl} {...boxProps}>
      {children}
    </PopoverBox>
  );
}

const ANCHOR_DISTANCE_PX = 5;
const WINDOW_MARGIN_PX = 8;
const BORDER_PX = 1;

interface PopoverBoxProps extends Pick<UiPopoverProps, "children" | "sameWidthOfAnchor" | "maxHeight"> {
  anchor: HTMLElement;
}

function PopoverBox({ anchor, children, sameWidthOfAnchor, maxHeight }: PopoverBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  const [position, setPosition] = useState<CSSProperties>({});
  const [width, setWidth] = useState<string>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: the position must stay the same while the popover is open
  useLayoutEffect(() => {
    let windowWidth = window.innerWidth;
    const updatePosition = () => {
      const left = anchor.getBoundingClientRect().left;
      // With the anchor at 300, a box 200 wide and a page 400 wide, this gives 300 + 200 + 8 - 400
      // = 108, and the box moves left to 192.
      const overflowWidth =
        left + (box.current?.offsetWidth ?? 0) + WINDOW_MARGIN_PX - document.documentElement.clientWidth;
      setPosition({
        left: `${anchor.offsetLeft}px`,
        top: `${anchor.offsetTop + anchor.offsetHeight + ANCHOR_DISTANCE_PX}px`,
        // Moves a box at the right edge inwards, so that the page does not scroll sideways.
        transform:
          overflowWidth > 0 && !sameWidthOfAnchor
            ? `translateX(-${Math.min(overflowWidth, left - WINDOW_MARGIN_PX)}px)`
            : undefined,
      });
      if (sameWidthOfAnchor) setWidth(`${anchor.offsetWidth - 2 * BORDER_PX}px`);
    };
    const handleResize = () => {
      // Resize events also come when only the height changes, and the box must not move then.
      if (windowWidth === window.innerWidth) return;
      windowWidth = window.innerWidth;
      updatePosition();
    };
    updatePosition();
    window.addEventListener("resize", handleResize);
    return () => window.removeEventListener("resize", handleResize);
  }, []);

  return (
    <div ref={box} className="ui-popover" style={{ ...position, maxHeight, overflowY: maxHeight ? "auto" : undefined }}>
      <div className="ui-popover__content" style={sameWidthOfAnchor ? { width, maxWidth: "none" } : undefined}>
        {children}
      </div>
    </div>
  );
}
