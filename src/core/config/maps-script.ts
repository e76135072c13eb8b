import { loadjscssfile } from "../../utilities/page-elements.ts";
import { makeRandomID } from "../../utilities/text.ts";
import { requireApp } from "../app-argument.ts";
import type { Kiv } from "../kiv.ts";

/** The one door to the maps service. Without a key or a connection the loaders reject, and pages go on without a map. */
const SERVICE = "https://maps.googleapis.com/maps/api";

declare module "./instance-settings.ts" {
  interface InstanceSettings {
    /** What plays the maps service on a developer's own computer. */
    mapsScript: { src?: string };
  }
}

export const areMapsLoaded = (): boolean => "google" in window;

/** The service calls one global name once, so everybody who asks meanwhile shares the same load. */
let pending: Promise<void> | undefined;

/** A key opens the real service. Nothing else may take its place but on a computer where the platform is played too. */
function scriptAddress({ config }: Kiv, key: unknown): string | undefined {
  if (key) return `${SERVICE}/js`;
  return config.isLocalHost() ? config.getInstanceConfig("mapsScript")?.src : undefined;
}

/** Without a key a clinic has no maps, which is no failure. */
export const hasMaps = (KIV: Kiv): boolean =>
  areMapsLoaded() || Boolean(scriptAddress(KIV, KIV.config.getGoogleMapsScriptAPIKey(KIV)));

/** The platform writes "pt_BR" where browsers and their services read "pt-BR". */
const tagOf = (language?: string) => language?.replace("_", "-");

function loadMaps(KIV: Kiv, callback: string, parameters: Record<string, unknown>): Promise<void> {
  // The service's name is there before its parts have arrived.
  if (pending) return pending;
  if (areMapsLoaded()) return Promise.resolve();
  const address = scriptAddress(KIV, parameters.key);
  if (!address) return Promise.reject(new Error("No key of the maps service is set for this app"));
  pending = new Promise<void>((resolve, reject) => {
    Object.assign(window, { [callback]: resolve });
    const query = Object.entries(parameters).map(
      ([name, value]) => `${name}=${encodeURIComponent(String(value ?? ""))}`,
    );
    loadjscssfile(`${address}?${query.join("&")}`, callback, () =>
      reject(new Error("The maps service cannot be reached")),
    );
  }).finally(() => {
    pending = undefined;
  });
  return pending;
}

function sessionToken({ localStorage }: Kiv): string {
  const token = localStorage.get("GoogleMapAPISessionToken") ?? makeRandomID(15);
  localStorage.set("GoogleMapAPISessionToken", token);
  return token;
}

export function loadGoogleAPI(KIV: Kiv, language?: string): Promise<void> {
  requireApp(KIV);
  const key = KIV.config.getGoogleMapsScriptAPIKey(KIV);
  return loadMaps(KIV, "KIV_GoogleAPICallback", {
    key,
    sessiontoken: sessionToken(KIV),
    libraries: "places",
    language: tagOf(language),
  });
}

export function loadGooglePlacesAPI(KIV: Kiv, language?: string): Promise<void> {
  requireApp(KIV);
  const key = KIV.config.getGooglePlacesAPIKey(KIV);
  const parameters = { key, libraries: "places", sessiontoken: sessionToken(KIV), lang: tagOf(language) };
  return loadMaps(KIV, "KIV_GooglePlacesAPICallback", parameters);
}

export function loadGoogleCriterionAddressAPI(KIV: Kiv, language?: string): Promise<void> {
  requireApp(KIV);
  const key = KIV.config.getGooglePlacesCriteriaAPIKey(KIV);
  return loadMaps(KIV, "KIV_GoogleAPICallback", {
    key,
    sessiontoken: sessionToken(KIV),
    libraries: "places",
    language: tagOf(language),
  });
}

export interface StaticMap {
  key?: string | null;
  latitude?: number | string | null;
  longitude?: number | string | null;
  /** Pixels. */
  width: number;
  height: number;
}

/** Address of a picture with the place marked; undefined when there is no key, no place or no room to show one. */
export function staticMapAddress({ key, latitude, longitude, width, height }: StaticMap): string | undefined {
  if (!key || !latitude || !longitude || width <= 0) return undefined;
  const place = `${latitude},${longitude}`;
  const query = { key, center: place, zoom: "15", size: `${Math.round(width)}x${height}`, markers: place };
  return `${SERVICE}/staticmap?${new URLSearchParams(query)}`;
}
