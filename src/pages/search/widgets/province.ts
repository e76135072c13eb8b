import { phraseKeys } from "../../../phrases/translator.ts";
import type { Provinces } from "../../../records/catalogue.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { ViewBase } from "../engine/view-base.ts";

class ProvinceView extends ViewBase<Provinces> {
  readonly listId = "province_select";
  readonly translation_key = phraseKeys({
    label: "Province",
    default_compulsory: "Select Province",
    default_not_compulsory: "Select Province",
    no_model_found: "No Results",
  });

  protected textOf = (province: Item) => String(province.get("province") ?? "");
}

export class Province extends EntityBase<Provinces> {
  readonly targetFilters: readonly SearchField[] = ["province"];

  protected newCollection = () => this.KIV.request("province:entities:new");

  protected newView = () => new ProvinceView(this.KIV, this.viewOptions);
}
