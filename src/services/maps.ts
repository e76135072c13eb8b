/*
 * Draws Google maps with markers, either for a list of positions or for one address. Both ways
 * first create the map with `initializeGoogleMap`, then add markers that also widen the map's
 * bounds, and finally trigger a resize. The geocoder, a bounds object and the latest map are also
 * kept on `window`, where the next map replaces them. An address without coordinates is looked up
 * with that shared geocoder.
 */
import { hasGoogleGlobal } from "../core/config/maps-script.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";

const DEFAULT_CENTRE = { latitude: 44.495508, longitude: 11.339789 };
const MAP_VISIBLE_DELAY_MS = 200;

interface LatLng {
  lat: number;
  lng: number;
}
interface Bounds {
  extend(point: LatLng): void;
}
interface GoogleMapInstance {
  setCenter(point: unknown): void;
  fitBounds(bounds: Bounds): void;
}
interface GoogleMapsApi {
  Geocoder: new () => Geocoder;
  LatLngBounds: new () => Bounds;
  Map: new (element: HTMLElement | null, options: Record<string, unknown>) => GoogleMapInstance;
  Marker: new (options: Record<string, unknown>) => unknown;
  event: { trigger(map: GoogleMapInstance, name: string): void };
}
interface Geocoder {
  geocode(
    request: { address: string },
    callback: (results: { geometry: { location: { lat(): number; lng(): number } } }[] | null, status: string) => void,
  ): void;
}

export interface GoogleMapWithBounds {
  map: GoogleMapInstance;
  bounds: Bounds;
}
export interface MarkedPosition {
  latitude?: number | string | null;
  longitude?: number | string | null;
  title?: string;
}

/**
 * Read at each call rather than once at load, because the Google script may arrive after this
 * module has run.
 */
const getGoogleMapsApi = () => (window as unknown as { google: { maps: GoogleMapsApi } }).google.maps;
const mapGlobals = window as unknown as { geocoder: Geocoder; bounds_map: Bounds; google_map: GoogleMapInstance };

function initializeGoogleMap(
  elementId: string,
  zoom?: number,
  latitude?: number | string | null,
  longitude?: number | string | null,
): GoogleMapWithBounds {
  const maps = getGoogleMapsApi();
  mapGlobals.geocoder = new maps.Geocoder();
  mapGlobals.bounds_map = new maps.LatLngBounds();
  const map = new maps.Map(document.getElementById(elementId), {
    zoom,
    center: {
      lat: Number(latitude || DEFAULT_CENTRE.latitude),
      lng: Number(longitude || DEFAULT_CENTRE.longitude),
    },
    mapTypeId: "roadmap",
    scrollwheel: false,
    draggable: false,
  });
  mapGlobals.google_map = map;
  // These bounds are a different object from the one on `window`; markers extend only the returned
  // one.
  return { map, bounds: new maps.LatLngBounds() };
}

function addGoogleMapMarker(googleMap: GoogleMapWithBounds, position: MarkedPosition): GoogleMapWithBounds | undefined {
  // A position without both coordinates gets no marker and leaves the centre and the bounds as
  // they were.
  if (!position.latitude || !position.longitude) return undefined;
  const point = { lat: Number(position.latitude), lng: Number(position.longitude) };
  // Each marker moves the centre, so after several of them the last one counts until the map is
  // fitted to its bounds.
  googleMap.map.setCenter(point);
  googleMap.bounds.extend(point);
  new (getGoogleMapsApi().Marker)({ map: googleMap.map, position: point, title: position.title });
  return googleMap;
}

function resizeGoogleMap(googleMap: GoogleMapWithBounds, fit = false): GoogleMapWithBounds {
  getGoogleMapsApi().event.trigger(googleMap.map, "resize");
  // Without `fit`, the zoom given at creation stays; a single marker's bounds would otherwise
  // decide it.
  if (fit) googleMap.map.fitBounds(googleMap.bounds);
  return googleMap;
}

function loadGoogleMapByPositions(elementId: string, positions: MarkedPosition[]): GoogleMapWithBounds {
  // No zoom or centre is passed, because fitting the bounds at the end sets both.
  const googleMap = initializeGoogleMap(elementId);
  for (const position of positions) addGoogleMapMarker(googleMap, position);
  return resizeGoogleMap(googleMap, true);
}

/**
 * Shows a map of the address, together with `elements`. Hides `elements` if the address cannot be found. Shows a
 * message instead of the map if Google Maps is not loaded.
 */
function loadGoogleMapByAddress(
  KIV: Kiv,
  address: string,
  latitude: number | string | null | undefined,
  longitude: number | string | null | undefined,
  elementId: string,
  zoom: number,
  ...elements: HTMLElement[]
): void {
  if (!hasGoogleGlobal()) {
    const element = document.getElementById(elementId);
    if (element) element.textContent = t("Maps Not Available");
    for (const element of elements) KIV.TM.show(element);
    return;
  }
  // Has to come before the lookup below, since it creates the shared geocoder.
  const googleMap = initializeGoogleMap(elementId, zoom);
  const showMapAt = (position: MarkedPosition) => {
    for (const element of elements) KIV.TM.show(element);
    addGoogleMapMarker(googleMap, { ...position, title: address });
    // Waits until the map's element is visible, because the map measures the element's size.
    setTimeout(() => {
      // Centres again after the resize, and converts the coordinates because they may be strings.
      resizeGoogleMap(googleMap).map.setCenter({ lat: Number(position.latitude), lng: Number(position.longitude) });
    }, MAP_VISIBLE_DELAY_MS);
  };
  if (!empty(latitude) && !empty(longitude)) {
    showMapAt({ latitude, longitude });
    return;
  }
  // The answer comes later, so until then the map shows the default centre for any coordinate that
  // is missing, and `elements` stay as they are.
  mapGlobals.geocoder.geocode({ address }, (results, status) => {
    const location = results?.[0]?.geometry.location;
    if (status === "OK" && location) showMapAt({ latitude: location.lat(), longitude: location.lng() });
    else for (const element of elements) KIV.TM.hide(element);
  });
}

export const GoogleMapsModule = {
  initializeGoogleMap,
  loadGoogleMapByPositions,
  resizeGoogleMap,
  addGoogleMapMarker,
  loadGoogleMapByAddress,
};
