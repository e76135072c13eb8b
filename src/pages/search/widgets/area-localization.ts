import type { Kiv } from "../../../core/kiv.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { Base, type SearchField } from "../engine/base.ts";
import { widgetNamed } from "../engine/commands.ts";
import type { NearByView } from "./near-by-view.ts";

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

/** Searches around a place that the patient names, in place of one from the clinic's list. */
export class AreaLocalization extends Base {
  readonly targetFilters: readonly SearchField[] = ["localization", "longitude", "latitude"];
  selectedLocalization = "";
  /** Somebody has begun to name a place, or wants none. */
  isTouched = false;
  /** What is written there cannot be found. */
  isUnknown = false;
  private view: NearByView | undefined;

  protected initWidget(): void {}

  protected async fillWidget(signal: AbortSignal): Promise<void> {
    const { KIV } = this;
    this.resetWidget();
    const areas = KIV.request("area:entities:new");
    const querystring = this.search.getFiltersToSearch(KIV.searchRun.fieldsLeftOut(this));
    const [answer, { NearByView }] = await Promise.all([
      areas.fetch(KIV, { querystring, preventThrowException: true }),
      KIV.retryLoad(() => import("./near-by-view.ts")),
    ]);
    signal.throwIfAborted();
    if (answer.exception === NO_ANSWER) throw new Error(`No list for ${this.name}`);
    // Near by means nothing where there is one place only; where there is none, the list says so.
    if (areas.length < 2) {
      this.switchWidget(KIV.constants.WIDGET_AREA);
      return;
    }
    const place = this.wanted();
    this.own.takeAgain();
    this.writeFields(place);
    this.selectedLocalization = String(place.localization ?? "");
    this.view = new NearByView(KIV, this);
    this.region.show(this.view);
  }

  override isBlocking(): boolean {
    return this.isUnknown || super.isBlocking();
  }

  selectLocalization({ localization, latitude, longitude }: Place): boolean {
    if (localization === this.selectedLocalization) return false;
    this.selectedLocalization = localization;
    this.writeFields({ localization, longitude, latitude });
    this.view?.showPlace();
    return true;
  }

  deselectLocalization(): boolean {
    if (!this.selectedLocalization) return false;
    this.selectedLocalization = "";
    this.clearFields(this.targetFilters);
    this.view?.showPlace();
    return true;
  }

  override resetWidget(): void {
    super.resetWidget();
    this.selectedLocalization = "";
    this.isUnknown = false;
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
