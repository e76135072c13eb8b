/*
 * Wraps the callback-based places library of Google Maps in two functions: one attaches
 * suggestions to a field, the other looks up a typed address. `loadAddressService` must finish
 * first, because the library is read from `window` only after the script has loaded. Both
 * functions pass their result through `positionOf`, so callers get either a complete position or
 * undefined.
 */
import { loadGoogleCriterionAddressAPI } from "../../../core/config/maps-script.ts";
import type { Kiv } from "../../../core/kiv.ts";

interface Place {
  geometry?: { location?: { lat(): number; lng(): number } };
}
interface Autocomplete {
  addListener(event: "place_changed", listener: () => void): { remove(): void };
  getPlace(): Place | undefined;
}
interface PlacesLibrary {
  Autocomplete: new (field: HTMLInputElement, options: { fields: string[] }) => Autocomplete;
  PlacesService: new (
    element: HTMLElement,
  ) => {
    findPlaceFromQuery(
      request: { query: string; fields: string[] },
      answer: (places: Place[] | null, status: string) => void,
    ): void;
  };
  PlacesServiceStatus: { OK: string };
}

export interface Position {
  latitude: string;
  longitude: string;
}

/** All that we want to know of a place. */
const fields = ["geometry.location"];

/**
 * Turns the coordinates into strings, so 45.5 becomes "45.5". A coordinate of 0 is kept as "0",
 * because only a missing location object gives undefined.
 */
function positionOf(place: Place | undefined | null): Position | undefined {
  const location = place?.geometry?.location;
  return location && { latitude: String(location.lat()), longitude: String(location.lng()) };
}

export interface AddressService {
  /** Suggests addresses below the field; answers with nothing when a text was confirmed without a suggestion. */
  suggest(field: HTMLInputElement, onPlace: (position: Position | undefined) => void): () => void;
  find(field: HTMLInputElement, address: string): Promise<Position | undefined>;
}

/** The maps service as far as it knows addresses. Rejects when it cannot be had. */
export async function loadAddressService(KIV: Kiv): Promise<AddressService> {
  await loadGoogleCriterionAddressAPI(KIV, KIV.config.get("lang"));
  const { google } = window as unknown as { google?: { maps?: { places?: PlacesLibrary } } };
  const places = google?.maps?.places;
  if (!places) throw new Error("The maps service has come without its places");
  return {
    // The returned function removes only the listener; the suggestions themselves stay attached to
    // the field.
    suggest(field, onPlace) {
      const autocomplete = new places.Autocomplete(field, { fields });
      const listener = autocomplete.addListener("place_changed", () => onPlace(positionOf(autocomplete.getPlace())));
      return () => listener.remove();
    },
    find: (field, query) =>
      new Promise((resolve) => {
        // Takes the first match only. Any status other than OK resolves to undefined instead of
        // rejecting, so the caller handles "not found" without a catch.
        new places.PlacesService(field).findPlaceFromQuery({ query, fields }, (found, status) =>
          resolve(status === places.PlacesServiceStatus.OK ? positionOf(found?.[0]) : undefined),
        );
      }),
  };
}
