/*
 * Lets the patient search around an address, with its text and coordinates as search fields.
 * Filling the widget loads the clinic's locations only to count them: with two or more it restores
 * the saved address and shows the view, otherwise it hands over to the list of locations. The
 * commands find the widget, change the address and search again only if something has changed.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { Base, type SearchField } from "../engine/base.ts";
import { findWidget } from "../engine/widget-commands.ts";
import type { NearbyView } from "./nearby-view.ts";

export interface NearbyAddress {
  /** The address as text. */
  localization: string;
  /**
   * Accepts numbers or text, and `selectLocalization` passes either on to the search fields
   * unconverted.
   */
  latitude: number | string;
  longitude: number | string;
}

/**
 * Adds the two commands to the shared interface, so that their names and arguments are
 * type-checked.
 */
declare module "../../../core/kiv.ts" {
  interface Commands {
    "KIV:widget:selectLocalization": (place: NearbyAddress) => void;
    "KIV:widget:deselectLocalization": () => void;
  }
}

/** Searches near an address that the patient enters, instead of one of the clinic's locations. */
export class AreaLocalization extends Base {
  /**
   * `deselectLocalization` clears these fields together, so no coordinates stay behind without
   * their address.
   */
  readonly targetFilters: readonly SearchField[] = ["localization", "longitude", "latitude"];
  selectedLocalization = "";
  /** True if the user has typed or cleared an address. */
  wasChangedByUser = false;
  /** True if the maps service does not find the typed address. */
  isAddressUnknown = false;
  /**
   * Unset until `fillWidget` has shown the view, so the methods below call it optionally.
   */
  private view: NearbyView | undefined;

  protected initWidget(): void {}

  protected async fillWidget(signal: AbortSignal): Promise<void> {
    const { KIV } = this;
    this.resetWidget();
    const areas = KIV.request("area:entities:new");
    const querystring = this.search.getFiltersToSearch(KIV.widgetUpdater.getIgnoredFields(this));
    // Loads the list and the code of the view at the same time, so the wait is only as long as the
    // slower one.
    const [response, { NearbyView }] = await Promise.all([
      areas.fetch(KIV, { querystring, preventThrowException: true }),
      KIV.retryLoad(() => import("./nearby-view.ts")),
    ]);
    // A newer load may have started during the wait. Stopping here keeps this one from changing
    // fields or the region.
    signal.throwIfAborted();
    // Has to come before the count, or a request without a response could pass for a clinic with
    // fewer than two locations.
    if (response.exception === NO_RESPONSE_EXCEPTION) throw new Error(`No list for ${this.name}`);
    // Switches to the clinic's locations if there are fewer than two, because a search nearby then makes no difference.
    if (areas.length < 2) {
      this.switchWidget(KIV.constants.WIDGET_AREA);
      return;
    }
    const savedFields = this.getWantedFields();
    this.userSelection.restore();
    this.setSearchFields(savedFields);
    this.selectedLocalization = String(savedFields.localization ?? "");
    this.view = new NearbyView(KIV, this);
    this.region.show(this.view);
  }

  override isBlockingSearch(): boolean {
    return this.isAddressUnknown || super.isBlockingSearch();
  }

  /**
   * Returns whether the address has changed. Only the text is compared, so the same text with
   * other coordinates changes nothing.
   */
  selectLocalization({ localization, latitude, longitude }: NearbyAddress): boolean {
    if (localization === this.selectedLocalization) return false;
    this.selectedLocalization = localization;
    this.setSearchFields({ localization, longitude, latitude });
    this.view?.showAddress();
    return true;
  }

  deselectLocalization(): boolean {
    if (!this.selectedLocalization) return false;
    this.selectedLocalization = "";
    this.clearSearchFields(this.targetFilters);
    this.view?.showAddress();
    return true;
  }

  override resetWidget(): void {
    super.resetWidget();
    this.selectedLocalization = "";
    this.isAddressUnknown = false;
    this.region.reset();
  }
}

export function registerNearbyAddressCommands(KIV: Kiv): void {
  // Does nothing if the widget is not found, and spares a new search if the address stays the
  // same.
  const updateAddress = (apply: (widget: AreaLocalization) => boolean) => {
    const widget = findWidget<AreaLocalization>(KIV, KIV.constants.WIDGET_AREA_LOCALIZATION);
    if (widget && apply(widget)) widget.updateQuerystringRouteAndSearchAgain();
  };
  KIV.commands.setHandlers({
    "KIV:widget:selectLocalization": (place) => updateAddress((widget) => widget.selectLocalization(place)),
    "KIV:widget:deselectLocalization": () => updateAddress((widget) => widget.deselectLocalization()),
  });
}
