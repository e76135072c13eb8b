import type { Kiv } from "../../../core/kiv.ts";
import { sentryAddBreadcrumb } from "../../../core/start/crash-reporter.ts";
import type { Activities, Activity, Typologies, Typology } from "../../../records/catalogue.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { splitByMatches } from "../../../utilities/split-by-matches.ts";
import { getActivityNotice } from "../deferred/activity-notice.ts";
import { contactMe } from "../deferred/contact-me.ts";
import { showNoticesDialog } from "../deferred/notices-dialog.ts";
import type { DropdownItem } from "../dropdown/dropdown.ts";
import type { Item } from "../engine/base.ts";
import { type ListViewOptions, ListWidgetView } from "../engine/list-widget-view.ts";
import { findActivities, groupByServiceGroup, isSynonymRecord, parseActivityQuery } from "./find-activities.ts";

/** Shorter texts do not start a search, because they would match half of the clinic's services. */
const MIN_SEARCH_LENGTH = 3;

interface ActivityViewOptions extends ListViewOptions<Activities> {
  typologies: Typologies;
}

/**
 * Shows one list with the groups of services, then with the services of the selected group. The text filter searches
 * all services and their synonyms.
 */
export class ActivityView extends ListWidgetView<Activities> {
  readonly listId = "typologies_list";
  protected override readonly filtersInDropdown = false;
  readonly translation_key = declareTranslationKeys({
    label: "What to Reserve",
    default_compulsory: "Select",
    default_not_compulsory: "Select",
    no_model_found: "No Results",
  });
  private searchText = "";
  /** The service whose notices were shown in a dialog. */
  private activityShownInDialog: Item | undefined;

  constructor(
    KIV: Kiv,
    override readonly options: ActivityViewOptions,
  ) {
    super(KIV, options);
    options.typologies.on("selected deselected", () => this.updateList());
  }

  private get showsTypologyTitles(): boolean {
    const { KIV } = this;
    return KIV.config.isSettingOn("displayTypologyInSearchWidget") && !KIV.querystring.typologyid;
  }

  protected getItemText = (activity: Item): string => getServiceName(activity.attributes);

  /** Leaves out a notice that the dialog has just shown, unless it comes with a button for a request. */
  protected override getItemNotice(activity: Item): string | undefined {
    const { description, buttonLabel } = getActivityNotice(this.KIV, activity) ?? {};
    const wasShownInDialog = this.activityShownInDialog === activity && description === activity.get("description");
    return wasShownInDialog && !buttonLabel ? undefined : description;
  }

  override data(): Record<string, unknown> {
    const isFirst = !this.KIV.searchObjects?.length;
    return { ...super.data(), label: isFirst ? t("What to Reserve") : t("KIV Multiple More") };
  }

  override onRender(): void {
    super.onRender();
    const { dropdown } = this;
    dropdown?.searchBox.addEventListener("input", () => this.optionTyped());
    dropdown?.el.addEventListener("hotdog-change", (event) => {
      const { action } = (event as CustomEvent<{ action: "opened" | "closed" }>).detail;
      if (action === "closed") this.stopTyping();
      else this.startTyping();
    });
    this.showCaption();
  }

  protected override updateList(): void {
    super.updateList();
    this.showCaption();
  }

  private showCaption(): void {
    const { collection, typologies } = this.options;
    const group = typologies.selected;
    if (collection.selected) this.dropdown?.setCaption(this.getItemText(collection.selected));
    else if (group) this.dropdown?.setCaption(`${t("KIV Select Group")}: ${group.get("typologyTitle")}`);
    // Shows "Select", because a list of search results has no placeholder that the closed list could show.
    else if (this.searchText) this.dropdown?.setCaption(t("Select"));
  }

  protected override createDropdownItems(): DropdownItem[] {
    const query = parseActivityQuery(this.searchText);
    if (query.typology.length >= MIN_SEARCH_LENGTH) return this.createSearchResults();
    const { selected } = this.options.typologies;
    return selected && !this.searchText ? this.createActivityItems(selected) : this.createTypologyItems();
  }

  private createTypologyItems(): DropdownItem[] {
    const { typologies } = this.options;
    return [
      this.createPlaceholderItem(t("Select")),
      ...typologies.map((typology) => ({
        text: String(typology.get("typologyTitle")),
        onSelect: () => this.openTypology(typology),
      })),
    ];
  }

  private createActivityItems(typology: Typology): DropdownItem[] {
    const { collection, typologies } = this.options;
    const isVisibleActivity = (activity: Activity) =>
      String(activity.get("typologyid")) === String(typology.id) && (activity.selected || !isSynonymRecord(activity));
    return [
      typologies.length > 1
        ? { ...this.createPlaceholderItem(t("Search Other Groups")), isPrompt: false, isBackLink: true }
        : this.createPlaceholderItem(t("Select")),
      ...collection.filter(isVisibleActivity).map((activity) => ({
        ...this.createDropdownItem(activity),
        text: this.showsTypologyTitles ? this.getItemText(activity) : String(activity.get("activityTitle")),
      })),
    ];
  }

  private createSearchResults(): DropdownItem[] {
    const query = parseActivityQuery(this.searchText);
    const foundActivities = findActivities(this.options.collection, query);
    return [...groupByServiceGroup(foundActivities)].flatMap(([title, activities]) => [
      { text: title, isHeading: true },
      ...activities.map(({ activity, synonyms }) => ({
        ...super.createDropdownItem(activity),
        text: String(activity.get("activityTitle")),
        subtitle: synonyms.flatMap((name, index) => [
          ...(index > 0 ? [{ text: ", " }] : []),
          ...splitByMatches(name, query.activity || query.typology),
        ]),
      })),
    ]);
  }

  /** Creates the item that clears the selection. In a list of services, it returns to the groups. */
  private createPlaceholderItem(text: string): DropdownItem {
    return {
      text,
      isPlaceholder: true,
      isPrompt: true,
      onSelect: () => {
        const returnsToTypologies = this.options.typologies.length > 1 && this.options.typologies.selected;
        this.deselect();
        if (returnsToTypologies) this.dropdown?.open();
      },
    };
  }

  private openTypology(typology: Typology): void {
    this.KIV.execute("KIV:widget:selectTypology", typology);
    this.dropdown?.open();
  }

  protected override select(activity: Item): void {
    const { KIV } = this;
    KIV.searchAppLayout?.typologyActivityRegion.el.classList.remove("focused_textbox_container");
    if (this.searchText) {
      this.reportSearch({
        input_search: this.searchText,
        activityTitleSelected: activity.get("activityTitle"),
        activityidSelected: activity.id,
        response: true,
      });
    }
    super.select(activity);
    this.activityShownInDialog = showNoticesDialog(KIV, activity) ? activity : undefined;
    if (this.activityShownInDialog) this.updateSelectionDetails();
  }

  protected override deselect(): void {
    if (this.options.typologies.length > 1) this.KIV.execute("KIV:widget:deselectTypology");
    else super.deselect();
  }

  protected override clear(): void {
    this.KIV.execute("KIV:widget:deselectTypology");
    this.focus();
  }

  /**
   * Updates the search results after every change of the text, for example after pasting. If the text is empty, also
   * deselects the group and the service.
   */
  optionTyped(): void {
    const { dropdown, KIV } = this;
    if (!dropdown) return;
    this.searchText = dropdown.searchBox.value;
    if (!this.searchText.trim()) {
      this.searchText = "";
      KIV.execute("KIV:widget:deselectTypology");
    }
    const items = this.createDropdownItems();
    dropdown.setItems(items);
    this.showCaption();
    if (items.length === 0) this.reportSearch({ input_search: this.searchText, response: false });
  }

  /**
   * Writes the selected group into the search field, so that the patient searches only this group. Some clinics turn
   * this on.
   */
  private startTyping(): void {
    const { dropdown, options } = this;
    const group = options.typologies.selected?.get("typologyTitle");
    if (dropdown && this.showsTypologyTitles && this.canLeaveTypology()) dropdown.searchBox.value = `${group}: `;
  }

  private stopTyping(): void {
    if (this.dropdown) this.dropdown.searchBox.value = "";
    if (this.searchText) {
      // Clears the text only after the selection that closed the list has been handled, because the selection still
      // needs the text.
      queueMicrotask(() => {
        this.searchText = "";
        this.updateList();
      });
    }
  }

  private reportSearch(data: Record<string, unknown>): void {
    const category = this.KIV.constants.SENTRY_INFO_TYPOLOGY_ACTIVITY_FILTER;
    sentryAddBreadcrumb(this.KIV, { category, data, level: "info" });
  }

  /* The clinic's notice about the selected service, with a button that starts a deferred request */

  protected override updateSelectionDetails(): void {
    super.updateSelectionDetails();
    const { KIV, options } = this;
    const { selected } = options.collection;
    this.find(".clear-hotdog")?.classList.toggle("qv-hide", !selected && !this.canLeaveTypology());
    const label = selected && getActivityNotice(KIV, selected)?.buttonLabel;
    if (!selected || !label) return;
    const button = document.createElement("button");
    button.type = "button";
    button.id = "contact_me-btn";
    button.className = "qv-button qv-button--primary";
    button.textContent = label;
    button.addEventListener("click", () => contactMe(KIV, selected));
    this.find(".js-notice .qv-alert")?.append(button);
  }

  private canLeaveTypology(): boolean {
    const { typologies } = this.options;
    return typologies.length > 1 && typologies.selected !== undefined;
  }
}
