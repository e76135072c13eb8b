import { useKiv } from "../../../kit/index.ts";
import type { WeekRow } from "../../../scheduling/grouping/row-types.ts";
import { AreaDetails, isAreaDetailsVisible } from "./area-details.tsx";
import { AvailabilityPrice } from "./availability-price.tsx";
import { ResourceLanguages, ResourceNameLink, ResourceReviews } from "./resource-details.tsx";

/** Returns the doctor and location of a row. Screen readers read them together with each slot. */
export function useRowName(row: WeekRow): string {
  const areaTitle = isAreaDetailsVisible(useKiv(), row) && row.areaTitle;
  return [row.showResource && row.resourceName, areaTitle].filter(Boolean).join(", ");
}

interface RowDetailsProps {
  row: WeekRow;
  isMobile?: boolean;
}

/**
 * Shows the details of a row, such as doctor, location and price. On phones the doctor's name is no link, because users
 * would tap it by accident.
 */
export const RowDetails = ({ row, isMobile }: RowDetailsProps) => (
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
