import type { ListHeader, WeekRow } from "../../../visit/grouping/rows.ts";
import { currentSearch, isRescheduling, useAvailabilities } from "../../../visit/store/index.ts";
import { MobileSearchTitles, SearchTitles } from "../list/search-titles.tsx";
import { ResourceNextAvailabilitiesList } from "../next/resource-next-availabilities.tsx";
import { CalendarAnchor, MobileChangeDateBar, OperatorCalendarHeader } from "./date-choice.tsx";
import { DesktopResourceRow } from "./desktop-row.tsx";
import { MobileResourceRow } from "./mobile-row.tsx";
import { useSecondFrame } from "./second-frame.ts";
import { WeekChooser, WeekNavigationButtons } from "./week-navigation.tsx";

interface WeekTableProps {
  data: readonly WeekRow[];
  header: ListHeader;
}

/** As many as fit on a large screen, and on a phone's. */
const FIRST_ROWS = { desktop: 4, mobile: 3 };

function DesktopRows({ data }: Pick<WeekTableProps, "data">) {
  const isWhole = useSecondFrame();
  const rows = isWhole ? data : data.slice(0, FIRST_ROWS.desktop);
  return rows.map((row) => <DesktopResourceRow key={row.groupKey} row={row} isWhole={isWhole} />);
}

function MobileRows({ data }: Pick<WeekTableProps, "data">) {
  const isFollowed = useAvailabilities((state) => Boolean(currentSearch(state).wanted?.followed));
  const rows = useSecondFrame(isFollowed) ? data : data.slice(0, FIRST_ROWS.mobile);
  return rows.map((row) => <MobileResourceRow key={row.groupKey} row={row} />);
}

export function DesktopWeekTable({ data, header }: WeekTableProps) {
  const isMoving = useAvailabilities(isRescheduling);
  return (
    <>
      <div className="qv-week-header">
        <SearchTitles header={header} />
        {isMoving ? <OperatorCalendarHeader /> : <WeekChooser />}
      </div>
      {isMoving && <CalendarAnchor />}
      <DesktopRows data={data} />
      <ResourceNextAvailabilitiesList />
    </>
  );
}

export function MobileWeekTable({ data, header }: WeekTableProps) {
  const isMoving = useAvailabilities(isRescheduling);
  return (
    <>
      <WeekChooser />
      <MobileSearchTitles header={header} />
      <MobileRows data={data} />
      <ResourceNextAvailabilitiesList />
      {isMoving && <MobileChangeDateBar />}
      <WeekNavigationButtons />
    </>
  );
}
