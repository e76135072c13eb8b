/*
 * Lets the patient search around an address, which is typed, picked from the suggestions of a maps
 * service or taken from the phone's position. When the view is shown, the service starts loading
 * and the box can already be used. Each way ends in the command KIV:widget:selectLocalization with
 * a text and a position. Leaving the box starts a check of the typed text, and its promise goes to
 * searchRun.hold. The flags isTouched and isUnknown on the widget carry the state between these
 * steps.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import type { AreaLocalization, Place } from "./area-localization.ts";
import "./near_by.hbs";

/** What is used of the maps service. */
interface Found {
  formatted_address?: string;
  geometry?: { location?: { lat(): number; lng(): number } };
}
/**
 * Describes just the calls made below, since the service arrives at run time as a global object.
 */
interface Places {
  Autocomplete: new (
    input: HTMLInputElement,
  ) => { addListener(event: "place_changed", handler: () => void): unknown; getPlace(): Found };
  PlacesService: new (
    element: HTMLElement,
  ) => {
    findPlaceFromQuery(request: { query: string; fields: string[] }, answer: (found: Found[] | null) => void): void;
  };
}

/** The service's suggestions take the focus from the box just before they fill it. */
const CHOICE_TAKES = 300;
/** Milliseconds until an address counts as one that cannot be found. */
const PATIENCE = 8000;

/** Text that is no suggestion comes without a position. */
function placeOf({ formatted_address: localization, geometry }: Found = {}): Place | undefined {
  // Tests the point and not its numbers, so a latitude or longitude of 0 is accepted.
  const point = geometry?.location;
  return localization && point ? { localization, latitude: point.lat(), longitude: point.lng() } : undefined;
}

export class NearByView extends View {
  override template = "near_by";
  /** The service, which comes while somebody may be typing; nothing where it cannot be had. */
  private places: Promise<Places | undefined> | undefined;

  constructor(
    private readonly KIV: Kiv,
    private readonly widget: AreaLocalization,
  ) {
    super({ className: "qv-criterion" });
  }

  private get box(): HTMLInputElement | null {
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
        // Set first, so that a position request still under way does not fill the box that the
        // user is clearing.
        widget.isTouched = true;
        this.tell();
        KIV.execute("KIV:widget:deselectLocalization");
        this.showPlace();
        this.box?.focus();
      },
      "input #google_place": () => {
        widget.isTouched = true;
        KIV.searchRun.forgetWarning();
        this.tell();
      },
      "focusout #google_place": () => void KIV.searchRun.hold(widget, this.leaveBox()),
    };
  }

  override onShow(): void {
    this.showPlace();
    // The promise must be stored before offerPlaces runs, because that method and findPlace both
    // wait for it.
    this.places = this.loadPlaces();
    void this.offerPlaces();
  }

  showPlace(): void {
    const { selectedLocalization } = this.widget;
    // Overwrites what was typed with the selected address, which is why callers select first and
    // then call this.
    if (this.box) this.box.value = selectedLocalization;
    this.find(".clear-hotdog")?.classList.toggle("qv-hide", !selectedLocalization);
  }

  /** Says why the search cannot go on with what is written there. */
  private tell(text = ""): void {
    const { widget, KIV } = this;
    const hint = this.find(".qv-input-error");
    if (hint) hint.textContent = text;
    hint?.classList.toggle("qv-hide", !text);
    this.box?.setAttribute("aria-invalid", String(Boolean(text)));
    // The message is refreshed each time, but the search is told to go on just when the state
    // flips between known and unknown.
    if (widget.isUnknown === Boolean(text)) return;
    widget.isUnknown = Boolean(text);
    KIV.searchRun.goOn();
  }

  private async leaveBox(): Promise<boolean> {
    await new Promise((resolve) => setTimeout(resolve, CHOICE_TAKES));
    // If the focus is back in the box after the wait, the user is still editing and the text is
    // not checked yet.
    return document.activeElement === this.box || this.takeTyped();
  }

  /** What is written there must be what is searched, also where it was none of the suggestions. */
  private async takeTyped(): Promise<boolean> {
    const { KIV, widget, box } = this;
    const typed = box?.value.trim() ?? "";
    // Text equal to the selected address needs no lookup, so leaving the box twice does not ask
    // the service twice.
    if (this.isDestroyed || typed === widget.selectedLocalization) return true;
    if (!typed) {
      KIV.execute("KIV:widget:deselectLocalization");
      return true;
    }
    const place = await this.findPlace(typed);
    // The page has just said that it cannot search by address.
    if (box?.disabled) return false;
    // The text changed while the service was answering, so this answer is out of date and is
    // dropped without an error.
    if (this.isDestroyed || box?.value.trim() !== typed) return true;
    if (!place) {
      this.tell(t("Kiv Address Unknown"));
      return false;
    }
    KIV.execute("KIV:widget:selectLocalization", place);
    // Shows the selected address in place of the typed words. If the service has completed "Main
    // St 1" to a longer address, the box now holds the longer one.
    this.showPlace();
    return true;
  }

  private findPlace(query: string): Promise<Place | undefined> {
    const fields = ["formatted_address", "geometry.location"];
    return new Promise((resolve) => {
      // The first call of resolve counts. If the service has not answered after 8000 ms, the
      // result is undefined and the address is treated as unknown; a later answer has no effect.
      setTimeout(resolve, PATIENCE);
      void this.places?.then((places) => {
        if (!places) resolve(undefined);
        else
          new places.PlacesService(this.el).findPlaceFromQuery({ query, fields }, (found) =>
            resolve(placeOf(found?.[0])),
          );
      });
    });
  }

  private async loadPlaces(): Promise<Places | undefined> {
    const { KIV, box } = this;
    try {
      await KIV.config.geolocatorFactory().loadGoogleMapsAPI(KIV, KIV.config.get("lang"));
      return (window as { google?: { maps?: { places?: Places } } }).google?.maps?.places;
    } catch (failure) {
      KIV.log(failure);
      // The disabled box also serves as a sign for takeTyped that the service failed and that the
      // hint has already been shown.
      if (box) box.disabled = true;
      this.showPlace();
      this.find(".qv-criterion__hint")?.classList.remove("qv-hide");
      return undefined;
    }
  }

  private async offerPlaces(): Promise<void> {
    const { KIV, widget, box } = this;
    const places = await this.places;
    // The view may have been removed while the service was loading.
    if (this.isDestroyed || !places || !box) return;
    const suggestions = new places.Autocomplete(box);
    suggestions.addListener("place_changed", () => {
      const place = placeOf(suggestions.getPlace());
      if (place) KIV.execute("KIV:widget:selectLocalization", place);
      else void KIV.searchRun.hold(widget, this.takeTyped());
    });
    box.placeholder = t("Kiv Custom Location Placeholder");
    if (KIV.config.isMobile()) await this.proposeDevicePlace();
  }

  /** Most people on a phone mean the place where they are, as long as they have not said otherwise. */
  private async proposeDevicePlace(): Promise<void> {
    const { KIV, widget } = this;
    // Asked before the position request and again after it, because the user may type, select or
    // leave in between.
    const isOpen = () => !this.isDestroyed && !widget.isTouched && !widget.selectedLocalization;
    if (!isOpen()) return;
    const geolocator = KIV.config.geolocatorFactory();
    try {
      const localization = await geolocator.loadPlaceData(KIV, String(KIV.config.get("lang") ?? ""));
      const coords = geolocator.getPosition()?.coords;
      if (!isOpen() || !coords) return;
      const { latitude, longitude } = coords;
      KIV.execute("KIV:widget:selectLocalization", { localization, latitude, longitude });
    } catch (failure) {
      KIV.log(failure);
      // A failure is mentioned just while the place is still open; otherwise the warning would
      // concern something the user no longer needs.
      if (isOpen()) KIV.searchRun.warn({ type: "warning", msg: t("Kiv Custom Location Error") });
    }
  }
}
