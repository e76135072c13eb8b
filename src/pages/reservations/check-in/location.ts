/*
 * Finds out whether the device may be located and whether it is near the clinic. Both questions
 * end in locate, except that the app asks its permission bridge for the first one. An unavailable
 * position becomes undefined instead of an error, so callers can tell "unknown" from "too far
 * away".
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { CheckinConfiguration } from "../../../records/checkin-code.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { myPositionIn } from "../../../utilities/distance.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";

const isGranted = (status: string) => status === "granted" || status === "granted-in-use";

/** False when the person has switched the location off or keeps it from the app. Asks where nobody has asked yet. */
export async function mayLocate(KIV: Kiv): Promise<boolean> {
  const { permissions } = KIV.bridge;
  // Outside the app, the only test is to fetch a position, which can make the browser ask the
  // user.
  if (!isMobileApp()) return (await locate(KIV)) !== undefined;
  const isPermitted = async () => {
    const status = await permissions.locationStatus();
    return isGranted(status === "not-requested" ? await permissions.requestLocation() : status);
  };
  // Both answers must be true. A failed question counts as false, so one rejection cannot make the
  // whole check fail.
  const answers = await Promise.all([permissions.isLocationOn, isPermitted].map((ask) => ask().catch(() => false)));
  return answers.every(Boolean);
}

/** Nothing where the device does not say. */
async function locate(KIV: Kiv) {
  if (!navigator.geolocation) return undefined;
  const position = await KIV.config
    .geolocatorFactory()
    .loadCurrentCoordinates()
    .catch(() => undefined);
  return position?.coords;
}

/** Nothing where nobody can tell. */
export async function isNearby(
  KIV: Kiv,
  { latitude, longitude }: ReservationFields,
  { minDistanceToSelfCheckin }: CheckinConfiguration,
): Promise<boolean | undefined> {
  const here = await locate(KIV);
  if (!here) return undefined;
  const place = { latitude: Number(latitude), longitude: Number(longitude) };
  // The configured distance is divided by 1000 before the comparison: 200 becomes 0.2.
  return myPositionIn(here, place, wholeNumber(minDistanceToSelfCheckin) / 1000);
}
