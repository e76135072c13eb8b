/*
 * Gives the availability search its places on the page: a view with one region per fixed element
 * id, and a link for changing the search that is shown and hidden through KIV.TM.
 */
import type { Kiv } from "../../core/kiv.ts";
import { Region, View } from "../../screen/index.ts";
import { SearchAlertRegion } from "./alert-region.ts";

export class SearchAvailabilitiesLayout extends View {
  readonly multipleSearchRegion = new Region("#multiple_search_region");
  readonly insuranceRegion = new Region("#insurance_widget-region");
  readonly provinceRegion = new Region("#province_widget-region");
  readonly typologyActivityRegion = new Region("#typology_activity_widget-region");
  readonly areaRegion = new Region("#area_widget-region");
  readonly areaLoadingRegion = new Region("#area_loading_widget-region");
  readonly resourceRegion = new Region("#resource_widget-region");
  readonly resourceLoadingRegion = new Region("#resource_loading_widget-region");
  readonly dateRegion = new Region("#date_widget-region");
  readonly timeRegion = new Region("#time_widget-region");
  /**
   * Unlike the plain regions, this one fades its notice in and, unless the notice is of type
   * danger, closes it after five seconds.
   */
  readonly searchAlertRegion = new SearchAlertRegion("#search_alert-region");

  constructor(protected readonly KIV: Kiv) {
    super();
  }

  showChangeSearch(): void {
    this.KIV.TM.show(this.find("#change_search_link"));
  }

  hideChangeSearch(): void {
    this.KIV.TM.hide(this.find("#change_search_link"));
  }
}
