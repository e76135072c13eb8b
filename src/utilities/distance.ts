/*
 * Calculates the distance between two positions on a sphere with the haversine formula, checks
 * whether a position lies within a radius in kilometres, and formats distances for display.
 */
import { localizeDecimalSeparator, round } from "./numbers.ts";

const EARTH_RADIUS_KM = 6371;
const toRadians = (degrees: number) => (degrees * Math.PI) / 180;

export interface Position {
  latitude: number;
  longitude: number;
}

export function getDistanceFromLatLonInKm(
  latitude1: number,
  longitude1: number,
  latitude2: number,
  longitude2: number,
): number {
  const acrossLatitudes = Math.sin(toRadians(latitude2 - latitude1) / 2) ** 2;
  const acrossLongitudes = Math.sin(toRadians(longitude2 - longitude1) / 2) ** 2;
  const a = acrossLatitudes + Math.cos(toRadians(latitude1)) * Math.cos(toRadians(latitude2)) * acrossLongitudes;
  // `a` runs from 0 for the same point to 1 for opposite points, which gives about 20,015 km.
  return EARTH_RADIUS_KM * 2 * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a));
}

export const myPositionIn = (position: Position, centre: Position, radius: number): boolean =>
  getDistanceFromLatLonInKm(position.latitude, position.longitude, centre.latitude, centre.longitude) < radius;

/**
 * Zero counts as missing, like null and an empty text. 0.25 is shown in metres, as 250.
 */
export function formatDistanceToPrint(kilometres?: number | string | null): string | undefined {
  if (!kilometres) return undefined;
  const distance = Number(kilometres);
  return distance < 1 ? `${round(1000 * distance, 0)} m ` : `${localizeDecimalSeparator(round(distance, 1))} km `;
}
