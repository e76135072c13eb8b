/*
 * Offers provinces as a search criterion. The entity requests a new collection and builds the view
 * on it, and the view labels each item with its `province` field, the same field that the entity
 * declares as its search target.
 */
import type { Provinces } from "../../../records/catalogue.ts";
import { declareTranslationKeys } from "../../../translations/translator.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { ListWidgetView } from "../engine/list-widget-view.ts";

class ProvinceView extends ListWidgetView<Provinces> {
  readonly listId = "province_select";
  readonly translation_key = declareTranslationKeys({
    label: "Province",
    default_compulsory: "Select Province",
    default_not_compulsory: "Select Province",
    no_model_found: "No Results",
  });

  /**
   * An item without a province gets an empty text instead of the word "undefined".
   */
  protected getItemText = (province: Item) => String(province.get("province") ?? "");
}

export class Province extends EntityBase<Provinces> {
  readonly targetFilters: readonly SearchField[] = ["province"];

  protected createCollection = () => this.KIV.request("province:entities:new");

  protected createView = () => new ProvinceView(this.KIV, this.viewOptions);
}
