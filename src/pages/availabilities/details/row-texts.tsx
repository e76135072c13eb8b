import { useKiv } from "../../../kit/index.ts";
import type { WeekRow } from "../../../visit/grouping/rows.ts";
import { AreaDetails, isAreaDetailsVisible } from "./area.tsx";
import { AvailabilityPrice } from "./price.tsx";
import { ResourceLanguages, ResourceNameLink, ResourceReviews } from "./resource.tsx";

/** Whoever goes from time to time by keyboard hears whose they are. */
export function useRowName(row: WeekRow): string {
  const place = isAreaDetailsVisible(useKiv(), row) && row.areaTitle;
  return [row.showResource && row.resourceName, place].filter(Boolean).join(", ");
}

interface RowTextsProps {
  row: WeekRow;
  isMobile?: boolean;
}

/** Who, where and for how much. On a phone the name leads nowhere: a thumb on its way to the times would meet it. */
export const RowTexts = ({ row, isMobile }: RowTextsProps) => (
  <>
    <ResourceNameLink
      name={row.resourceName}
      cvLink={isMobile ? undefined : row.resource_cv_link}
      show={row.showResource}
      isHeading
    />
    <ResourceReviews {...row} />
    <ResourceLanguages {...row} />
    <AreaDetails {...row} isMobile={isMobile} />
    <AvailabilityPrice {...row} />
  </>
);
