import { type Opened, openInList, useAvailabilities, useAvailabilitiesDispatch } from "../../../visit/store/index.ts";

const CLOSED: Opened = { isExpanded: false };

/** What somebody has opened in a part of the list; it is still open after a look at the summary. */
export function useOpened(part: string): [Opened, (opened: Opened) => void] {
  const dispatch = useAvailabilitiesDispatch();
  const opened = useAvailabilities((state) => state.opened[part]) ?? CLOSED;
  return [opened, (next) => void dispatch(openInList(part, next))];
}
