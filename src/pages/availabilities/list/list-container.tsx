import { type ReactNode, useEffect, useRef } from "react";
import { canAppMoveFocus, moveFocusTo } from "../../../core/page/focus.ts";
import { joinClasses } from "../../../kit/element-props.ts";
import { type AvailabilitiesState, getShownSearch, useAvailabilities } from "../../../scheduling/store/index.ts";
import { useSlotClickHandler } from "../week/slot-button.ts";

interface SlotListContainerProps {
  children: ReactNode;
  className?: string;
  e2eid?: string;
}

/**
 * True if the user has moved to another week, even back to the first one. The page number does not show this, because
 * rescheduling starts at the appointment's day, which may be on a later page.
 */
function hasUserChangedWeek(state: AvailabilitiesState): boolean {
  const { requestedWeek } = getShownSearch(state);
  return Boolean(requestedWeek?.continuesSearch || requestedWeek?.mustStartBefore || requestedWeek?.startDatePages);
}

/** Contains the rows of the list and handles clicks on their slots. */
export function SlotListContainer({ children, className, e2eid }: SlotListContainerProps) {
  const handleClick = useSlotClickHandler();
  const element = useRef<HTMLDivElement>(null);
  const hasChangedWeek = useRef(useAvailabilities(hasUserChangedWeek));
  useEffect(() => {
    // Moves the focus to the page's title or, after a change of the week, to the new days. Otherwise keyboard users
    // would lose their position, because the clicked button was removed with the old week.
    const title = !hasChangedWeek.current && document.querySelector("h1");
    const daysElement = document.querySelector(".qv-week-chooser__days, .qv-change-date");
    const heading = (title || daysElement || element.current?.querySelector("h2")) as HTMLElement | null | undefined;
    if (heading && canAppMoveFocus()) moveFocusTo(heading);
  }, []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the buttons inside can be used with the keyboard
    <div ref={element} className={joinClasses("qv-slot-list", className)} onClick={handleClick} data-e2eid={e2eid}>
      {children}
    </div>
  );
}
