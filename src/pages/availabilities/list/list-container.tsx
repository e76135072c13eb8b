import { type ReactNode, useEffect, useRef } from "react";
import { isFocusFree } from "../../../core/page/focus.ts";
import { classes } from "../../../kit/elements.ts";
import { useSlotChoice } from "../week/slot-button.ts";

interface ListContainerProps {
  children: ReactNode;
  className?: string;
  e2eid?: string;
}

/** The rows with their free times, which are chosen here. */
export function ListContainer({ children, className, e2eid }: ListContainerProps) {
  const choose = useSlotChoice();
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // The button that led to another week went with that week; the keyboard goes on from the new one.
    if (isFocusFree()) element.current?.focus({ preventScroll: true });
  }, []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the buttons inside take the keys
    <div ref={element} className={classes("qv-slot-list", className)} tabIndex={-1} onClick={choose} data-e2eid={e2eid}>
      {children}
    </div>
  );
}
