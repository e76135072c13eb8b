import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import type { AreaLocalization } from "./area-localization.ts";
import "./near_by.hbs";

/** What is used of the maps service. */
interface Autocomplete {
  addListener(event: "place_changed", handler: () => void): unknown;
  getPlace(): { formatted_address?: string; geometry?: { location?: { lat(): number; lng(): number } } };
}
interface MapsWindow {
  google?: { maps: { places: { Autocomplete: new (input: HTMLInputElement) => Autocomplete } } };
}

/** The service's suggestions take the focus from the box just before they fill it. */
const CHOICE_TAKES = 300;

export class NearByView extends View {
  override template = "near_by";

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
        widget.isTouched = true;
        KIV.execute("KIV:widget:deselectLocalization");
        this.box?.focus();
      },
      "input #google_place": () => {
        widget.isTouched = true;
      },
      // What is written there must be what is searched.
      "focusout #google_place": () => {
        setTimeout(() => {
          if (document.activeElement !== this.box) this.showPlace();
        }, CHOICE_TAKES);
      },
    };
  }

  override onShow(): void {
    this.showPlace();
    void this.offerPlaces();
  }

  showPlace(): void {
    const { selectedLocalization } = this.widget;
    if (this.box) this.box.value = selectedLocalization;
    this.find(".clear-hotdog")?.classList.toggle("qv-hide", !selectedLocalization);
  }

  private async offerPlaces(): Promise<void> {
    const { KIV, box } = this;
    if (!box) return;
    try {
      await KIV.config.geolocatorFactory().loadGoogleMapsAPI(KIV, KIV.config.get("lang"));
    } catch (failure) {
      KIV.log(failure);
      box.disabled = true;
      this.find(".qv-criterion__hint")?.classList.remove("qv-hide");
      return;
    }
    const maps = (window as MapsWindow).google?.maps;
    if (this.isDestroyed || !maps) return;
    const suggestions = new maps.places.Autocomplete(box);
    suggestions.addListener("place_changed", () => {
      const { formatted_address: localization, geometry } = suggestions.getPlace();
      const point = geometry?.location;
      // Text that is no suggestion comes without a position.
      if (!localization || !point) return;
      KIV.execute("KIV:widget:selectLocalization", { localization, latitude: point.lat(), longitude: point.lng() });
    });
    box.placeholder = t("Kiv Custom Location Placeholder");
    if (KIV.config.isMobile()) await this.proposeDevicePlace();
  }

  /** Most people on a phone mean the place where they are, as long as they have not said otherwise. */
  private async proposeDevicePlace(): Promise<void> {
    const { KIV, widget } = this;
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
      if (isOpen()) KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Custom Location Error") });
    }
  }
}
