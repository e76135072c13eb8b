/*
 * Puts a thin wrapper with the geolocator's methods in front of a dynamic import; the load methods
 * wait for the import and then forward their arguments.
 */
import type { Kiv } from "../kiv.ts";
import type { Geolocator } from "./geolocator.ts";

/** Creates a geolocator whose code is loaded on first use, because the first page needs none. */
export function createLazyGeolocator(KIV: Kiv): Geolocator {
  let geolocator: Geolocator | undefined;
  const importGeolocator = async () => {
    const { createGeolocator } = await import("./geolocator.ts");
    // Two first calls can both wait for the import; the second finds the instance set and does not
    // replace it.
    geolocator ??= createGeolocator(KIV);
    return geolocator;
  };
  return {
    // Before a load method has created the instance there is no position to ask for, so this gives
    // undefined.
    getPosition: () => geolocator?.getPosition(),
    loadCoordinates: async () => (await importGeolocator()).loadCoordinates(),
    loadCurrentCoordinates: async () => (await importGeolocator()).loadCurrentCoordinates(),
    loadPlaceData: async (app, language) => (await importGeolocator()).loadPlaceData(app, language),
    loadGoogleMapsAPI: async (app, language) => (await importGeolocator()).loadGoogleMapsAPI(app, language),
    loadGooglePlacesAPI: async (app, language) => (await importGeolocator()).loadGooglePlacesAPI(app, language),
    loadGoogleCriterionAddressAPI: async (app, language) =>
      (await importGeolocator()).loadGoogleCriterionAddressAPI(app, language),
  };
}
