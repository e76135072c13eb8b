/*
 * Offers the clinic's locations as a list and, if allowed, a search near an address as an extra
 * item. The view builds the items and closes old warnings, while the widget supplies the
 * collection and decides what happens after loading. It can hand over to `AreaLocalization`, which
 * hands back when there are fewer than two locations.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { Area as AreaRecord } from "../../../records/catalogue.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { upperCaseFirstLetterEveryWord } from "../../../utilities/text.ts";
import type { DropdownItem } from "../dropdown/dropdown.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase, type ItemCollection } from "../engine/entity-base.ts";
import { type ListViewOptions, ListWidgetView } from "../engine/list-widget-view.ts";
import { shouldCheckSlots } from "./slot-check.ts";

interface AreaViewOptions extends ListViewOptions {
  /** True if the patient can search near an address instead. */
  switch_enabled: boolean;
}

class AreaView extends ListWidgetView {
  readonly listId = "area_select";
  readonly translation_key = declareTranslationKeys({
    label: "Where to Reserve",
    label_one: "Kiv One Location",
    default_compulsory: "Select an Area",
    default_not_compulsory: "Select the Area",
    no_model_found: "No Results",
  });

  /**
   * Redeclares the options with their narrower type, so that `createDropdownItems` can read
   * `switch_enabled`.
   */
  constructor(
    KIV: Kiv,
    override readonly options: AreaViewOptions,
  ) {
    super(KIV, options);
  }

  /**
   * Adds the city to tell locations apart: the title `Centre` with the city `VERONA` becomes
   * `Centre - Verona`. Without a city, the title stands alone.
   */
  protected getItemText(item: Item): string {
    const area = item as AreaRecord;
    const city = area.get("city");
    const title = area.getFormattedAreaTitle();
    return empty(city) ? title : `${title} - ${upperCaseFirstLetterEveryWord(city)}`;
  }

  /**
   * Puts the nearby search second, because the placeholder has to stay first. Without a
   * placeholder the list stays as it is.
   */
  protected override createDropdownItems(): DropdownItem[] {
    const items = super.createDropdownItems();
    const [placeholder, ...areas] = items;
    if (!placeholder || !this.options.switch_enabled) return items;
    const nearbyItem: DropdownItem = {
      text: t("Kiv Criteria Custom Location"),
      icon: "map-marker",
      onSelect: () => {
        this.KIV.execute("KIV:clearAlert");
        this.KIV.execute("KIV:widget:switch", this.options.widget_kind, "AreaLocalization");
      },
    };
    return [placeholder, nearbyItem, ...areas];
  }

  /** Closes a warning about the previous location. */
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

  /**
   * The two creators are arrow fields, which are set only after the base constructor has finished,
   * so that constructor cannot call them.
   */
  protected createCollection = () => this.KIV.request("area:entities:new") as unknown as ItemCollection;

  /**
   * Reads `switch_enabled` when the view is created, not when the widget is.
   */
  protected createView = () => new AreaView(this.KIV, { ...this.viewOptions, switch_enabled: this.switch_enabled });

  /**
   * Switches back to the search near the patient's address when there are several locations again. While there is only
   * one location, the app shows the list of locations instead.
   */
  protected override selectAfterLoading(): void {
    const { userSelection, collection, switch_enabled } = this;
    // The saved address outlasts a service that has a single location, so it can be used again
    // later.
    const hasSavedAddress = switch_enabled && userSelection.isReplaced && !realEmpty(userSelection.fields.localization);
    // Must match the limit in `AreaLocalization`, which switches back here below two locations. If
    // this accepted a single one, the two widgets would keep switching to each other.
    if (hasSavedAddress && collection.length > 1) this.switchWidget("AreaLocalization");
    else super.selectAfterLoading();
  }

  /**
   * Allows the selection at once if no check is needed. Otherwise the result of the availability
   * check decides, which may come later as a promise.
   */
  override beforeUserSelect(area: Item, signal: AbortSignal): boolean | Promise<boolean> {
    return !shouldCheckSlots(this.KIV) || this.checkAvailabilities(area, signal);
  }
}
