/*
 * Adds Google's maps script to the page and tells callers when it is usable. Each exported
 * function passes `KIV` to `requireApp` first, then hands a key, the session token and a language
 * to `loadOnce`, which shares one promise among overlapping callers.
 */
import type { Kiv } from "../core/kiv.ts";
import { requireApp } from "./app-argument.ts";
import { loadjscssfile } from "./page-elements.ts";

const MAPS_SCRIPT = "https://maps.googleapis.com/maps/api/js";

/** One load serves every caller: a second script in the page breaks the first. */
let pending: Promise<void> | undefined;

function loadOnce(callback: string, parameters: Record<string, string | undefined>): Promise<void> {
  if (Reflect.get(window, "google")) return Promise.resolve();
  pending ??= new Promise<void>((resolve, reject) => {
    // The script calls this global by name when it is ready, so it has to exist before the element
    // is added. The promise resolves through it, not through the element's load event.
    Reflect.set(window, callback, resolve);
    const query = Object.entries(parameters).map(([name, value]) => `${name}=${encodeURIComponent(value ?? "")}`);
    loadjscssfile(`${MAPS_SCRIPT}?${query.join("&")}`, callback, () => {
      reject(new Error("The maps script could not be loaded"));
    });
  }).finally(() => {
    // After a failure the next call can try again; after a success the `google` check above
    // answers instead.
    pending = undefined;
  });
  return pending;
}

const sessionToken = (KIV: Kiv) => String(KIV.localStorage.get("GoogleMapAPISessionToken") ?? "");

export function loadGoogleAPI(KIV: Kiv, language: string): Promise<void> {
  requireApp(KIV);
  return loadOnce("KIV_GoogleAPICallback", {
    key: KIV.config.getGoogleMapsScriptAPIKey(KIV),
    sessiontoken: sessionToken(KIV),
    libraries: "places",
    language,
  });
}

export function loadGooglePlacesAPI(KIV: Kiv, language: string): Promise<void> {
  requireApp(KIV);
  return loadOnce("KIV_GooglePlacesAPICallback", {
    key: KIV.config.getGooglePlacesAPIKey(KIV),
    libraries: "places",
    sessiontoken: sessionToken(KIV),
    lang: language,
  });
}

export function loadGoogleCriterionAddressAPI(KIV: Kiv, language: string): Promise<void> {
  requireApp(KIV);
  return loadOnce("KIV_GoogleAPICallback", {
    key: KIV.config.getGooglePlacesCriteriaAPIKey(KIV),
    sessiontoken: sessionToken(KIV),
    libraries: "places",
    language,
  });
}
