/*
 * Defers the import of the geolocator module to the first load call, then passes this and later
 * calls to one shared instance.
 */
import type { Kiv } from "../kiv.ts";
import type { Geolocator } from "./geolocator.ts";

/** Few people use a map or say where they are, and nobody on the first page. */
export function lateGeolocator(KIV: Kiv): Geolocator {
  let geolocator: Geolocator | undefined;
  const load = async () => {
    const { createGeolocator } = await import("./geolocator.ts");
    // Calls that overlap during the import all reach this line, so `??=` keeps the first instance
    // for them.
    geolocator ??= createGeolocator(KIV);
    return geolocator;
  };
  return {
    // Stays synchronous and starts no import, so it returns undefined until a load call has
    // created the instance.
    getPosition: () => geolocator?.getPosition(),
    loadCoordinates: async () => (await load()).loadCoordinates(),
    loadCurrentCoordinates: async () => (await load()).loadCurrentCoordinates(),
    loadPlaceData: async (app, language) => (await load()).loadPlaceData(app, language),
    loadGoogleMapsAPI: async (app, language) => (await load()).loadGoogleMapsAPI(app, language),
    loadGooglePlacesAPI: async (app, language) => (await load()).loadGooglePlacesAPI(app, language),
    loadGoogleCriterionAddressAPI: async (app, language) => (await load()).loadGoogleCriterionAddressAPI(app, language),
  };
}
