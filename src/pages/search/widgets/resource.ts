import { phraseKeys } from "../../../phrases/translator.ts";
import type { Resources } from "../../../records/catalogue.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { ViewBase } from "../engine/view-base.ts";
import { checksFreeTimes } from "./free-times-check.ts";

interface OperatorNotice {
  description?: string;
}

class ResourceView extends ViewBase<Resources> {
  readonly listId = "resource_select";
  readonly translation_key = phraseKeys({
    label: "Which Person",
    label_one: "Kiv One Resource",
    default_compulsory: "Please select the resource",
    default_not_compulsory: "Select All Resources",
    no_model_found: "No Results",
  });

  protected textOf = (resource: Item) => String(resource.get("resourceName") ?? "");

  /** The front desk has remarks of its own, which patients never see. */
  protected override noticeOf(resource: Item): string | undefined {
    const [first] = (resource.get("operator_notices") as OperatorNotice[] | undefined) ?? [];
    return (this.KIV.isAdminLoggedIn() && first?.description) || (resource.get("notice") as string) || undefined;
  }
}

export class Resource extends EntityBase<Resources> {
  readonly targetFilters: readonly SearchField[] = ["resourceid", "resourceName"];

  protected newCollection = () => this.KIV.request("resource:entities:new");

  protected newView = () => new ResourceView(this.KIV, this.viewOptions);

  /** A visit at a distance has no place that anybody would miss, but whoever has chosen a doctor expects that one. */
  override lostAnswer = () => this.missedAnswer();

  override beforeUserSelect(resource: Item, signal: AbortSignal): boolean | Promise<boolean> {
    return !checksFreeTimes(this.KIV) || this.checkAvailabilities(resource, signal);
  }
}
