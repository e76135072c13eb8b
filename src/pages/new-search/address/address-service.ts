import { loadGoogleCriterionAddressAPI } from "../../../core/config/maps-script.ts";
import type { Kiv } from "../../../core/kiv.ts";

interface GooglePlace {
  geometry?: { location?: { lat(): number; lng(): number } };
}
interface GoogleAutocomplete {
  addListener(event: "place_changed", listener: () => void): { remove(): void };
  getPlace(): GooglePlace | undefined;
}
interface GooglePlacesLibrary {
  Autocomplete: new (field: HTMLInputElement, options: { fields: string[] }) => GoogleAutocomplete;
  PlacesService: new (
    element: HTMLElement,
  ) => {
    findPlaceFromQuery(
      request: { query: string; fields: string[] },
      callback: (places: GooglePlace[] | null, status: string) => void,
    ): void;
  };
  PlacesServiceStatus: { OK: string };
}

export interface Coordinates {
  latitude: string;
  longitude: string;
}

/** The fields that the maps service returns for a place: only its position. */
const fields = ["geometry.location"];

function getCoordinates(place: GooglePlace | undefined | null): Coordinates | undefined {
  const latLng = place?.geometry?.location;
  return latLng && { latitude: String(latLng.lat()), longitude: String(latLng.lng()) };
}

export interface AddressService {
  /**
   * Suggests addresses below the input. Calls `onSelect` with the position of the chosen address, or with undefined if
   * the user confirms a text without choosing a suggestion. Returns a function that ends the calls of `onSelect`.
   */
  showSuggestions(input: HTMLInputElement, onSelect: (position: Coordinates | undefined) => void): () => void;
  findCoordinates(input: HTMLInputElement, address: string): Promise<Coordinates | undefined>;
}

/** Loads the maps service that finds addresses. Rejects if the service is not available. */
export async function loadAddressService(KIV: Kiv): Promise<AddressService> {
  await loadGoogleCriterionAddressAPI(KIV, KIV.config.get("lang"));
  const { google } = window as unknown as { google?: { maps?: { places?: GooglePlacesLibrary } } };
  const places = google?.maps?.places;
  if (!places) throw new Error("The maps service has come without its places");
  return {
    showSuggestions(input, onSelect) {
      const autocomplete = new places.Autocomplete(input, { fields });
      const listener = autocomplete.addListener("place_changed", () =>
        onSelect(getCoordinates(autocomplete.getPlace())),
      );
      return () => listener.remove();
    },
    findCoordinates: (input, query) =>
      new Promise((resolve) => {
        new places.PlacesService(input).findPlaceFromQuery({ query, fields }, (results, status) =>
          resolve(status === places.PlacesServiceStatus.OK ? getCoordinates(results?.[0]) : undefined),
        );
      }),
  };
}
