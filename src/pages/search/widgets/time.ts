import { sortBy } from "underscore";
import type { BaseCollection } from "../../../core/requests/base-records.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import type { VisitFields } from "../../../visit/answers.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { ViewBase } from "../engine/view-base.ts";
import { hoursText, type Workingtimes } from "./working-times.ts";

class TimeView extends ViewBase<Workingtimes> {
  readonly listId = "time_select";
  readonly translation_key = phraseKeys({
    label: "Time Preferences",
    default_compulsory: "As soon as possible",
    default_not_compulsory: "As soon as possible",
    no_model_found: "No Results",
  });

  /** On a day without hours there is nothing to choose, and the search goes on to the days after it. */
  protected textOf = (time: Item) => (time.id ? String(time.get("title")) : t("As soon as possible"));
}

export class Time extends EntityBase<Workingtimes> {
  readonly targetFilters: readonly SearchField[] = ["minTime", "maxTime"];

  protected newCollection = () => this.KIV.request("workingtime:entities:new");

  protected newView = () => new TimeView(this.KIV, this.viewOptions);

  /** Another doctor's morning begins at another time. */
  protected override findWanted<Entry extends Item>(list: BaseCollection<Entry>, wanted: Record<string, unknown>) {
    const [from, to] = [Number(wanted.minTime), Number(wanted.maxTime)];
    const startOf = (time: Entry) => Number(time.get("minTime"));
    const endOf = (time: Entry) => Number(time.get("maxTime"));
    const byLength = sortBy(
      list.filter((time) => Boolean(time.id)),
      (time) => endOf(time) - startOf(time),
    );
    return (
      super.findWanted(list, wanted) ??
      byLength.find((time) => startOf(time) <= from && endOf(time) >= to) ??
      byLength.reverse().find((time) => startOf(time) >= from && endOf(time) <= to)
    );
  }

  protected override nameOf({ minTime, maxTime }: VisitFields): string {
    return hoursText(this.KIV, Number(minTime), Number(maxTime));
  }
}
