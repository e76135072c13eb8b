import type { ReactNode } from "react";
import type { ListHeader, WeekRow } from "../../../visit/grouping/rows.ts";
import { currentSearch, useAvailabilities } from "../../../visit/store/index.ts";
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

const TableHeader = ({ header, children }: { header: ListHeader; children: ReactNode }) => (
  <div className="qv-week-header">
    <SearchTitles header={header} />
    {children}
  </div>
);

export const DesktopWeekTable = ({ data, header }: WeekTableProps) => (
  <>
    <TableHeader header={header}>
      <WeekChooser />
    </TableHeader>
    <DesktopRows data={data} />
    <ResourceNextAvailabilitiesList />
  </>
);

export const DesktopRescheduleWeekTable = ({ data, header }: WeekTableProps) => (
  <>
    <TableHeader header={header}>
      <OperatorCalendarHeader />
    </TableHeader>
    <CalendarAnchor />
    <DesktopRows data={data} />
  </>
);

export const MobileWeekTable = ({ data, header }: WeekTableProps) => (
  <>
    <WeekChooser />
    <MobileSearchTitles header={header} />
    <MobileRows data={data} />
    <ResourceNextAvailabilitiesList />
    <WeekNavigationButtons />
  </>
);

export const MobileRescheduleWeekTable = ({ data, header }: WeekTableProps) => (
  <>
    <WeekChooser />
    <MobileSearchTitles header={header} />
    <MobileRows data={data} />
    <MobileChangeDateBar />
    <WeekNavigationButtons />
  </>
);
