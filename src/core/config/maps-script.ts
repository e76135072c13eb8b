import { loadjscssfile } from "../../utilities/page-elements.ts";
import { makeRandomID } from "../../utilities/text.ts";
import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";

/**
 * The URL of the maps service. Without a key or a connection the functions that load its script reject, and pages work
 * without a map.
 */
const MAPS_API_URL = "https://maps.googleapis.com/maps/api";

declare module "./instance-settings.ts" {
  interface InstanceSettings {
    /** The script that replaces the maps service on a developer's computer. */
    mapsScript: { src?: string };
  }
}

export const hasGoogleGlobal = (): boolean => "google" in window;

/**
 * Resolves when the script that is being loaded has arrived. All callers share this promise, because the service calls
 * its global callback only once.
 */
let pendingScriptLoad: Promise<void> | undefined;

/** Returns the URL of the maps service if there is a key. Another script is only allowed on a developer's computer. */
function getScriptUrl({ config }: Kiv, key: unknown): string | undefined {
  if (key) return `${MAPS_API_URL}/js`;
  return config.isLocalHost() ? config.getInstanceConfig("mapsScript")?.src : undefined;
}

/** Whether the script of the maps service is loaded or can be loaded. */
export const areMapsAvailable = (KIV: Kiv): boolean =>
  hasGoogleGlobal() || Boolean(getScriptUrl(KIV, KIV.config.getGoogleMapsScriptAPIKey(KIV)));

/** Converts the platform's "pt_BR" into the "pt-BR" that browsers and the maps service use. */
const toLanguageTag = (language?: string) => language?.replace("_", "-");

function loadMapsScript(KIV: Kiv, callback: string, parameters: Record<string, unknown>): Promise<void> {
  // Checks the running load first, because `window.google` exists before the script has loaded completely.
  if (pendingScriptLoad) return pendingScriptLoad;
  if (hasGoogleGlobal()) return Promise.resolve();
  const url = getScriptUrl(KIV, parameters.key);
  if (!url) return Promise.reject(new Error("No key of the maps service is set for this app"));
  pendingScriptLoad = new Promise<void>((resolve, reject) => {
    Object.assign(window, { [callback]: resolve });
    const query = Object.entries(parameters).map(
      ([name, value]) => `${name}=${encodeURIComponent(String(value ?? ""))}`,
    );
    loadjscssfile(`${url}?${query.join("&")}`, callback, () => reject(new Error("The maps service cannot be reached")));
  }).finally(() => {
    pendingScriptLoad = undefined;
  });
  return pendingScriptLoad;
}

function getOrCreateMapsSessionToken({ localStorage }: Kiv): string {
  const token = localStorage.get("GoogleMapAPISessionToken") ?? makeRandomID(15);
  localStorage.set("GoogleMapAPISessionToken", token);
  return token;
}

export function loadGoogleAPI(KIV: Kiv, language?: string): Promise<void> {
  assertApp(KIV);
  const key = KIV.config.getGoogleMapsScriptAPIKey(KIV);
  return loadMapsScript(KIV, "KIV_GoogleAPICallback", {
    key,
    sessiontoken: getOrCreateMapsSessionToken(KIV),
    libraries: "places",
    language: toLanguageTag(language),
  });
}

export function loadGooglePlacesAPI(KIV: Kiv, language?: string): Promise<void> {
  assertApp(KIV);
  const key = KIV.config.getGooglePlacesAPIKey(KIV);
  const parameters = {
    key,
    libraries: "places",
    sessiontoken: getOrCreateMapsSessionToken(KIV),
    lang: toLanguageTag(language),
  };
  return loadMapsScript(KIV, "KIV_GooglePlacesAPICallback", parameters);
}

export function loadGoogleCriterionAddressAPI(KIV: Kiv, language?: string): Promise<void> {
  assertApp(KIV);
  const key = KIV.config.getGooglePlacesCriteriaAPIKey(KIV);
  return loadMapsScript(KIV, "KIV_GoogleAPICallback", {
    key,
    sessiontoken: getOrCreateMapsSessionToken(KIV),
    libraries: "places",
    language: toLanguageTag(language),
  });
}

export interface StaticMapOptions {
  key?: string | null;
  latitude?: number | string | null;
  longitude?: number | string | null;
  /** Pixels. */
  width: number;
  height: number;
}

/** Returns the URL of a map image with a marker, or undefined if the key, the coordinates or the width are missing. */
export function getStaticMapUrl({ key, latitude, longitude, width, height }: StaticMapOptions): string | undefined {
  if (!key || !latitude || !longitude || width <= 0) return undefined;
  const place = `${latitude},${longitude}`;
  const query = { key, center: place, zoom: "15", size: `${Math.round(width)}x${height}`, markers: place };
  return `${MAPS_API_URL}/staticmap?${new URLSearchParams(query)}`;
}
