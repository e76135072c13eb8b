/*
 * Shows the address field of a search nearby and turns its content into an address with
 * coordinates. Suggestions, typed text and the device position are three sources for the same
 * command, KIV:widget:selectLocalization. Most of the work is asynchronous, so the methods check
 * again after waiting whether the view still exists and whether the user has meanwhile done
 * something else. wasChangedByUser on the widget keeps the device position from replacing the
 * user's input, and isAddressUnknown records that the typed address was not found.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { t } from "../../../translations/translator.ts";
import type { AreaLocalization, NearbyAddress } from "./area-localization.ts";
import "./near_by.hbs";

/** The parts of the maps service that are used here. */
interface GooglePlace {
  formatted_address?: string;
  geometry?: { location?: { lat(): number; lng(): number } };
}
/**
 * A small hand-written type for the global maps object; a further call to the service needs its
 * signature added here.
 */
interface GooglePlacesLibrary {
  Autocomplete: new (
    input: HTMLInputElement,
  ) => { addListener(event: "place_changed", handler: () => void): unknown; getPlace(): GooglePlace };
  PlacesService: new (
    element: HTMLElement,
  ) => {
    findPlaceFromQuery(
      request: { query: string; fields: string[] },
      callback: (results: GooglePlace[] | null) => void,
    ): void;
  };
}

/** Waits after the address field has lost its focus, because a clicked suggestion fills the field a little later. */
const ADDRESS_BLUR_DELAY_MS = 300;
/** After this time, an address counts as not found. */
const ADDRESS_SEARCH_TIMEOUT_MS = 8000;

/** Returns undefined for typed text that matches no suggestion, because it has no position. */
function createNearbyAddress({
  formatted_address: localization,
  geometry,
}: GooglePlace = {}): NearbyAddress | undefined {
  // Without both a text and a location there is no address. Coordinates are read through the
  // methods lat() and lng(), and 0 is a valid result.
  const latLng = geometry?.location;
  return localization && latLng ? { localization, latitude: latLng.lat(), longitude: latLng.lng() } : undefined;
}

export class NearbyView extends View {
  override template = "near_by";
  /**
   * The maps service. It loads while the user may already be typing. Resolves with undefined if it is not available.
   */
  private placesLibrary: Promise<GooglePlacesLibrary | undefined> | undefined;

  constructor(
    private readonly KIV: Kiv,
    private readonly widget: AreaLocalization,
  ) {
    super({ className: "qv-criterion" });
  }

  private get addressInput(): HTMLInputElement | null {
    return this.find<HTMLInputElement>("#google_place");
  }

  override data() {
    return { place: this.widget.selectedLocalization };
  }

  override events() {
    const { KIV, widget } = this;
    return {
      "click .js-areas": () => KIV.execute("KIV:widget:switch", widget.name, KIV.constants.WIDGET_AREA),
      "click .clear-hotdog": () => {
        // Comes before the deselection: a device position that arrives now would otherwise find an
        // empty, untouched field and fill it.
        widget.wasChangedByUser = true;
        this.showError();
        KIV.execute("KIV:widget:deselectLocalization");
        this.showAddress();
        this.addressInput?.focus();
      },
      "click .js-near-me": () => {
        // The click asks for the device position explicitly, so the mark of earlier typing is
        // removed. With the mark still set, selectDevicePosition would return at once.
        widget.wasChangedByUser = false;
        this.showError();
        this.showAddress();
        void this.selectDevicePosition();
      },
      "input #google_place": () => {
        // From the first typed character on, a pending device position is ignored. An old warning
        // and an old error no longer fit the new text and are removed.
        widget.wasChangedByUser = true;
        KIV.widgetUpdater.closeWarning();
        this.showError();
      },
      "focusout #google_place": () => void KIV.widgetUpdater.waitForSelection(widget, this.handleBlur()),
    };
  }

  override onShow(): void {
    this.showAddress();
    // loadPlaces returns its promise at once, and initializeSuggestions waits for the stored
    // promise, so the order of these two lines matters.
    this.placesLibrary = this.loadPlaces();
    void this.initializeSuggestions();
  }

  showAddress(): void {
    const { addressInput, KIV } = this;
    const { selectedLocalization } = this.widget;
    if (addressInput) addressInput.value = selectedLocalization;
    // A disabled field means that the maps service could not be loaded; the button for the device
    // position is then hidden too.
    const canUseDevicePosition = KIV.config.isMobile() && !addressInput?.disabled;
    this.find(".clear-hotdog")?.classList.toggle("qv-hide", !selectedLocalization);
    // The two buttons exclude each other: with a selected address the user can clear it, and
    // without one a phone offers its position.
    this.find(".js-near-me")?.classList.toggle("qv-hide", Boolean(selectedLocalization) || !canUseDevicePosition);
  }

  /** Shows why the search cannot use the typed address. An empty text removes the message. */
  private showError(text = ""): void {
    const { widget, KIV } = this;
    const hint = this.find(".qv-input-error");
    if (hint) hint.textContent = text;
    hint?.classList.toggle("qv-hide", !text);
    this.addressInput?.setAttribute("aria-invalid", String(Boolean(text)));
    // Widgets are updated just when the flag changes. Typing ten characters without an error thus
    // causes no update, while the first character after an error causes one.
    if (widget.isAddressUnknown === Boolean(text)) return;
    widget.isAddressUnknown = Boolean(text);
    KIV.widgetUpdater.updateWidgets();
  }

  private async handleBlur(): Promise<boolean> {
    await new Promise((resolve) => setTimeout(resolve, ADDRESS_BLUR_DELAY_MS));
    // A focus that has returned to the field means that the user goes on typing, so the result is
    // true without a lookup.
    return document.activeElement === this.addressInput || this.selectTypedAddress();
  }

  /**
   * Searches with the typed address, even if the user has not chosen a suggestion. Returns false if the address was not
   * found.
   */
  private async selectTypedAddress(): Promise<boolean> {
    const { KIV, widget, addressInput } = this;
    const typedAddress = addressInput?.value.trim() ?? "";
    // True means that nothing stands in the way: the view is gone, or the text is already the
    // selected address.
    if (this.isDestroyed || typedAddress === widget.selectedLocalization) return true;
    // An emptied field removes the selected address instead of counting as an unknown one.
    if (!typedAddress) {
      KIV.execute("KIV:widget:deselectLocalization");
      return true;
    }
    const place = await this.findPlace(typedAddress);
    // Shows no error, because the page has already explained that the maps service is not available.
    if (addressInput?.disabled) return false;
    // Compares with the text from before the lookup. If the user has gone from "Ham" to "Hamburg"
    // meanwhile, the answer for "Ham" is ignored.
    if (this.isDestroyed || addressInput?.value.trim() !== typedAddress) return true;
    if (!place) {
      this.showError(t("Kiv Address Unknown"));
      return false;
    }
    KIV.execute("KIV:widget:selectLocalization", place);
    // Replaces the typed text by the selected address. The next blur then finds both equal and
    // starts no new lookup.
    this.showAddress();
    return true;
  }

  private findPlace(query: string): Promise<NearbyAddress | undefined> {
    const fields = ["formatted_address", "geometry.location"];
    return new Promise((resolve) => {
      // Ends the wait with undefined after 8000 ms, also when the library itself is still loading.
      // The timer is not cancelled after an answer, but a promise settles once, so its late call
      // does nothing.
      setTimeout(resolve, ADDRESS_SEARCH_TIMEOUT_MS);
      void this.placesLibrary?.then((places) => {
        if (!places) resolve(undefined);
        else
          new places.PlacesService(this.el).findPlaceFromQuery({ query, fields }, (results) =>
            resolve(createNearbyAddress(results?.[0])),
          );
      });
    });
  }

  private async loadPlaces(): Promise<GooglePlacesLibrary | undefined> {
    const { KIV, addressInput } = this;
    try {
      await KIV.config.geolocatorFactory().loadGoogleMapsAPI(KIV, KIV.config.get("lang"));
      return (window as { google?: { maps?: { places?: GooglePlacesLibrary } } }).google?.maps?.places;
    } catch (failure) {
      KIV.log(failure);
      // Must come before showAddress, which reads the disabled state to hide the button for the
      // device position. selectTypedAddress reads it as well.
      if (addressInput) addressInput.disabled = true;
      this.showAddress();
      this.find(".qv-criterion__hint")?.classList.remove("qv-hide");
      // Resolving with undefined instead of rejecting lets the waiting methods treat a failed load
      // as an ordinary case.
      return undefined;
    }
  }

  private async initializeSuggestions(): Promise<void> {
    const { KIV, widget, addressInput } = this;
    const places = await this.placesLibrary;
    if (this.isDestroyed || !places || !addressInput) return;
    const suggestions = new places.Autocomplete(addressInput);
    suggestions.addListener("place_changed", () => {
      const place = createNearbyAddress(suggestions.getPlace());
      // Free text confirmed with Enter arrives here without a position and takes the same path as
      // text left in the field.
      if (place) KIV.execute("KIV:widget:selectLocalization", place);
      else void KIV.widgetUpdater.waitForSelection(widget, this.selectTypedAddress());
    });
    addressInput.placeholder = t("Kiv Custom Location Placeholder");
    // Runs after the suggestions are set up, so the field is fully usable while the phone
    // determines its position.
    if (KIV.config.isMobile()) await this.selectDevicePosition();
  }

  /** Selects the phone's position, unless the user has entered an address. */
  private async selectDevicePosition(): Promise<void> {
    const { KIV, widget } = this;
    // A function and not a value, because the answer can change during the request; it is asked
    // before, after and on failure.
    const isStillEmpty = () => !this.isDestroyed && !widget.wasChangedByUser && !widget.selectedLocalization;
    if (!isStillEmpty()) return;
    const geolocator = KIV.config.geolocatorFactory();
    try {
      const localization = await geolocator.loadPlaceData(KIV, String(KIV.config.get("lang") ?? ""));
      const coords = geolocator.getPosition()?.coords;
      // The coordinates are read after loadPlaceData has finished; without them the address text
      // alone is not selected.
      if (!isStillEmpty() || !coords) return;
      const { latitude, longitude } = coords;
      KIV.execute("KIV:widget:selectLocalization", { localization, latitude, longitude });
    } catch (failure) {
      KIV.log(failure);
      // The error is logged in any case, but the user sees it just if the field is still waiting
      // for a position.
      if (isStillEmpty()) KIV.widgetUpdater.showWarning({ type: "warning", msg: t("Kiv Custom Location Error") });
    }
  }
}
