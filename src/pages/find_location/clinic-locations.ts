import type { AreaFields } from "../../records/catalogue.ts";
import { formatDistanceToPrint, type Position } from "../../utilities/distance.ts";

export interface ClinicLocation extends AreaFields {
  city?: string | null;
  cp?: string | null;
  province?: string | null;
  region?: string | null;
  country?: string | null;
  /** Distance in kilometres from the position that was searched. */
  distance?: number | string | null;
  tags?: string | null;
  landline?: string | null;
  adminEmail?: string | null;
  /** HTML, like the next two fields. */
  opening_hrs?: string | null;
  how_to_arr?: string | null;
  webDescription?: string | null;
}

export interface LocationWithDistanceText extends ClinicLocation {
  distanceText?: string;
}

export type LocationsViewKind = "map" | "list";

/** Diameter of the earth, so that the response includes all locations of the clinic. */
const MAX_DISTANCE_KM = "12742";

export const getLocationListQuery = (position?: Position) => ({
  ...(position && { latitude: position.latitude, longitude: position.longitude }),
  distance: MAX_DISTANCE_KM,
});

const compareTitles = ({ areaTitle: a = "" }: ClinicLocation, { areaTitle: b = "" }: ClinicLocation) =>
  Number(a > b) - Number(a < b);

export const hasDistances = ([first]: readonly ClinicLocation[]): boolean =>
  first?.distance !== undefined && first.distance !== null;

/** Sorts locations by distance and adds the distances as text. Sorts by name if the distances are not known. */
export function sortLocations(locations: readonly ClinicLocation[]): LocationWithDistanceText[] {
  if (!hasDistances(locations)) return [...locations].sort(compareTitles);
  return [...locations]
    .sort((a, b) => Number(a.distance) - Number(b.distance))
    .map((place) => ({ ...place, distanceText: formatDistanceToPrint(place.distance)?.trim() }));
}

export const formatAddressLine = ({ address, city }: ClinicLocation): string =>
  [address, city].filter(Boolean).join(", ");

/** Returns the full address for navigation apps, or "" if the street is missing. */
export const formatFullAddress = ({ address, city, cp, country }: ClinicLocation): string =>
  address ? [address, city, cp, country].filter(Boolean).join(", ") : "";

/** Returns the text that the list's filter searches. Accents must match, so "forli" does not find "Forlì". */
export const getSearchableText = ({ areaTitle, address, city }: ClinicLocation): string =>
  [areaTitle, address, city].filter(Boolean).join("\n").toLowerCase();
