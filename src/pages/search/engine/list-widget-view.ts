import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { getBookingDraft } from "../../../scheduling/booking-draft.ts";
import { showSanitizedMarkup } from "../../../shell/show-sanitized-markup.ts";
import { t } from "../../../translations/translator.ts";
import { createFilterDropdown, type Dropdown, type DropdownItem } from "../dropdown/dropdown.ts";
import type { Item } from "./base.ts";
import "./search_field.hbs";
import type { ItemCollection } from "./entity-base.ts";

export interface ListViewOptions<Entries extends ItemCollection = ItemCollection> {
  collection: Entries;
  /** The widget's name. */
  widget_kind: string;
  is_compulsory: boolean;
  oneItemAutomaticSelectionEnabled?: boolean;
}

export interface ListTranslationKeys {
  label: string;
  /** The label if the list has only one item, which is shown as text. */
  label_one?: string;
  default_compulsory: string;
  default_not_compulsory: string;
  no_model_found: string;
}

/** The view of a widget: its label, the list, and a link that clears the selection. */
export abstract class ListWidgetView<Entries extends ItemCollection = ItemCollection> extends View {
  override template = "search_field";
  abstract readonly translation_key: ListTranslationKeys;
  /** Id of the button that opens the list. */
  abstract readonly listId: string;
  /** False if the subclass filters the list when the user types. */
  protected readonly filtersInDropdown: boolean = true;
  dropdown: Dropdown | undefined;
  /** Message that an earlier selection is not available with the other selections. */
  unavailableMessage = "";
  private wasEmptyListReported = false;

  constructor(
    protected readonly KIV: Kiv,
    readonly options: ListViewOptions<Entries>,
  ) {
    super({ className: "qv-criterion" });
    options.collection.on("selected deselected", () => this.updateList());
  }

  protected abstract getItemText(item: Item): string;

  /** Returns the clinic's notice about an item as HTML. It is shown while the item is selected. */
  protected getItemNotice(_item: Item): string | undefined {
    return undefined;
  }

  /** The only item of the list, if it is selected automatically. */
  protected get onlyItem(): Item | undefined {
    const { collection, oneItemAutomaticSelectionEnabled = true } = this.options;
    return collection.length === 1 && oneItemAutomaticSelectionEnabled ? collection.at(0) : undefined;
  }

  override data(): Record<string, unknown> {
    const { onlyItem, translation_key: texts, listId } = this;
    return {
      listId,
      label: t((onlyItem && texts.label_one) || texts.label),
      only: onlyItem && this.getItemText(onlyItem),
      isEmpty: this.isEmpty(),
      missed: this.unavailableMessage,
    };
  }

  override events() {
    return {
      "click .clear-hotdog": () => {
        this.KIV.widgetUpdater.closeWarning();
        this.clear();
      },
    };
  }

  override onRender(): void {
    const { KIV, listId } = this;
    const listElement = this.find(".js-list");
    this.dropdown = undefined;
    if (listElement) {
      this.dropdown = createFilterDropdown({
        id: listId,
        items: this.createDropdownItems(),
        filtersWhileTyping: this.filtersInDropdown,
        focusesSearchBox: !KIV.config.isMobile() && !window.matchMedia?.("(pointer: coarse)").matches,
        getEmptyText: () => this.getEmptyText(),
        onSelect: (entry) => {
          KIV.widgetUpdater.closeWarning();
          this.unavailableMessage = "";
          this.find(".qv-criterion__hint")?.remove();
          entry.onSelect?.();
        },
      });
      listElement.replaceChildren(this.dropdown.el);
    }
    this.updateSelectionDetails();
  }

  /**
   * Returns a text that names the selected insurance as a possible reason for an empty list. Some services are not
   * available with every insurance.
   */
  private getEmptyText(): string | undefined {
    const insuranceTitle = getBookingDraft(this.KIV, "criteria")?.insurance?.fields.insurance_title;
    return insuranceTitle && this.options.widget_kind !== "Insurance"
      ? t("Kiv Entity Not Found: with payer", [insuranceTitle])
      : undefined;
  }

  /**
   * Notifies the user about an empty list, but only once for each list. Does nothing while the user adds another
   * appointment to a booking.
   */
  notifyEmptyList(isOutdated = false): void {
    const { KIV } = this;
    if (this.wasEmptyListReported || KIV.searchObjects?.length) return;
    this.wasEmptyListReported = true;
    KIV.execute("KIV:search:notify", {
      type: "danger",
      msg: t(isOutdated ? "No Results: outdated link" : this.translation_key.no_model_found),
    });
  }

  focus(): void {
    this.dropdown?.focus();
  }

  /** Creates the items of the list. The first one clears the selection. */
  protected createDropdownItems(): DropdownItem[] {
    const { collection, is_compulsory } = this.options;
    const { default_compulsory, default_not_compulsory } = this.translation_key;
    return [
      {
        text: t(is_compulsory ? default_compulsory : default_not_compulsory),
        isPlaceholder: true,
        isPrompt: is_compulsory,
        onSelect: () => this.deselect(),
      },
      ...collection.map((item) => this.createDropdownItem(item)),
    ];
  }

  protected createDropdownItem(item: Item): DropdownItem {
    return { text: this.getItemText(item), isSelected: item.selected, onSelect: () => this.select(item) };
  }

  protected select(item: Item): void {
    this.KIV.execute("KIV:widget:select", this.options.widget_kind, item);
  }

  protected deselect(): void {
    this.KIV.execute("KIV:widget:deselect", this.options.widget_kind);
  }

  protected clear(): void {
    this.deselect();
    this.focus();
  }

  isEmpty(): boolean {
    const { collection, oneItemAutomaticSelectionEnabled = true } = this.options;
    return collection.length === 0 && oneItemAutomaticSelectionEnabled;
  }

  /** Shows the item as selected while the platform checks whether it is available. */
  showPendingItem(item: Item): void {
    this.dropdown?.setCaption(this.getItemText(item));
  }

  protected updateList(): void {
    this.dropdown?.setItems(this.createDropdownItems());
    this.updateSelectionDetails();
  }

  protected updateSelectionDetails(): void {
    const { selected } = this.options.collection;
    this.find(".clear-hotdog")?.classList.toggle("qv-hide", !selected);
    const notice = selected && this.getItemNotice(selected);
    const noticeElement = this.find(".js-notice");
    if (!noticeElement) return;
    noticeElement.innerHTML = notice
      ? '<div class="qv-alert qv-customer-alert"><div class="qv-alert__content"></div></div>'
      : "";
    if (notice) showSanitizedMarkup(this.find(".js-notice .qv-alert__content"), notice).catch(this.KIV.log);
  }
}
