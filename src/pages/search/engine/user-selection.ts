import type { Kiv } from "../../../core/kiv.ts";
import { getBookingDraft, updateBookingDraftCriteria } from "../../../scheduling/booking-draft.ts";
import type { BookingDraftCriterion, CriteriaFields, CriteriaGroupName } from "../../../scheduling/criteria.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import type { WidgetName } from "../widget-rules.ts";
import type { Base } from "./base.ts";

/**
 * The criteria of the booking draft in which the widgets save their selections. The service is missing, because its
 * selection is not restored.
 */
const DRAFT_NAMES_BY_WIDGET: Partial<Record<WidgetName, CriteriaGroupName>> = {
  Insurance: "insurance",
  Area: "location",
  AreaLocalization: "location",
  Resource: "doctor",
  Date: "day",
  Time: "hours",
};

/**
 * The user's selection in one widget. The selection stays saved when other selections make it unavailable. The search
 * then continues without it, and restores it as soon as possible.
 *
 * | the widget | the search uses | the saved user selection |
 * |---|---|---|
 * | lists the selected item | that item | stays |
 * | has a single other item, or similar hours | that other item | stays |
 * | has several other items, or is hidden | nothing | stays |
 * | gets a new selection by the user | the new item | becomes the new item |
 */
export class UserSelection {
  constructor(
    private readonly KIV: Kiv,
    private readonly widget: Base,
  ) {}

  private get criterionName(): CriteriaGroupName | undefined {
    return this.widget.isPreFilteredWidget() ? undefined : DRAFT_NAMES_BY_WIDGET[this.widget.name];
  }

  private get savedCriterion(): BookingDraftCriterion | undefined {
    return this.criterionName && getBookingDraft(this.KIV, "criteria")?.[this.criterionName];
  }

  /** True if the search uses another value than the user's selection, or none. */
  get isReplaced(): boolean {
    return Boolean(this.savedCriterion?.isPrefilled);
  }

  get fields(): CriteriaFields {
    return this.savedCriterion?.userChoice ?? {};
  }

  save(fields: CriteriaFields): void {
    this.saveToDraft("choose", fields);
  }

  replace(
    fields: CriteriaFields = {},
    userFields: CriteriaFields = this.getSearchFields(this.widget.targetFilters),
  ): void {
    if (!this.isReplaced) this.save(userFields);
    this.saveToDraft("prefill", fields);
  }

  restore(): void {
    const { KIV, criterionName, isReplaced } = this;
    if (criterionName && isReplaced) updateBookingDraftCriteria(KIV, { type: "restore", group: criterionName });
  }

  private getSearchFields = (names: Base["targetFilters"]): CriteriaFields =>
    pickKeys(this.KIV.searchObject?.attributes, names);

  /**
   * Saves a selection in the booking draft. A location is saved together with the province or region of the search,
   * even if a link has set the province.
   */
  private saveToDraft(type: "choose" | "prefill", fields: CriteriaFields): void {
    const { KIV, criterionName } = this;
    const region = criterionName === "location" ? this.getSearchFields(["province", "region"]) : {};
    if (criterionName)
      updateBookingDraftCriteria(KIV, { type, group: criterionName, fields: { ...region, ...fields } });
  }
}
