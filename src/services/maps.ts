import { areMapsLoaded } from "../core/config/maps-script.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { empty } from "../utilities/emptiness.ts";

/** Where a map without a position of its own is centred. */
const DEFAULT_CENTRE = { latitude: 44.495508, longitude: 11.339789 };
const MILLISECONDS_TO_UNFOLD = 200;

interface LatLng {
  lat: number;
  lng: number;
}
interface Bounds {
  extend(point: LatLng): void;
}
interface ServiceMap {
  setCenter(point: unknown): void;
  fitBounds(bounds: Bounds): void;
}
interface MapsService {
  Geocoder: new () => Geocoder;
  LatLngBounds: new () => Bounds;
  Map: new (element: HTMLElement | null, options: Record<string, unknown>) => ServiceMap;
  Marker: new (options: Record<string, unknown>) => unknown;
  event: { trigger(map: ServiceMap, name: string): void };
}
interface Geocoder {
  geocode(
    request: { address: string },
    answer: (results: { geometry: { location: { lat(): number; lng(): number } } }[] | null, status: string) => void,
  ): void;
}

export interface DrawnMap {
  map: ServiceMap;
  bounds: Bounds;
}
export interface MarkedPosition {
  latitude?: number | string | null;
  longitude?: number | string | null;
  title?: string;
}

const service = () => (window as unknown as { google: { maps: MapsService } }).google.maps;
const pageMaps = window as unknown as { geocoder: Geocoder; bounds_map: Bounds; google_map: ServiceMap };

function initializeGoogleMap(
  elementId: string,
  zoom?: number,
  latitude?: number | string | null,
  longitude?: number | string | null,
): DrawnMap {
  const maps = service();
  pageMaps.geocoder = new maps.Geocoder();
  pageMaps.bounds_map = new maps.LatLngBounds();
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
  pageMaps.google_map = map;
  return { map, bounds: new maps.LatLngBounds() };
}

function addGoogleMapMarker(drawn: DrawnMap, position: MarkedPosition): DrawnMap | undefined {
  if (!position.latitude || !position.longitude) return undefined;
  const point = { lat: Number(position.latitude), lng: Number(position.longitude) };
  drawn.map.setCenter(point);
  drawn.bounds.extend(point);
  new (service().Marker)({ map: drawn.map, position: point, title: position.title });
  return drawn;
}

function resizeGoogleMap(drawn: DrawnMap, fit = false): DrawnMap {
  service().event.trigger(drawn.map, "resize");
  if (fit) drawn.map.fitBounds(drawn.bounds);
  return drawn;
}

function loadGoogleMapByPositions(elementId: string, positions: MarkedPosition[]): DrawnMap {
  const drawn = initializeGoogleMap(elementId);
  for (const position of positions) addGoogleMapMarker(drawn, position);
  return resizeGoogleMap(drawn, true);
}

/** Shows the two elements with a map of the place, or hides them when the place cannot be found. */
function loadGoogleMapByAddress(
  KIV: Kiv,
  address: string,
  latitude: number | string | null | undefined,
  longitude: number | string | null | undefined,
  elementId: string,
  zoom: number,
  ...elements: HTMLElement[]
): void {
  if (!areMapsLoaded()) {
    const element = document.getElementById(elementId);
    if (element) element.textContent = t("Maps Not Available");
    for (const folded of elements) KIV.TM.show(folded);
    return;
  }
  const drawn = initializeGoogleMap(elementId, zoom);
  const showAt = (position: MarkedPosition) => {
    for (const element of elements) KIV.TM.show(element);
    addGoogleMapMarker(drawn, { ...position, title: address });
    // The map measures its element, which unfolds only now.
    setTimeout(() => {
      resizeGoogleMap(drawn).map.setCenter({ lat: Number(position.latitude), lng: Number(position.longitude) });
    }, MILLISECONDS_TO_UNFOLD);
  };
  if (!empty(latitude) && !empty(longitude)) {
    showAt({ latitude, longitude });
    return;
  }
  pageMaps.geocoder.geocode({ address }, (results, status) => {
    const location = results?.[0]?.geometry.location;
    if (status === "OK" && location) showAt({ latitude: location.lat(), longitude: location.lng() });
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
