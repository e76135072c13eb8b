/*
 * Connects the list of resources to the search. The entity requests the collection, creates the
 * view and decides whether a selection must wait for a check of availability. The view turns each
 * item into a name and an optional notice.
 */
import type { Resources } from "../../../records/catalogue.ts";
import { declareTranslationKeys } from "../../../translations/translator.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { ListWidgetView } from "../engine/list-widget-view.ts";
import { shouldCheckSlots } from "./slot-check.ts";

interface StaffNotice {
  description?: string;
}

class ResourceView extends ListWidgetView<Resources> {
  readonly listId = "resource_select";
  readonly translation_key = declareTranslationKeys({
    label: "Which Person",
    label_one: "Kiv One Resource",
    default_compulsory: "Please select the resource",
    default_not_compulsory: "Select All Resources",
    no_model_found: "No Results",
  });

  protected getItemText = (resource: Item) => String(resource.get("resourceName") ?? "");

  /** Returns the clinic's internal notice for staff. Patients only see the public notice. */
  protected override getItemNotice(resource: Item): string | undefined {
    // Reads only the first staff notice. A missing field or an empty list leaves `staffNotice`
    // undefined.
    const [staffNotice] = (resource.get("operator_notices") as StaffNotice[] | undefined) ?? [];
    // Staff also get the public notice if theirs has no description. An empty text ends as
    // undefined, so callers see one value for "no notice".
    return (this.KIV.isAdminLoggedIn() && staffNotice?.description) || (resource.get("notice") as string) || undefined;
  }
}

export class Resource extends EntityBase<Resources> {
  readonly targetFilters: readonly SearchField[] = ["resourceid", "resourceName"];

  protected createCollection = () => this.KIV.request("resource:entities:new");

  protected createView = () => new ResourceView(this.KIV, this.viewOptions);

  /**
   * Returns a message if the selected doctor was lost. The other widgets return none: a video appointment, for example,
   * needs no location.
   */
  override getLostSelectionMessage = () => this.getUnavailableMessage();

  /**
   * Returns true at once if no check is needed, for example with `checkAvailabilityType` 2.
   * Otherwise the answer comes from `checkAvailabilities`.
   */
  override beforeUserSelect(resource: Item, signal: AbortSignal): boolean | Promise<boolean> {
    return !shouldCheckSlots(this.KIV) || this.checkAvailabilities(resource, signal);
  }
}
