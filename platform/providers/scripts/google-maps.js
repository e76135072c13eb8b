/* Simulates the maps service: a simple map that can be dragged, zoomed and moved with the keyboard, and a search for a few places. */
(() => {
  // currentScript is set only while the script first runs, so the name of the callback is read now
  // and used on the last line.
  const callback = new URL(document.currentScript.src).searchParams.get("callback");
  const TILE = 256;
  // Accepts positions with plain numbers as well as those with lat() and lng() methods, such as
  // the locations that the search returns.
  const numbers = ({ lat, lng }) => (typeof lat === "function" ? { lat: lat(), lng: lng() } : { lat, lng });

  /** Returns the position on a map of the world whose width and height are 1. */
  const project = (point) => {
    const { lat, lng } = numbers(point);
    // Uses the Mercator projection. The logarithm grows without limit towards the poles, so the
    // latitude is kept between -85 and 85. Latitude 0 and longitude 0 give x 0.5 and y 0.5, and y
    // grows towards the south.
    const sin = Math.sin((Math.max(-85, Math.min(85, lat)) * Math.PI) / 180);
    return { x: (lng + 180) / 360, y: 0.5 - Math.log((1 + sin) / (1 - sin)) / (4 * Math.PI) };
  };

  const element = (name, style, members = {}) => {
    const made = Object.assign(document.createElement(name), members);
    made.style.cssText = style;
    return made;
  };

  // Collects positions that are already projected, because fitBounds works with fractions of the
  // world and not with degrees. extend returns the object itself, so calls can be chained.
  class LatLngBounds {
    points = [];
    extend(point) {
      this.points.push(project(point));
      return this;
    }
  }

  // Keeps the centre as a projected point and the zoom as a power of two. Methods that change
  // either one end in draw, which places the pinned boxes again, so new methods have to do the
  // same.
  class GoogleMap {
    centre = project({ lat: 0, lng: 0 });
    zoom = 1;
    /**
     * Pairs of a projected position and the element shown there. Markers and info windows share
     * this list.
     */
    pinned = [];

    constructor(frame, { center, zoom } = {}) {
      this.surface = element("div", "position:absolute;inset:0;overflow:hidden;touch-action:none;cursor:grab", {
        tabIndex: 0,
      });
      this.surface.setAttribute("role", "region");
      this.surface.setAttribute("aria-label", "Map");
      this.surface.style.background =
        "repeating-linear-gradient(0deg,#fff 0 3px,transparent 3px 64px),repeating-linear-gradient(90deg,#fff 0 3px,transparent 3px 64px),#e4ece6";
      // The surface is positioned absolutely, so its frame must not be static, or the surface
      // would fill some outer element instead.
      if (getComputedStyle(frame).position === "static") frame.style.position = "relative";
      frame.replaceChildren(this.surface);
      if (center) this.centre = project(center);
      if (zoom) this.zoom = zoom;
      this.listen();
      // An observer also reports once when it starts to observe, so this causes the first drawing
      // as well as those after a change of size.
      new ResizeObserver(() => this.draw()).observe(frame);
    }

    listen() {
      const { surface } = this;
      let from;
      surface.addEventListener("pointerdown", (event) => {
        // Drags start only on the bare surface. A press on a marker or an info window bubbles up
        // to here but must not move the map.
        if (event.target === surface) from = event;
      });
      surface.addEventListener("pointermove", (event) => {
        if (!from) return;
        // Passes the distance since the last event with the opposite sign: if the pointer goes 10
        // pixels to the right, the centre goes 10 pixels to the left and the map follows the
        // pointer.
        this.move(from.clientX - event.clientX, from.clientY - event.clientY);
        from = event;
      });
      for (const end of ["pointerup", "pointerleave"]) surface.addEventListener(end, () => (from = undefined));
      surface.addEventListener("wheel", (event) => {
        // Keeps the page from scrolling while the wheel zooms the map. Each event changes the zoom
        // by half a level.
        event.preventDefault();
        this.setZoom(this.zoom - Math.sign(event.deltaY) / 2);
      });
      const steps = { ArrowLeft: [-64, 0], ArrowRight: [64, 0], ArrowUp: [0, -64], ArrowDown: [0, 64] };
      surface.addEventListener("keydown", ({ key, target }) => {
        // Keys pressed in a marker or an info window bubble up to here and are ignored.
        if (target !== surface) return;
        if (steps[key]) this.move(...steps[key]);
        if (key === "+" || key === "-") this.setZoom(this.zoom + (key === "+" ? 1 : -1));
      });
    }

    /**
     * Width of the whole world in pixels: 512 at zoom 1, and twice as much with each further
     * level. Dividing pixels by it gives projected units.
     */
    scale = () => TILE * 2 ** this.zoom;
    move(x, y) {
      this.centre = { x: this.centre.x + x / this.scale(), y: this.centre.y + y / this.scale() };
      this.draw();
    }
    setCenter(point) {
      this.centre = project(point);
      this.draw();
    }
    setZoom(zoom) {
      // Limits the zoom to between 1 and 19. Fractions are allowed, since the wheel moves in
      // halves.
      this.zoom = Math.max(1, Math.min(19, zoom));
      this.draw();
    }
    /**
     * Shows all points of the bounds, which must hold at least one. Sets the centre first, because
     * setZoom draws the map.
     */
    fitBounds({ points }) {
      const [xs, ys] = [points.map(({ x }) => x), points.map(({ y }) => y)];
      const [left, right, top, bottom] = [Math.min(...xs), Math.max(...xs), Math.min(...ys), Math.max(...ys)];
      const { clientWidth, clientHeight } = this.surface;
      // Returns the zoom at which a part of the world fills the given pixels, less 160 for a
      // margin. For 800 pixels and a part of 0.01 that is log2(640 / 2.56), about 7.97, which is
      // rounded down to 7. The lower limit of 1e-7 avoids a division by zero for a single point,
      // whose zoom setZoom then reduces to 19.
      const room = (pixels, part) => Math.log2(Math.max(pixels - 160, 64) / (TILE * Math.max(part, 1e-7)));
      this.centre = { x: (left + right) / 2, y: (top + bottom) / 2 };
      this.setZoom(Math.floor(Math.min(room(clientWidth, right - left), room(clientHeight, bottom - top))));
    }
    draw() {
      const { clientWidth, clientHeight } = this.surface;
      const scale = this.scale();
      for (const { at, box } of this.pinned) {
        // A point 0.25 to the right of the centre at zoom 1 is drawn 0.25 * 512 = 128 pixels to
        // the right of the middle.
        box.style.left = `${(at.x - this.centre.x) * scale + clientWidth / 2}px`;
        box.style.top = `${(at.y - this.centre.y) * scale + clientHeight / 2}px`;
      }
      // The background grid repeats after 64 pixels, so the remainder is enough to make it move
      // along with the pins.
      this.surface.style.backgroundPosition = `${(-this.centre.x * scale) % 64}px ${(-this.centre.y * scale) % 64}px`;
    }
    pin(at, box) {
      this.surface.append(box);
      this.pinned.push({ at, box });
      this.draw();
    }
    /**
     * Calling this again for a box that is already gone changes nothing, so an info window can be
     * closed twice.
     */
    unpin(box) {
      box.remove();
      this.pinned = this.pinned.filter((one) => one.box !== box);
    }
  }

  // A button whose lower middle touches the position, because the transform moves it up by its
  // height and left by half its width. Without an icon it is a red square of 32 pixels.
  class Marker {
    constructor({ map, position, title = "", icon }) {
      const side = icon?.scaledSize?.width ?? 32;
      this.at = project(position);
      this.box = element(
        "button",
        `position:absolute;width:${side}px;height:${side}px;padding:0;border:0;transform:translate(-50%,-100%);cursor:pointer;background:${
          icon ? `url("${icon.url}") center/contain no-repeat` : "#b3261e"
        }`,
        { type: "button", title },
      );
      this.box.setAttribute("aria-label", title);
      map.pin(this.at, this.box);
    }
    addListener(name, listener) {
      this.box.addEventListener(name, listener);
    }
  }

  class InfoWindow {
    setContent(content) {
      this.content = content;
    }
    open(map, marker) {
      // The close function exists only after the first call of open. Closing the earlier box first
      // means that one InfoWindow shows at most one box, even if it moves to another marker.
      this.close?.();
      const box = element(
        "div",
        "position:absolute;z-index:1;width:max-content;max-width:16rem;padding:.75rem 2.75rem .75rem .75rem;border-radius:.5rem;background:#fff;box-shadow:0 2px 8px #0005;transform:translate(-50%,calc(-100% - 2.5rem));cursor:auto",
      );
      box.setAttribute("role", "dialog");
      box.setAttribute("aria-label", marker.box.title);
      const close = element(
        "button",
        "position:absolute;top:0;right:0;width:2.75rem;height:2.75rem;border:0;background:none",
        {
          type: "button",
          textContent: "×",
        },
      );
      close.setAttribute("aria-label", "Close");
      this.close = () => map.unpin(box);
      // Returns the focus to the marker when the user closes the box. Closing through this.close,
      // as open does, leaves the focus alone.
      const leave = () => {
        this.close();
        marker.box.focus();
      };
      close.addEventListener("click", leave);
      box.addEventListener("keydown", ({ key }) => key === "Escape" && leave());
      box.append(this.content, close);
      map.pin(marker.at, box);
      (box.querySelector("a") ?? close).focus();
    }
  }

  const place = (route, postal_code, locality, lat, lng) => ({
    formatted_address: `${route}, ${postal_code} ${locality}, Italy`,
    geometry: { location: { lat: () => lat, lng: () => lng } },
    address_components: Object.entries({ route, postal_code, locality, country: "Italy" }).map(([type, name]) => ({
      long_name: name,
      short_name: type === "country" ? "IT" : name,
      types: [type],
    })),
  });
  const known = [
    place("Piazza Bra", "37121", "Verona", 45.4386, 10.9928),
    place("Via Mazzini", "37121", "Verona", 45.4413, 10.9964),
    place("Via Roma", "37012", "Bussolengo", 45.4737, 10.8493),
    place("Prato della Valle", "35123", "Padova", 45.3986, 11.8765),
    place("Via Roma", "35122", "Padova", 45.4043, 11.8759),
    place("Piazza dei Signori", "36100", "Vicenza", 45.5472, 11.5464),
  ];
  // Finds the places whose address contains every word, in any order and also as part of a longer
  // word: "roma pad" finds only Via Roma in Padova. Text without words finds nothing instead of
  // everything.
  const find = (text) => {
    const words = text
      .toLowerCase()
      .split(/[\s,]+/)
      .filter(Boolean);
    return words.length === 0
      ? []
      : known.filter((one) => words.every((word) => one.formatted_address.toLowerCase().includes(word)));
  };

  // Shows suggestions below a field. Typing fills the list through suggest, and a click or Enter
  // goes to choose, which stores the place before it calls the listeners, so that they can read it
  // with getPlace.
  class Autocomplete {
    listeners = [];
    /**
     * Index of the highlighted row, or -1 if there is none.
     */
    active = -1;

    constructor(field) {
      this.field = field;
      this.list = element("div", "position:absolute;z-index:1000;background:#fff;box-shadow:0 2px 8px #0005", {
        className: "pac-container",
        hidden: true,
      });
      document.body.append(this.list);
      field.addEventListener("input", () => this.suggest(find(field.value)));
      field.addEventListener("keydown", (event) => this.press(event));
      field.addEventListener("blur", () => this.suggest([]));
    }
    bindTo() {}
    addListener(_name, listener) {
      this.listeners.push(listener);
      return { remove: () => this.listeners.splice(this.listeners.indexOf(listener), 1) };
    }
    /**
     * Without a chosen place, returns only the typed text as a name, with no geometry or address.
     */
    getPlace = () => this.chosen ?? { name: this.field.value };
    suggest(found) {
      const { left, bottom, width } = this.field.getBoundingClientRect();
      this.active = -1;
      this.found = found;
      this.list.hidden = found.length === 0;
      Object.assign(this.list.style, {
        left: `${left + scrollX}px`,
        top: `${bottom + scrollY}px`,
        width: `${width}px`,
      });
      this.list.replaceChildren(
        ...found.map((one) => {
          const row = element("div", "padding:.75rem;cursor:pointer", { textContent: one.formatted_address });
          row.className = "pac-item";
          // Uses an event that fires before the field loses the focus, because that closes the list.
          row.addEventListener("mousedown", () => this.choose(one));
          return row;
        }),
      );
    }
    press(event) {
      const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
      if (step && this.found?.length) {
        event.preventDefault();
        // Adding the length keeps the index from becoming negative, so the highlight wraps around:
        // with three rows, ArrowUp goes from 0 to 2 and ArrowDown from 2 to 0.
        this.active = (this.active + step + this.found.length) % this.found.length;
        for (const [index, row] of [...this.list.children].entries()) {
          row.style.background = index === this.active ? "#e4ece6" : "";
        }
      }
      if (event.key === "Enter") this.choose(this.found?.[this.active]);
    }
    /**
     * Enter without a highlighted row passes undefined. That clears an earlier choice and still
     * calls the listeners, which then get the typed text from getPlace.
     */
    choose(chosen) {
      this.chosen = chosen;
      if (chosen) this.field.value = chosen.formatted_address;
      this.suggest([]);
      for (const listener of this.listeners) listener();
    }
  }

  // Calls back at once, before the calling method returns.
  const answer = (found, tell) => tell(found, found.length > 0 ? "OK" : "ZERO_RESULTS");
  class PlacesService {
    findPlaceFromQuery = ({ query }, tell) => answer(find(query), tell);
  }
  class Geocoder {
    geocode({ address, location }, tell) {
      // Without an address this looks up a position: it answers with the first known place and a
      // second result that repeats the given location.
      if (address) answer(find(address), tell);
      else answer([known[0], { formatted_address: "37121 Verona, Italy", geometry: { location } }], tell);
    }
  }
  class Size {
    constructor(width, height) {
      Object.assign(this, { width, height });
    }
  }

  const event = { trigger: (map) => map.draw?.() };
  const places = { Autocomplete, PlacesService, PlacesServiceStatus: { OK: "OK" } };
  window.google = { maps: { Map: GoogleMap, Marker, InfoWindow, LatLngBounds, Size, Geocoder, event, places } };
  // Must come last, because the callback may use window.google at once.
  window[callback]?.();
})();
