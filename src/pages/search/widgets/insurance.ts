/*
 * Offers the insurances as a dropdown and derives from the selected one how the search may go on.
 * After loading, a selection may come from the base class or, failing that, from the rules for a
 * search with a prescription. Each change of the selection also renews
 * KIV.insuranceDeferredSelected, which holds the request details when the clinic arranges the
 * appointments itself. An insurance that cannot be booked hides the widgets and blocks the search
 * as long as there are no search objects.
 */
import type { Insurance as InsuranceRecord, Insurances } from "../../../records/catalogue.ts";
import { isForAccountHolder } from "../../../scheduling/booking-draft.ts";
import {
  findInsuranceForPrescription,
  getLastInsurance,
  hasInsuranceCriterion,
  isSearchWithPrescription,
} from "../../../scheduling/search-insurance.ts";
import { declareTranslationKeys } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { DropdownItem } from "../dropdown/dropdown.ts";
import type { Item, SearchField } from "../engine/base.ts";
import { EntityBase } from "../engine/entity-base.ts";
import { ListWidgetView } from "../engine/list-widget-view.ts";
import { WIDGET_NAMES, type WidgetName } from "../widget-rules.ts";

interface InsuranceNoticesField {
  insurance?: { description?: string }[];
}

/**
 * Takes the description of the first insurance notice. The result is undefined if any part of that
 * path is missing.
 */
const getInsuranceNotice = (insurance: Item) =>
  (insurance.get("notices") as InsuranceNoticesField | undefined)?.insurance?.[0]?.description;
const acceptsDeferredRequests = (insurance: Item) => !empty(insurance.get("app_request_enable"));

/** True if the clinic arranges the appointments for this insurance. There are no free slots, not even for staff. */
export const isRequestOnlyInsurance = (insurance: Item): boolean =>
  acceptsDeferredRequests(insurance) && !empty(getInsuranceNotice(insurance));

/** True if the insurance cannot be booked online. The patient only sees the reason. */
const isNotBookable = (insurance: Item) =>
  !empty(insurance.get("IsHidden")) && !empty(insurance.get("showNotices")) && !acceptsDeferredRequests(insurance);

class InsuranceView extends ListWidgetView<Insurances> {
  readonly listId = "insurance_select";
  readonly translation_key = declareTranslationKeys({
    label: "Which insurances?",
    default_compulsory: "Select Insurance",
    default_not_compulsory: "Select an insurance",
    no_model_found: "No Results",
  });

  protected getItemText = (insurance: Item) => String(insurance.get("insurance_title") ?? "");

  /** Shows an insurance from the URL as text, because it applies to every search and the patient cannot change it. */
  protected override get onlyItem(): Item | undefined {
    const { KIV, options } = this;
    // Both conditions are needed: a single loaded insurance without a criterion in the URL is left
    // to the rule of the base class.
    const isFromUrl = options.collection.length === 1 && hasInsuranceCriterion(KIV.querystring);
    return isFromUrl ? options.collection.at(0) : super.onlyItem;
  }

  protected override getItemNotice(insurance: Item) {
    // Insurances that accept deferred requests get no notice in the list; their description goes
    // into insuranceDeferredSelected when they are selected.
    return acceptsDeferredRequests(insurance) ? undefined : getInsuranceNotice(insurance);
  }

  protected override createDropdownItems(): DropdownItem[] {
    const { KIV } = this;
    // When the URL already narrows the search to certain tags, the list stays flat even if
    // grouping is configured.
    const isGrouped =
      !empty(KIV.config.getInstanceConfig("insurancesGroupedByTags")) && !KIV.querystring.insurance_tags;
    return isGrouped ? this.createGroupedItems() : super.createDropdownItems();
  }

  private createGroupedItems(): DropdownItem[] {
    // Keeps the first item of the flat list so that it stays above all headings.
    const [placeholder] = super.createDropdownItems();
    const groups: Record<string, InsuranceRecord[]> = {};
    for (const insurance of this.options.collection) {
      const tags = insurance.get("tags");
      // An insurance with the tags "A" and "B" is listed under both headings. Insurances without
      // tags share one group of their own.
      for (const tag of Array.isArray(tags) && tags.length ? tags : [""]) {
        groups[tag] = [...(groups[tag] ?? []), insurance];
      }
    }
    // Object.entries returns integer-like keys first, in ascending order, and the others in order
    // of insertion. With the tags "B", "10" and "2", the headings are 2, 10, B.
    const items = Object.entries(groups).flatMap(([text, insurances]) => [
      { text, isHeading: true },
      ...insurances.map((insurance) => this.createDropdownItem(insurance)),
    ]);
    return placeholder ? [placeholder, ...items] : items;
  }
}

export class Insurance extends EntityBase<Insurances> {
  readonly targetFilters: readonly SearchField[] = ["insuranceid", "insurance_title"];

  /**
   * Once true, it stays true in this class, so a later reload does not bring back an insurance for
   * the prescription that the user has removed.
   */
  private wasClearedByUser = false;
  /** The insurance that the app has selected for a prescription. */
  private prescriptionInsurance: Item | undefined;

  protected createCollection = () => this.KIV.request("insurance:entities:new");

  protected createView = () => new InsuranceView(this.KIV, this.viewOptions);

  protected override initWidget(): void {
    // Selects the only insurance automatically if an insurance is compulsory. Otherwise the patient may have none.
    this.oneItemAutomaticSelectionEnabled = this.is_compulsory;
    super.initWidget();
  }

  protected override getCustomParamsToSearch(): Record<string, unknown> {
    return this.KIV.SearchApp.entity === "resource" ? { insurance_showResources: 1 } : {};
  }

  protected override selectAfterLoading(): void {
    // The base class selects first, and the prescription is considered if that leaves nothing
    // selected. The deferred details are cleared here just for the case without a selection,
    // because select() has already set them otherwise.
    super.selectAfterLoading();
    if (!this.collection.selected) this.selectForPrescription();
    if (!this.collection.selected) this.KIV.insuranceDeferredSelected = null;
  }

  /** The account holder's last insurance. Undefined if the search is for another patient. */
  private get lastInsuranceId() {
    return isForAccountHolder(this.KIV, this.search.get("userid")) ? getLastInsurance(this.KIV) : undefined;
  }

  private selectForPrescription(): void {
    const { KIV, search, collection, lastInsuranceId } = this;
    // An empty insurance in the URL means that the patient wants none.
    if (
      this.wasClearedByUser ||
      search.originalQuery.insuranceid === "" ||
      !isSearchWithPrescription(KIV, search.attributes)
    )
      return;
    const suggested = findInsuranceForPrescription(
      collection.models,
      (insurance) => !empty(insurance.get("prescription_code_enabled")),
      (insurance) => String(insurance.id) === String(lastInsuranceId),
    );
    if (suggested) this.select(suggested);
    // Stored even if nothing was found, so that an insurance from an earlier load is no longer
    // taken for the app's choice.
    this.prescriptionInsurance = suggested;
  }

  override clearPrescriptionInsurance(): void {
    // Compares the objects themselves: if the user has since picked another insurance, that choice
    // is kept.
    if (!this.prescriptionInsurance || this.prescriptionInsurance !== this.collection.selected) return;
    this.emptyWidget();
    // After emptying, the search falls back to the account holder's last insurance, or to
    // undefined when the search is for another patient.
    this.setSearchFields({ insuranceid: this.lastInsuranceId });
  }

  override select(insurance: Item, byUser = false): boolean {
    const { KIV } = this;
    const isChanged = super.select(insurance, byUser);
    if (!isChanged) return false;
    // Clears the details of the previous insurance first, because the branches below do not all
    // set new ones.
    KIV.insuranceDeferredSelected = null;
    if (isNotBookable(insurance)) {
      if (KIV.searchObjects?.length) KIV.execute("KIV:alert", { type: "danger", msg: "" });
      return true;
    }
    // An insurance that gets here may still have free slots; it counts as request-only if it
    // accepts requests and has a notice. Staff get no deferred details and keep the normal search.
    if (isRequestOnlyInsurance(insurance) && !KIV.isAdminLoggedIn()) {
      KIV.insuranceDeferredSelected = {
        app_request_enable: insurance.get("app_request_enable"),
        app_request_email: insurance.get("app_request_email"),
        app_request_url: insurance.get("app_request_url"),
        show_summary_page: insurance.get("show_summary_page"),
        description: getInsuranceNotice(insurance) ?? "",
      };
    }
    return true;
  }

  override deselect(byUser = false): boolean {
    // Remembers the user's wish before the base class answers, so it counts even if there was
    // nothing to deselect.
    this.wasClearedByUser ||= byUser;
    const isChanged = super.deselect(byUser);
    if (isChanged) this.KIV.insuranceDeferredSelected = null;
    return isChanged;
  }

  private get isSelectedNotBookable(): boolean {
    const { selected } = this.collection;
    // Existing search objects lift the restriction: the widgets stay visible and this check does
    // not block the search.
    return selected !== undefined && isNotBookable(selected) && !this.KIV.searchObjects?.length;
  }

  override getHiddenWidgets(): readonly WidgetName[] {
    return this.isSelectedNotBookable ? WIDGET_NAMES : [];
  }

  override isBlockingSearch(): boolean {
    return super.isBlockingSearch() || this.isSelectedNotBookable;
  }
}
