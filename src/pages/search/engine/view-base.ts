import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { showMarkup } from "../../../shell/show-markup.ts";
import { readVisit } from "../../../visit/visit.ts";
import { type Dropdown, dropdown, type Entry } from "../dropdown/dropdown.ts";
import type { Item } from "./base.ts";
import "./search_field.hbs";
import type { List } from "./entity-base.ts";

export interface ListViewOptions<Entries extends List = List> {
  collection: Entries;
  /** Name of the widget. */
  widget_kind: string;
  is_compulsory: boolean;
  oneItemAutomaticSelectionEnabled?: boolean;
}

/** Phrase keys. */
export interface ListTexts {
  label: string;
  /** Above a single entry, which is text and no question. */
  label_one?: string;
  default_compulsory: string;
  default_not_compulsory: string;
  no_model_found: string;
}

/** The question, the list to answer it from and a link to take the answer back. */
export abstract class ViewBase<Entries extends List = List> extends View {
  override template = "search_field";
  abstract readonly translation_key: ListTexts;
  /** Id of the list's button. */
  abstract readonly listId: string;
  /** Off where the view itself answers what is typed. */
  protected readonly filters: boolean = true;
  protected dropdown: Dropdown | undefined;
  /** Speaks of an answer that was given before and does not fit the others any more. */
  missed = "";
  private hasTold = false;

  constructor(
    protected readonly KIV: Kiv,
    readonly options: ListViewOptions<Entries>,
  ) {
    super({ className: "qv-criterion" });
    options.collection.on("selected deselected", () => this.showChoice());
  }

  /** The text of an entry. */
  protected abstract textOf(item: Item): string;

  /** The clinic's remark on an entry, as markup; it shows while the entry is chosen. */
  protected noticeOf(_item: Item): string | undefined {
    return undefined;
  }

  /** The only entry there is, when that settles the question. */
  protected get only(): Item | undefined {
    const { collection, oneItemAutomaticSelectionEnabled = true } = this.options;
    return collection.length === 1 && oneItemAutomaticSelectionEnabled ? collection.at(0) : undefined;
  }

  override data(): Record<string, unknown> {
    const { only, translation_key: texts, listId } = this;
    return {
      listId,
      label: t((only && texts.label_one) || texts.label),
      only: only && this.textOf(only),
      isEmpty: this.isEmpty(),
      missed: this.missed,
    };
  }

  override events() {
    return {
      "click .clear-hotdog": () => {
        this.KIV.searchRun.forgetWarning();
        this.clear();
      },
    };
  }

  override onRender(): void {
    const { KIV, listId } = this;
    const place = this.find(".js-list");
    this.dropdown = undefined;
    if (place) {
      this.dropdown = dropdown({
        id: listId,
        entries: this.entries(),
        filters: this.filters,
        focusesSearch: !KIV.config.isMobile() && !window.matchMedia?.("(pointer: coarse)").matches,
        nothingText: () => this.nothingText(),
        onChoose: (entry) => {
          KIV.searchRun.forgetWarning();
          this.missed = "";
          this.find(".qv-criterion__hint")?.remove();
          entry.choose?.();
        },
      });
      place.replaceChildren(this.dropdown.el);
    }
    this.showAboutChoice();
  }

  /** Not everything that the clinic offers can be had with every insurance. */
  private nothingText(): string | undefined {
    const payer = readVisit(this.KIV, "answers")?.insurance?.fields.insurance_title;
    return payer && this.options.widget_kind !== "Insurance"
      ? t("Kiv Entity Not Found: with payer", [payer])
      : undefined;
  }

  /** Once for each list. */
  tellNothing(isOutdated = false): void {
    const { KIV } = this;
    if (this.hasTold || KIV.searchObjects?.length) return;
    this.hasTold = true;
    KIV.execute("KIV:search:notify", {
      type: "danger",
      msg: t(isOutdated ? "No Results: outdated link" : this.translation_key.no_model_found),
    });
  }

  focus(): void {
    this.dropdown?.focus();
  }

  /** The entry for no choice, then the list. */
  protected entries(): Entry[] {
    const { collection, is_compulsory } = this.options;
    const { default_compulsory, default_not_compulsory } = this.translation_key;
    return [
      {
        text: t(is_compulsory ? default_compulsory : default_not_compulsory),
        isPlaceholder: true,
        isPrompt: is_compulsory,
        choose: () => this.deselect(),
      },
      ...collection.map((item) => this.entryOf(item)),
    ];
  }

  protected entryOf(item: Item): Entry {
    return { text: this.textOf(item), isChosen: item.selected, choose: () => this.select(item) };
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

  /** Named at once, while the platform is asked whether it can be taken. */
  showAwaited(item: Item): void {
    this.dropdown?.setCaption(this.textOf(item));
  }

  protected showChoice(): void {
    this.dropdown?.setEntries(this.entries());
    this.showAboutChoice();
  }

  protected showAboutChoice(): void {
    const { selected } = this.options.collection;
    this.find(".clear-hotdog")?.classList.toggle("qv-hide", !selected);
    const notice = selected && this.noticeOf(selected);
    const place = this.find(".js-notice");
    if (!place) return;
    place.innerHTML = notice
      ? '<div class="qv-alert qv-customer-alert"><div class="qv-alert__content"></div></div>'
      : "";
    if (notice) showMarkup(this.find(".js-notice .qv-alert__content"), notice).catch(this.KIV.log);
  }
}
