/*
 * Draws locations on a map of the maps service and connects a search field that suggests
 * addresses. Drawing happens in one pass: markers first, then the visible area, then the search
 * field, which is bound to the finished map. A picked address does not change this map; it goes to
 * `onPick`, and the caller passes it as `picked` when it draws the next one. The content of marker
 * windows comes from a callback, for which `createMarkerWindowContent` builds the elements.
 */
import type { Position } from "../../utilities/distance.ts";
import { type ClinicLocation, formatAddressLine } from "./clinic-locations.ts";

/**
 * Extends `Position`, so a picked place can itself serve as the position to search around.
 */
export interface PickedPlace extends Position {
  /** Address as the maps service formats it. */
  address: string;
}

/**
 * This and the following interfaces up to `MapsService` describe just the parts of the maps
 * service that are used here.
 */
interface LatLng {
  lat: number;
  lng: number;
}
interface Bounds {
  extend(point: LatLng): void;
}
interface MapInstance {
  setCenter(point: LatLng): void;
  setZoom(zoom: number): void;
  fitBounds(bounds: Bounds): void;
}
interface Marker {
  addListener(event: "click", listener: () => void): void;
}
interface Autocomplete {
  bindTo(name: "bounds", map: MapInstance): void;
  addListener(event: "place_changed", listener: () => void): void;
  /**
   * The service returns coordinates through the methods `lat()` and `lng()`, whereas the points
   * passed to it here are plain numbers.
   */
  getPlace(): { formatted_address?: string; geometry?: { location?: { lat(): number; lng(): number } } } | undefined;
}
interface MapsService {
  Map: new (element: HTMLElement, options: Record<string, unknown>) => MapInstance;
  Marker: new (options: Record<string, unknown>) => Marker;
  InfoWindow: new () => { setContent(content: HTMLElement): void; open(map: MapInstance, marker: Marker): void };
  LatLngBounds: new () => Bounds;
  Size: new (width: number, height: number) => unknown;
  places: { Autocomplete: new (field: HTMLInputElement, options: { fields: string[] }) => Autocomplete };
}

export interface MapOptions {
  element: HTMLElement;
  /** Search field in which the maps service suggests addresses. */
  field: HTMLInputElement;
  imageBaseUrl: string;
  /** The clinic's locations, the nearest first if their distances are known. */
  locations: readonly ClinicLocation[];
  /** The user's position, if the locations were searched around it. */
  user?: Position;
  picked: PickedPlace | null;
  onPick: (place: PickedPlace) => void;
  /** Creates the content of the window that opens at a marker. */
  createMarkerContent: (title: string, place?: ClinicLocation) => HTMLElement;
}

/**
 * Each zoom level doubles the scale, so a picked place at 17 appears 64 times as large as the
 * user's surroundings at 11.
 */
const USER_POSITION_ZOOM = 11;
const PICKED_PLACE_ZOOM = 17;
const SINGLE_LOCATION_ZOOM = 7;

/**
 * Converts coordinates that arrive as text, for example "45.4" to 45.4. Check locations with
 * `hasCoordinates` first: `Number("")` and `Number(null)` are 0, which would put a marker on the
 * equator.
 */
const toLatLng = ({ latitude, longitude }: Pick<ClinicLocation, "latitude" | "longitude">): LatLng => ({
  lat: Number(latitude),
  lng: Number(longitude),
});

/**
 * Compares with the empty values instead of testing for truthiness, because 0 is a valid latitude
 * and longitude.
 */
const hasCoordinates = ({ latitude, longitude }: ClinicLocation) =>
  [latitude, longitude].every((coordinate) => coordinate !== undefined && coordinate !== null && coordinate !== "");

/**
 * Draws the clinic's locations on a map, and lets the user search around another address. Call `loadGoogleAPI` before.
 */
export function drawMapWithAddressSearch(options: MapOptions): void {
  const { element, field, imageBaseUrl, locations, user, picked, onPick, createMarkerContent } = options;
  const { maps } = (window as unknown as { google: { maps: MapsService } }).google;
  const map = new maps.Map(element, { disableDefaultUI: true, gestureHandling: "greedy" });
  // All markers share this window, so opening it at one marker closes it at the previous one.
  const infoWindow = new maps.InfoWindow();

  // Without `place` the marker stands for the picked address, not for a location of the clinic.
  const addMarker = (point: LatLng, title: string, imageName: string, sizePx: number, place?: ClinicLocation) => {
    const icon = { url: `${imageBaseUrl}/${imageName}`, scaledSize: new maps.Size(sizePx, sizePx) };
    const marker = new maps.Marker({ map, position: point, title, icon });
    marker.addListener("click", () => {
      infoWindow.setContent(createMarkerContent(title, place));
      infoWindow.open(map, marker);
    });
  };
  const fitMapToPoints = (points: LatLng[]) => {
    const bounds = new maps.LatLngBounds();
    for (const point of points) bounds.extend(point);
    map.fitBounds(bounds);
  };
  const centerMap = (point: LatLng, zoom: number) => {
    map.setCenter(point);
    map.setZoom(zoom);
  };

  // Filtering keeps the order, so the first marked location is the nearest one with coordinates if
  // the distances are known.
  const markedLocations = locations.filter(hasCoordinates);
  for (const place of markedLocations)
    addMarker(toLatLng(place), place.areaTitle ?? "", "map-marker-icon.png", 32, place);

  const [nearestLocation] = markedLocations;
  // The first case that applies decides the visible area: the picked address together with the
  // first marked location, then the user's surroundings, then all marked locations.
  if (picked) {
    const pickedPoint = toLatLng(picked);
    const nearestPoint = nearestLocation && toLatLng(nearestLocation);
    if (nearestPoint) fitMapToPoints([pickedPoint, nearestPoint]);
    else centerMap(pickedPoint, PICKED_PLACE_ZOOM);
    if (nearestPoint?.lat !== pickedPoint.lat && nearestPoint?.lng !== pickedPoint.lng)
      addMarker(pickedPoint, picked.address, "blue-dot.png", 20);
  } else if (user) {
    centerMap(toLatLng(user), USER_POSITION_ZOOM);
  } else if (markedLocations.length > 0) {
    fitMapToPoints(markedLocations.map(toLatLng));
    // The bounds of a single point have no extent and say nothing about how much to show around
    // it, so a fixed zoom replaces the fitted one.
    if (markedLocations.length === 1) map.setZoom(SINGLE_LOCATION_ZOOM);
  } else {
    // With nothing to show, the map displays the world.
    centerMap({ lat: 0, lng: 0 }, 1);
  }

  // Requests just the two fields that the listener below reads.
  const autocomplete = new maps.places.Autocomplete(field, { fields: ["geometry.location", "formatted_address"] });
  // Makes the suggestions favour the area that the map currently shows.
  autocomplete.bindTo("bounds", map);
  autocomplete.addListener("place_changed", () => {
    const { geometry, formatted_address: address = "" } = autocomplete.getPlace() ?? {};
    // Ignores text that matches no suggestion, because it has no coordinates.
    if (!geometry?.location) return;
    onPick({ latitude: geometry.location.lat(), longitude: geometry.location.lng(), address });
  });
}

/**
 * Creates the content of a marker's window: the title, and for a clinic's location also the address and a link to its
 * page.
 */
export function createMarkerWindowContent(
  title: string,
  place: ClinicLocation | undefined,
  label: string,
  openLocation: (place: ClinicLocation) => void,
) {
  const content = document.createElement("div");
  content.className = "qv-map-window";
  // Sets the title as text, so characters such as "<" appear as they are and are not parsed as
  // markup.
  content.append(Object.assign(document.createElement("strong"), { textContent: title }));
  if (!place) return content;
  const address = formatAddressLine(place);
  if (address) content.append(Object.assign(document.createElement("p"), { textContent: address }));
  const link = Object.assign(document.createElement("a"), { id: "goToAreaDetail", textContent: label });
  // Encodes the id so that it stays one segment of the route: "a/b" becomes "a%2Fb". A plain click
  // does not follow this address, because the listener below calls `openLocation` instead.
  link.href = `#find_location/area/${encodeURIComponent(String(place.areaid))}`;
  link.setAttribute("area-id", String(place.areaid));
  link.addEventListener("click", (event) => {
    event.preventDefault();
    openLocation(place);
  });
  content.append(link);
  return content;
}
