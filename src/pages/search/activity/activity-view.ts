import type { Kiv } from "../../../core/kiv.ts";
import { sentryAddBreadcrumb } from "../../../core/start/crash-reporter.ts";
import type { Activities, Activity, Typologies, Typology } from "../../../records/catalogue.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { splitByMatches } from "../../../utilities/split-by-matches.ts";
import { activityNotice } from "../deferred/activity-notice.ts";
import { contactMe } from "../deferred/contact-me.ts";
import { showNoticesDialog } from "../deferred/notices-dialog.ts";
import type { DropdownItem } from "../dropdown/dropdown.ts";
import type { Item } from "../engine/base.ts";
import { type ListViewOptions, ListWidgetView } from "../engine/list-widget-view.ts";
import { findActivities, groupByTypology, isSynonymRecord, parseActivityQuery } from "./find-activities.ts";

/** A shorter text would match half of the clinic's services. */
const MIN_SEARCH_LENGTH = 3;

interface ActivityViewOptions extends ListViewOptions<Activities> {
  typologies: Typologies;
}

/**
 * Shows one list with the groups of services, then with the services of the selected group. The text filter always
 * searches all services and their synonyms.
 */
export class ActivityView extends ListWidgetView<Activities> {
  readonly listId = "typologies_list";
  protected override readonly filtersItself = false;
  readonly translation_key = declareTranslationKeys({
    label: "What to Reserve",
    default_compulsory: "Select",
    default_not_compulsory: "Select",
    no_model_found: "No Results",
  });
  /** The text that the patient has typed into the search field. */
  private typed = "";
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
    const { description, button } = activityNotice(this.KIV, activity) ?? {};
    const wasShownInDialog = this.activityShownInDialog === activity && description === activity.get("description");
    return wasShownInDialog && !button ? undefined : description;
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
    // Search results have no placeholder that the closed list could show.
    else if (this.typed) this.dropdown?.setCaption(t("Select"));
  }

  /* The items of the list */

  protected override entries(): DropdownItem[] {
    const text = parseActivityQuery(this.typed);
    if (text.typology.length >= MIN_SEARCH_LENGTH) return this.createSearchResults();
    const { selected } = this.options.typologies;
    return selected && !this.typed ? this.createActivityItems(selected) : this.createTypologyItems();
  }

  private createTypologyItems(): DropdownItem[] {
    const { typologies } = this.options;
    return [
      this.placeholder(t("Select")),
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
        ? { ...this.placeholder(t("Search Other Groups")), isPrompt: false, isBackLink: true }
        : this.placeholder(t("Select")),
      ...collection.filter(isVisibleActivity).map((activity) => ({
        ...this.createDropdownItem(activity),
        text: this.showsTypologyTitles ? this.getItemText(activity) : String(activity.get("activityTitle")),
      })),
    ];
  }

  private createSearchResults(): DropdownItem[] {
    const text = parseActivityQuery(this.typed);
    const foundActivities = findActivities(this.options.collection, text);
    return [...groupByTypology(foundActivities)].flatMap(([title, activities]) => [
      { text: title, isHeading: true },
      ...activities.map(({ activity, synonyms }) => ({
        ...super.createDropdownItem(activity),
        text: String(activity.get("activityTitle")),
        subtitle: synonyms.flatMap((name, index) => [
          ...(index > 0 ? [{ text: ", " }] : []),
          ...splitByMatches(name, text.activity || text.typology),
        ]),
      })),
    ]);
  }

  /** Creates the item that clears the selection. In a list of services, it returns to the groups. */
  private placeholder(text: string): DropdownItem {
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

  /* User actions */

  private openTypology(typology: Typology): void {
    this.KIV.execute("KIV:widget:selectTypology", typology);
    this.dropdown?.open();
  }

  protected override select(activity: Item): void {
    const { KIV } = this;
    KIV.searchAppLayout?.typologyActivityRegion.el.classList.remove("focused_textbox_container");
    if (this.typed) {
      this.reportSearch({
        input_search: this.typed,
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

  /** Updates the list after every change of the text, for example after pasting. */
  optionTyped(): void {
    const { dropdown, KIV } = this;
    if (!dropdown) return;
    this.typed = dropdown.searchBox.value;
    if (!this.typed.trim()) {
      this.typed = "";
      KIV.execute("KIV:widget:deselectTypology");
    }
    const entries = this.entries();
    dropdown.setEntries(entries);
    this.showCaption();
    if (entries.length === 0) this.reportSearch({ input_search: this.typed, response: false });
  }

  /** Fills in the selected group, so that the typed text searches only this group. Some clinics turn this on. */
  private startTyping(): void {
    const { dropdown, options } = this;
    const group = options.typologies.selected?.get("typologyTitle");
    if (dropdown && this.showsTypologyTitles && this.canLeaveTypology()) dropdown.searchBox.value = `${group}: `;
  }

  private stopTyping(): void {
    if (this.dropdown) this.dropdown.searchBox.value = "";
    if (this.typed) {
      // Waits until the selection that closed the list has been handled, because it still needs the typed text.
      queueMicrotask(() => {
        this.typed = "";
        this.updateList();
      });
    }
  }

  private reportSearch(data: Record<string, unknown>): void {
    const category = this.KIV.constants.SENTRY_INFO_TYPOLOGY_ACTIVITY_FILTER;
    sentryAddBreadcrumb(this.KIV, { category, data, level: "info" });
  }

  /* The clinic's notice, and the button that requests a service which cannot be booked */

  protected override updateSelectionDetails(): void {
    super.updateSelectionDetails();
    const { KIV, options } = this;
    const { selected } = options.collection;
    this.find(".clear-hotdog")?.classList.toggle("qv-hide", !selected && !this.canLeaveTypology());
    const label = selected && activityNotice(KIV, selected)?.button;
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
