import { type Fields, text } from "../kernel/fields.ts";

interface Position {
  latitude: number;
  longitude: number;
}

/** Where the patient searches from, when the search says so. */
export const searchedPosition = (criteria: Fields): Position | undefined => {
  const [latitude, longitude] = [Number(text(criteria.latitude)), Number(text(criteria.longitude))];
  return latitude && longitude ? { latitude, longitude } : undefined;
};

/** Kilometres between two positions along the earth's surface, to one decimal. */
export const kilometres = (a: Position, b: Position): number => {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  const half = (from: number, to: number) => Math.sin(radians(to - from) / 2) ** 2;
  const chord =
    half(a.latitude, b.latitude) +
    Math.cos(radians(a.latitude)) * Math.cos(radians(b.latitude)) * half(a.longitude, b.longitude);
  return Math.round(12_742 * Math.asin(Math.sqrt(chord)) * 10) / 10;
};
