import type { AreaFields } from "../../records/catalogue.ts";
import { formatDistanceToPrint, type Position } from "../../utilities/distance.ts";

export interface Place extends AreaFields {
  city?: string | null;
  cp?: string | null;
  province?: string | null;
  region?: string | null;
  country?: string | null;
  /** Kilometres from where the search was made. */
  distance?: number | string | null;
  tags?: string | null;
  landline?: string | null;
  adminEmail?: string | null;
  /** These are markup. */
  opening_hrs?: string | null;
  how_to_arr?: string | null;
  webDescription?: string | null;
}

export interface ShownPlace extends Place {
  distanceText?: string;
}

export type ListKind = "map" | "list";

/** Half the way round the earth: every place, wherever somebody is. */
const EVERYWHERE = "12742";

export const areaQuery = (position?: Position) => ({
  ...(position && { latitude: position.latitude, longitude: position.longitude }),
  distance: EVERYWHERE,
});

const byTitle = ({ areaTitle: a = "" }: Place, { areaTitle: b = "" }: Place) => Number(a > b) - Number(a < b);

/** Whether the platform knows how far the places are. */
export const isMeasured = ([first]: readonly Place[]): boolean =>
  first?.distance !== undefined && first.distance !== null;

/** Nearest first where the platform knows how far each place is, otherwise by name. */
export function inOrder(places: readonly Place[]): ShownPlace[] {
  if (!isMeasured(places)) return [...places].sort(byTitle);
  return [...places]
    .sort((a, b) => Number(a.distance) - Number(b.distance))
    .map((place) => ({ ...place, distanceText: formatDistanceToPrint(place.distance)?.trim() }));
}

export const addressLine = ({ address, city }: Place): string => [address, city].filter(Boolean).join(", ");

/** The whole address as navigation apps take it. */
export const addressForMap = ({ address, city, cp, country }: Place): string =>
  address ? [address, city, cp, country].filter(Boolean).join(", ") : "";

/** What the list's filter looks through. Accents count, as they do on a street sign. */
export const searchedText = ({ areaTitle, address, city }: Place): string =>
  [areaTitle, address, city].filter(Boolean).join("\n").toLowerCase();
