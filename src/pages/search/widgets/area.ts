import type { Kiv } from "../../../core/kiv.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import type { Area as AreaRecord } from "../../../records/catalogue.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { upperCaseFirstLetterEveryWord } from "../../../utilities/text.ts";
import type { Entry } from "../dropdown/dropdown.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase, type List } from "../engine/entity-base.ts";
import { type ListViewOptions, ViewBase } from "../engine/view-base.ts";
import { checksFreeTimes } from "./free-times-check.ts";

interface AreaViewOptions extends ListViewOptions {
  /** The patient may search near a place of his own instead. */
  switch_enabled: boolean;
}

class AreaView extends ViewBase {
  readonly listId = "area_select";
  readonly translation_key = phraseKeys({
    label: "Where to Reserve",
    label_one: "Kiv One Location",
    default_compulsory: "Select an Area",
    default_not_compulsory: "Select the Area",
    no_model_found: "No Results",
  });

  constructor(
    KIV: Kiv,
    override readonly options: AreaViewOptions,
  ) {
    super(KIV, options);
  }

  protected textOf(item: Item): string {
    const area = item as AreaRecord;
    const city = area.get("city");
    const title = area.getFormattedAreaTitle();
    return empty(city) ? title : `${title} - ${upperCaseFirstLetterEveryWord(city)}`;
  }

  protected override entries(): Entry[] {
    const entries = super.entries();
    const [placeholder, ...areas] = entries;
    if (!placeholder || !this.options.switch_enabled) return entries;
    const nearBy: Entry = {
      text: t("Kiv Criteria Custom Location"),
      icon: "map-marker",
      choose: () => {
        this.KIV.execute("KIV:clearAlert");
        this.KIV.execute("KIV:widget:switch", this.options.widget_kind, "AreaLocalization");
      },
    };
    return [placeholder, nearBy, ...areas];
  }

  /** The last warning was about another place. */
  protected override select(item: Item): void {
    this.KIV.execute("KIV:clearAlert");
    super.select(item);
  }

  protected override deselect(): void {
    this.KIV.execute("KIV:clearAlert");
    super.deselect();
  }
}

export class Area extends EntityBase {
  readonly targetFilters: readonly SearchField[] = ["areaid", "areaTitle"];

  protected newCollection = () => this.KIV.request("area:entities:new") as unknown as List;

  protected newView = () => new AreaView(this.KIV, { ...this.viewOptions, switch_enabled: this.switch_enabled });

  /** An address that meant nothing where there was one place only. */
  protected override chooseAfterFill(): void {
    const { own, collection, switch_enabled } = this;
    const isNearBy = switch_enabled && own.isReplaced && !realEmpty(own.fields.localization);
    if (isNearBy && collection.length > 1) this.switchWidget("AreaLocalization");
    else super.chooseAfterFill();
  }

  override beforeUserSelect(area: Item, signal: AbortSignal): boolean | Promise<boolean> {
    return !checksFreeTimes(this.KIV) || this.checkAvailabilities(area, signal);
  }
}
