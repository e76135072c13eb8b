import { waitForever } from "../../utilities/promises.ts";
import type { Kiv } from "../kiv.ts";
import { getPageGlobals } from "../start/globals.ts";
import { loadGoogleAPI, loadGoogleCriterionAddressAPI, loadGooglePlacesAPI } from "./maps-script.ts";

interface GeocoderResult {
  formatted_address: string;
}

interface GoogleMaps {
  maps: {
    Geocoder: new () => {
      geocode(
        request: { location: { lat: number; lng: number } },
        callback: (results: GeocoderResult[] | null, status: string) => void,
      ): void;
    };
  };
}

/** Limits the wait for the device's position, because some phones never find it indoors. */
const POSITION_TIMEOUT_MS = 20_000;

function requestPosition(): Promise<GeolocationPosition> {
  return new Promise((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(resolve, reject, {
      enableHighAccuracy: true,
      timeout: POSITION_TIMEOUT_MS,
    });
  });
}

/**
 * Returns the second result, which is the neighbourhood. The first is a street address, which is too precise for a
 * search. The promise stays pending if the service finds no neighbourhood.
 */
function reverseGeocode({ coords }: GeolocationPosition): Promise<string> {
  const { maps } = (window as unknown as { google: GoogleMaps }).google;
  const location = { lat: coords.latitude, lng: coords.longitude };
  return new Promise((resolve) => {
    new maps.Geocoder().geocode({ location }, (results, status) => {
      const placeName = results?.[1]?.formatted_address;
      if (status === "OK" && placeName) resolve(placeName);
      else console.log(status === "OK" ? "No results found" : `Geocoder failed due to: ${status}`);
    });
  });
}

/**
 * Finds the device's position and the name of the place there. Both are requested once per page load; only
 * `loadCurrentCoordinates` requests the position again. After a refusal or an error, the user is only asked again when
 * they return to the app, for example from the device's settings.
 */
export function createGeolocator(KIV: Kiv) {
  let position: GeolocationPosition | undefined;
  let coordinates: Promise<GeolocationPosition> | undefined;
  let placeName: Promise<string> | undefined;

  async function requestAndSavePosition(): Promise<GeolocationPosition> {
    if (!navigator.geolocation) {
      console.log("Non esiste la geolocalizzazione");
      return waitForever();
    }
    const inPhoneApp = Boolean(getPageGlobals().fromMobileApp);
    if (inPhoneApp) await KIV.bridge.whenReady();
    try {
      position = await requestPosition();
      return position;
    } catch (refusal) {
      KIV.once("app:seen", () => {
        coordinates = undefined;
        placeName = undefined;
      });
      throw inPhoneApp ? undefined : refusal;
    }
  }

  function loadCoordinates(): Promise<GeolocationPosition> {
    coordinates ??= requestAndSavePosition();
    return coordinates;
  }

  /**
   * Requests the current position, even if an earlier one is known. Rejects if the earlier request has failed, for
   * example because the user has refused.
   */
  async function loadCurrentCoordinates(): Promise<GeolocationPosition> {
    if (!coordinates) return loadCoordinates();
    await coordinates;
    return requestAndSavePosition();
  }

  return {
    getPosition: () => position,
    loadCoordinates,
    loadCurrentCoordinates,
    loadPlaceData(app: Kiv, language: string): Promise<string> {
      placeName ??= loadCoordinates().then(async (currentPosition) => {
        await loadGoogleAPI(app, language);
        return reverseGeocode(currentPosition);
      });
      return placeName;
    },
    loadGoogleMapsAPI: loadGoogleAPI,
    loadGooglePlacesAPI,
    loadGoogleCriterionAddressAPI,
  };
}
export type Geolocator = ReturnType<typeof createGeolocator>;
