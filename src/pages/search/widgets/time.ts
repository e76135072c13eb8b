/*
 * Offers ranges of hours as a search criterion, stored as `minTime` and `maxTime`. The view names
 * the items, while the entity maps wanted hours to an item of the current list, even if that list
 * has no range with exactly these hours.
 */
import { sortBy } from "underscore";
import type { BaseCollection } from "../../../core/requests/base-records.ts";
import type { CriteriaFields } from "../../../scheduling/criteria.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { ListWidgetView } from "../engine/list-widget-view.ts";
import { formatHoursRange, type Workingtimes } from "./working-times.ts";

class TimeView extends ListWidgetView<Workingtimes> {
  readonly listId = "time_select";
  readonly translation_key = declareTranslationKeys({
    label: "Time Preferences",
    default_compulsory: "As soon as possible",
    default_not_compulsory: "As soon as possible",
    no_model_found: "No Results",
  });

  /**
   * The item without hours is called "As soon as possible", because the search continues on the following days if the
   * doctor does not work on this day.
   */
  protected getItemText = (time: Item) => (time.id ? String(time.get("title")) : t("As soon as possible"));
}

export class Time extends EntityBase<Workingtimes> {
  readonly targetFilters: readonly SearchField[] = ["minTime", "maxTime"];

  protected createCollection = () => this.KIV.request("workingtime:entities:new");

  protected createView = () => new TimeView(this.KIV, this.viewOptions);

  /** Finds the closest hours, because the morning of another doctor may start at another time. */
  protected override findItem<Entry extends Item>(list: BaseCollection<Entry>, wantedFields: Record<string, unknown>) {
    const [wantedStart, wantedEnd] = [Number(wantedFields.minTime), Number(wantedFields.maxTime)];
    const getStart = (time: Entry) => Number(time.get("minTime"));
    const getEnd = (time: Entry) => Number(time.get("maxTime"));
    // The item without hours is left out, because its empty fields would turn into a range from 0
    // to 0.
    const sortedByLength = sortBy(
      list.filter((time) => Boolean(time.id)),
      (time) => getEnd(time) - getStart(time),
    );
    // After the normal match fails, prefers the shortest range that contains the wanted hours,
    // then the longest range inside them. For 480 to 720, a range of 450 to 780 wins over 420 to
    // 1080. If none contains them, 480 to 600 wins over 600 to 660. Missing hours become NaN,
    // which fails every comparison, so these two steps then find nothing.
    return (
      super.findItem(list, wantedFields) ??
      sortedByLength.find((time) => getStart(time) <= wantedStart && getEnd(time) >= wantedEnd) ??
      sortedByLength.reverse().find((time) => getStart(time) >= wantedStart && getEnd(time) <= wantedEnd)
    );
  }

  /**
   * Builds the title from the criteria alone, so it needs no item from the list.
   */
  protected override getFieldsTitle({ minTime, maxTime }: CriteriaFields): string {
    return formatHoursRange(this.KIV, Number(minTime), Number(maxTime));
  }
}
