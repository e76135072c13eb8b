import { type ReactNode, useEffect, useRef } from "react";
import { isFocusFree, restFocus } from "../../../core/page/focus.ts";
import { classes } from "../../../kit/elements.ts";
import { type AvailabilitiesState, currentSearch, useAvailabilities } from "../../../visit/store/index.ts";
import { useSlotChoice } from "../week/slot-button.ts";

interface ListContainerProps {
  children: ReactNode;
  className?: string;
  e2eid?: string;
}

/** Whether another week of this list was asked for. The first one need not be today's: an appointment is moved from its own. */
function isOtherWeek(state: AvailabilitiesState): boolean {
  const { wanted } = currentSearch(state);
  return Boolean(wanted?.continues || wanted?.before || wanted?.startDatePages);
}

/** The rows with their free times, which are chosen here. */
export function ListContainer({ children, className, e2eid }: ListContainerProps) {
  const choose = useSlotChoice();
  const element = useRef<HTMLDivElement>(null);
  const hasTurned = useRef(useAvailabilities(isOtherWeek));
  useEffect(() => {
    // The button that led to another week went with that week; the person goes on from the new one's days.
    const title = !hasTurned.current && document.querySelector("h1");
    const days = document.querySelector(".qv-week-chooser__days, .qv-change-date");
    const heading = (title || days || element.current?.querySelector("h2")) as HTMLElement | null | undefined;
    if (heading && isFocusFree()) restFocus(heading);
  }, []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the buttons inside take the keys
    <div ref={element} className={classes("qv-slot-list", className)} onClick={choose} data-e2eid={e2eid}>
      {children}
    </div>
  );
}
