import { type Fields, toText } from "../kernel/fields.ts";

interface SearchCoordinates {
  latitude: number;
  longitude: number;
}

/** Returns the coordinates from which the patient searches, or undefined if the criteria contain none. */
export const getSearchCoordinates = (criteria: Fields): SearchCoordinates | undefined => {
  const [latitude, longitude] = [Number(toText(criteria.latitude)), Number(toText(criteria.longitude))];
  return latitude && longitude ? { latitude, longitude } : undefined;
};

/** Returns the distance in kilometres, rounded to one decimal. */
export const getDistanceKm = (a: SearchCoordinates, b: SearchCoordinates): number => {
  const toRadians = (degrees: number) => (degrees * Math.PI) / 180;
  const getHaversine = (from: number, to: number) => Math.sin(toRadians(to - from) / 2) ** 2;
  const chord =
    getHaversine(a.latitude, b.latitude) +
    Math.cos(toRadians(a.latitude)) * Math.cos(toRadians(b.latitude)) * getHaversine(a.longitude, b.longitude);
  return Math.round(12_742 * Math.asin(Math.sqrt(chord)) * 10) / 10;
};
