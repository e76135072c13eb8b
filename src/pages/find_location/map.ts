import type { Position } from "../../utilities/distance.ts";
import { addressLine, type Place } from "./places.ts";

export interface PickedPlace extends Position {
  /** As the maps service writes it. */
  address: string;
}

interface LatLng {
  lat: number;
  lng: number;
}
interface Bounds {
  extend(point: LatLng): void;
}
interface ServiceMap {
  setCenter(point: LatLng): void;
  setZoom(zoom: number): void;
  fitBounds(bounds: Bounds): void;
}
interface Marker {
  addListener(event: "click", listener: () => void): void;
}
interface Autocomplete {
  bindTo(name: "bounds", map: ServiceMap): void;
  addListener(event: "place_changed", listener: () => void): void;
  getPlace(): { formatted_address?: string; geometry?: { location?: { lat(): number; lng(): number } } } | undefined;
}
interface MapsService {
  Map: new (element: HTMLElement, options: Record<string, unknown>) => ServiceMap;
  Marker: new (options: Record<string, unknown>) => Marker;
  InfoWindow: new () => { setContent(content: HTMLElement): void; open(map: ServiceMap, marker: Marker): void };
  LatLngBounds: new () => Bounds;
  Size: new (width: number, height: number) => unknown;
  places: { Autocomplete: new (field: HTMLInputElement, options: { fields: string[] }) => Autocomplete };
}

export interface MapOptions {
  element: HTMLElement;
  /** Takes the name of a place and suggests some. */
  field: HTMLInputElement;
  images: string;
  /** Nearest first. */
  places: readonly Place[];
  /** Where the person is, when the places were found around there. */
  user?: Position;
  picked: PickedPlace | null;
  onPick: (place: PickedPlace) => void;
  /** Content of a marker's window. */
  describe: (title: string, place?: Place) => HTMLElement;
}

const USER_ZOOM = 11;
const PICKED_ZOOM = 17;
const SINGLE_ZOOM = 7;

const pointOf = ({ latitude, longitude }: Pick<Place, "latitude" | "longitude">): LatLng => ({
  lat: Number(latitude),
  lng: Number(longitude),
});

const hasPoint = ({ latitude, longitude }: Place) =>
  [latitude, longitude].every((one) => one !== undefined && one !== null && one !== "");

/** Draws the places, and lets the person look around another one. The maps service has to be there. */
export function drawMap(options: MapOptions): void {
  const { element, field, images, places, user, picked, onPick, describe } = options;
  const { maps } = (window as unknown as { google: { maps: MapsService } }).google;
  const map = new maps.Map(element, { disableDefaultUI: true, gestureHandling: "greedy" });
  const info = new maps.InfoWindow();

  const mark = (point: LatLng, title: string, image: string, side: number, place?: Place) => {
    const icon = { url: `${images}/${image}`, scaledSize: new maps.Size(side, side) };
    const marker = new maps.Marker({ map, position: point, title, icon });
    marker.addListener("click", () => {
      info.setContent(describe(title, place));
      info.open(map, marker);
    });
  };
  const showAll = (points: LatLng[]) => {
    const bounds = new maps.LatLngBounds();
    for (const point of points) bounds.extend(point);
    map.fitBounds(bounds);
  };
  const centre = (point: LatLng, zoom: number) => {
    map.setCenter(point);
    map.setZoom(zoom);
  };

  const marked = places.filter(hasPoint);
  for (const place of marked) mark(pointOf(place), place.areaTitle ?? "", "map-marker-icon.png", 32, place);

  const [nearest] = marked;
  if (picked) {
    const point = pointOf(picked);
    const near = nearest && pointOf(nearest);
    if (near) showAll([point, near]);
    else centre(point, PICKED_ZOOM);
    if (near?.lat !== point.lat && near?.lng !== point.lng) mark(point, picked.address, "blue-dot.png", 20);
  } else if (user) {
    centre(pointOf(user), USER_ZOOM);
  } else if (marked.length > 0) {
    showAll(marked.map(pointOf));
    if (marked.length === 1) map.setZoom(SINGLE_ZOOM);
  } else {
    centre({ lat: 0, lng: 0 }, 1);
  }

  const suggestions = new maps.places.Autocomplete(field, { fields: ["geometry.location", "formatted_address"] });
  suggestions.bindTo("bounds", map);
  suggestions.addListener("place_changed", () => {
    const { geometry, formatted_address: address = "" } = suggestions.getPlace() ?? {};
    // Text that is no suggestion comes without a position.
    if (!geometry?.location) return;
    onPick({ latitude: geometry.location.lat(), longitude: geometry.location.lng(), address });
  });
}

/** A marker's window: the title, and for a place of the clinic its address and the way to its page. */
export function markerWindow(title: string, place: Place | undefined, label: string, open: (place: Place) => void) {
  const content = document.createElement("div");
  content.className = "qv-map-window";
  content.append(Object.assign(document.createElement("strong"), { textContent: title }));
  if (!place) return content;
  const address = addressLine(place);
  if (address) content.append(Object.assign(document.createElement("p"), { textContent: address }));
  const link = Object.assign(document.createElement("a"), { id: "goToAreaDetail", textContent: label });
  link.href = `#find_location/area/${encodeURIComponent(String(place.areaid))}`;
  link.setAttribute("area-id", String(place.areaid));
  link.addEventListener("click", (event) => {
    event.preventDefault();
    open(place);
  });
  content.append(link);
  return content;
}
