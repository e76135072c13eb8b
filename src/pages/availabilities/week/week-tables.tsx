/*
 * Lays out the week list for desktop and for mobile, with titles, week navigation, resource rows
 * and the next availabilities below them. Both layouts render a few rows first and the rest after
 * the first paint, which `useShouldRenderWholeList` controls. While an appointment is being
 * rescheduled, the store switches on additional controls for changing the date.
 */
import type { SlotListHeader, WeekRow } from "../../../scheduling/grouping/row-types.ts";
import { getShownSearch, isRescheduling, useAvailabilities } from "../../../scheduling/store/index.ts";
import { MobileSearchTitles, SearchTitles } from "../list/search-titles.tsx";
import { ResourceNextAvailabilitiesList } from "../next/resource-next-availabilities.tsx";
import { CalendarAnchor, MobileChangeDateBar, OperatorCalendarHeader } from "./change-date.tsx";
import { DesktopResourceRow } from "./desktop-row.tsx";
import { MobileResourceRow } from "./mobile-row.tsx";
import { useShouldRenderWholeList } from "./use-should-render-whole-list.ts";
import { WeekChooser, WeekNavigationButtons } from "./week-navigation.tsx";

interface WeekTableProps {
  data: readonly WeekRow[];
  header: SlotListHeader;
}

/** Number of rows that are rendered first. They fill the screen of a large desktop or of a phone. */
const FIRST_PAINT_ROW_COUNTS = { desktop: 4, mobile: 3 };

/**
 * With 10 rows, the first render shows 4 and a later one all 10. The same flag goes to each row as
 * `showsAllSlots`, so the rows learn at the same moment that they may render in full.
 */
function DesktopRows({ data }: Pick<WeekTableProps, "data">) {
  const showsAllRows = useShouldRenderWholeList();
  const rows = showsAllRows ? data : data.slice(0, FIRST_PAINT_ROW_COUNTS.desktop);
  return rows.map((row) => <DesktopResourceRow key={row.groupKey} row={row} showsAllSlots={showsAllRows} />);
}

function MobileRows({ data }: Pick<WeekTableProps, "data">) {
  // A pinned row may lie below the first three, so in that case all rows are needed at once. The
  // hook reads this value in its state initializer, so a change after mounting has no effect.
  const isScrolledDown = useAvailabilities((state) => Boolean(getShownSearch(state).requestedWeek?.pinnedRow));
  const rows = useShouldRenderWholeList(isScrolledDown) ? data : data.slice(0, FIRST_PAINT_ROW_COUNTS.mobile);
  return rows.map((row) => <MobileResourceRow key={row.groupKey} row={row} />);
}

/**
 * When rescheduling, the operator header takes the place of the week chooser.
 */
export function DesktopWeekTable({ data, header }: WeekTableProps) {
  const isRescheduled = useAvailabilities(isRescheduling);
  return (
    <>
      <div className="qv-week-header">
        <SearchTitles header={header} />
        {isRescheduled ? <OperatorCalendarHeader /> : <WeekChooser />}
      </div>
      {isRescheduled && <CalendarAnchor />}
      <DesktopRows data={data} />
      <ResourceNextAvailabilitiesList />
    </>
  );
}

/**
 * Unlike on desktop, the week chooser stays during rescheduling and the bar for changing the date
 * is added.
 */
export function MobileWeekTable({ data, header }: WeekTableProps) {
  const isRescheduled = useAvailabilities(isRescheduling);
  return (
    <>
      <WeekChooser />
      <MobileSearchTitles header={header} />
      <MobileRows data={data} />
      <ResourceNextAvailabilitiesList />
      {isRescheduled && <MobileChangeDateBar />}
      <WeekNavigationButtons />
    </>
  );
}
