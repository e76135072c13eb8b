import { neverSettles } from "../../utilities/pending.ts";
import type { Kiv } from "../kiv.ts";
import { pageGlobals } from "../start/globals.ts";
import { loadGoogleAPI, loadGoogleCriterionAddressAPI, loadGooglePlacesAPI } from "./maps-script.ts";

interface GeocoderResult {
  formatted_address: string;
}

interface GoogleMaps {
  maps: {
    Geocoder: new () => {
      geocode(
        request: { location: { lat: number; lng: number } },
        answer: (results: GeocoderResult[] | null, status: string) => void,
      ): void;
    };
  };
}

/** Milliseconds. Indoors some phones never find out where they are. */
const PATIENCE = 20_000;

function askDevice(): Promise<GeolocationPosition> {
  return new Promise((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(resolve, reject, { enableHighAccuracy: true, timeout: PATIENCE });
  });
}

/** The second result names the neighbourhood; the first is a street address, more than a search needs. */
function geocode({ coords }: GeolocationPosition): Promise<string> {
  const { maps } = (window as unknown as { google: GoogleMaps }).google;
  const location = { lat: coords.latitude, lng: coords.longitude };
  return new Promise((resolve) => {
    new maps.Geocoder().geocode({ location }, (results, status) => {
      const place = results?.[1]?.formatted_address;
      if (status === "OK" && place) resolve(place);
      else console.log(status === "OK" ? "No results found" : `Geocoder failed due to: ${status}`);
    });
  });
}

/**
 * The device's position and the name of the place there. Both are asked for once a page load. A refusal holds until the
 * person has been elsewhere, such as in the device's settings: nobody is asked again on every page.
 */
export function createGeolocator(KIV: Kiv) {
  let position: GeolocationPosition | undefined;
  let coordinates: Promise<GeolocationPosition> | undefined;
  let place: Promise<string> | undefined;

  async function locate(): Promise<GeolocationPosition> {
    if (!navigator.geolocation) {
      console.log("Non esiste la geolocalizzazione");
      return neverSettles();
    }
    const inPhoneApp = Boolean(pageGlobals().fromMobileApp);
    if (inPhoneApp) await KIV.bridge.whenReady();
    try {
      position = await askDevice();
      return position;
    } catch (refusal) {
      KIV.once("app:seen", () => {
        coordinates = undefined;
        place = undefined;
      });
      throw inPhoneApp ? undefined : refusal;
    }
  }

  function loadCoordinates(): Promise<GeolocationPosition> {
    coordinates ??= locate();
    return coordinates;
  }

  /** Where the device is now. A refusal holds here too. */
  async function loadCurrentCoordinates(): Promise<GeolocationPosition> {
    if (!coordinates) return loadCoordinates();
    await coordinates;
    return locate();
  }

  return {
    getPosition: () => position,
    loadCoordinates,
    loadCurrentCoordinates,
    loadPlaceData(app: Kiv, language: string): Promise<string> {
      place ??= loadCoordinates().then(async (found) => {
        await loadGoogleAPI(app, language);
        return geocode(found);
      });
      return place;
    },
    loadGoogleMapsAPI: loadGoogleAPI,
    loadGooglePlacesAPI,
    loadGoogleCriterionAddressAPI,
  };
}
export type Geolocator = ReturnType<typeof createGeolocator>;
