import type { Kiv } from "../../../core/kiv.ts";
import type { CheckinConfiguration } from "../../../records/checkin-code.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { myPositionIn } from "../../../utilities/distance.ts";
import { toInteger } from "../../../utilities/numbers.ts";

const isPermissionGranted = (status: string) => status === "granted" || status === "granted-in-use";

/** Returns whether the app can use the patient's location. Asks for the permission if the app has not asked before. */
export async function requestLocationAccess(KIV: Kiv): Promise<boolean> {
  const { permissions } = KIV.bridge;
  if (!isMobileApp()) return (await getCurrentCoordinates(KIV)) !== undefined;
  const requestPermission = async () => {
    const status = await permissions.locationStatus();
    return isPermissionGranted(status === "not-requested" ? await permissions.requestLocation() : status);
  };
  const results = await Promise.all(
    [permissions.isLocationOn, requestPermission].map((check) => check().catch(() => false)),
  );
  return results.every(Boolean);
}

/** Returns the device's coordinates, or undefined if they are not available. */
async function getCurrentCoordinates(KIV: Kiv) {
  if (!navigator.geolocation) return undefined;
  const position = await KIV.config
    .geolocatorFactory()
    .loadCurrentCoordinates()
    .catch(() => undefined);
  return position?.coords;
}

/** Returns whether the patient is near the clinic, or undefined if the location is unknown. */
export async function isPatientNearClinic(
  KIV: Kiv,
  { latitude, longitude }: ReservationFields,
  { minDistanceToSelfCheckin }: CheckinConfiguration,
): Promise<boolean | undefined> {
  const patientPosition = await getCurrentCoordinates(KIV);
  if (!patientPosition) return undefined;
  const clinicPosition = { latitude: Number(latitude), longitude: Number(longitude) };
  return myPositionIn(patientPosition, clinicPosition, toInteger(minDistanceToSelfCheckin) / 1000);
}
