import type { Kiv } from "../../../core/kiv.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { realEmpty } from "../../../utilities/emptiness.ts";
import { Base, type SearchField } from "../engine/base.ts";
import { widgetNamed } from "../engine/commands.ts";
import "./area_localization_widget.hbs";

export interface Place {
  /** The address, as the patient reads it. */
  localization: string;
  latitude: number | string;
  longitude: number | string;
}

declare module "../../../core/kiv.ts" {
  interface Commands {
    "KIV:widget:selectLocalization": (place: Place) => void;
    "KIV:widget:deselectLocalization": () => void;
  }
}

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

class AreaLocalizationView extends View {
  override template = "area_localization_widget";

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

/** Searches around a place that the patient names, in place of one from the clinic's list. */
export class AreaLocalization extends Base {
  readonly targetFilters: readonly SearchField[] = ["localization", "longitude", "latitude"];
  selectedLocalization = "";
  /** Somebody has begun to name a place, or wants none. */
  isTouched = false;
  private view!: AreaLocalizationView;

  protected initWidget(): void {
    this.view = new AreaLocalizationView(this.KIV, this);
  }

  protected async fillWidget(signal: AbortSignal): Promise<void> {
    const { KIV } = this;
    if (this.status !== "INIT") {
      this.resetWidget();
      this.initWidget();
    }
    const areas = KIV.request("area:entities:new");
    const querystring = this.search.getFiltersToSearch(KIV.searchRun.fieldsLeftOut(this));
    const answer = await areas.fetch(KIV, { querystring, preventThrowException: true });
    signal.throwIfAborted();
    if (answer.exception === NO_ANSWER) throw new Error(`No list for ${this.name}`);
    // Near by means nothing where there is one place only; where there is none, the list says so.
    if (areas.length < 2) {
      this.switchWidget(KIV.constants.WIDGET_AREA);
      return;
    }
    this.selectedLocalization = this.searchedPlace();
    this.region.show(this.view);
  }

  private searchedPlace(): string {
    const place = this.search.get("localization");
    return realEmpty(place) ? "" : String(place);
  }

  selectLocalization({ localization, latitude, longitude }: Place): boolean {
    if (localization === this.selectedLocalization) return false;
    this.selectedLocalization = localization;
    this.writeFields({ localization, longitude, latitude });
    this.view.showPlace();
    return true;
  }

  deselectLocalization(): boolean {
    if (!this.selectedLocalization) return false;
    this.selectedLocalization = "";
    this.clearFields(this.targetFilters);
    this.view.showPlace();
    return true;
  }

  override resetWidget(): void {
    super.resetWidget();
    this.selectedLocalization = "";
    this.region.reset();
  }
}

export function registerLocalizationCommands(KIV: Kiv): void {
  const change = (apply: (widget: AreaLocalization) => boolean) => {
    const widget = widgetNamed<AreaLocalization>(KIV, KIV.constants.WIDGET_AREA_LOCALIZATION);
    if (widget && apply(widget)) widget.updateQuerystringRouteAndSearchAgain();
  };
  KIV.commands.setHandlers({
    "KIV:widget:selectLocalization": (place) => change((widget) => widget.selectLocalization(place)),
    "KIV:widget:deselectLocalization": () => change((widget) => widget.deselectLocalization()),
  });
}
