/*
 * Draws one dropdown with two levels, the groups of services and the services of the selected
 * group, and a text search over the loaded services. What the list holds is worked out by
 * entries() from two pieces of state: the selected group in the shared typologies collection and
 * the text kept in typed. Choosing a group or taking it back goes out as a KIV command, and the
 * group's selected or deselected event then leads back to showChoice(). Choosing a service goes
 * through select(), which also settles whether its notice still has to stand beside the list.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { sentryAddBreadcrumb } from "../../../core/start/crash-reporter.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import type { Activities, Activity, Typologies, Typology } from "../../../records/catalogue.ts";
import { markMatches } from "../../../utilities/mark-matches.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import { activityNotice } from "../deferred/activity-notice.ts";
import { contactMe } from "../deferred/contact-me.ts";
import { showNoticesDialog } from "../deferred/notices-dialog.ts";
import type { Entry } from "../dropdown/dropdown.ts";
import type { Item } from "../engine/base.ts";
import { type ListViewOptions, ViewBase } from "../engine/view-base.ts";
import { byTypology, findActivities, isOtherName, readTyped } from "./typed-search.ts";

/** Fewer letters fit half the clinic. */
const SEARCHED_FROM = 3;

interface ActivityViewOptions extends ListViewOptions<Activities> {
  typologies: Typologies;
}

/**
 * One list that shows the groups of services, then the services of the chosen group. Typing searches them all at any
 * time, by their other names too.
 */
export class ActivityView extends ViewBase<Activities> {
  readonly listId = "typologies_list";
  protected override readonly filters = false;
  readonly translation_key = phraseKeys({
    label: "What to Reserve",
    default_compulsory: "Select",
    default_not_compulsory: "Select",
    no_model_found: "No Results",
  });
  /** What is in the search box, once the patient has typed there. */
  private typed = "";
  /** The service whose notices were shown in a dialog. */
  private told: Item | undefined;

  constructor(
    KIV: Kiv,
    override readonly options: ActivityViewOptions,
  ) {
    super(KIV, options);
    // The groups live in a collection of their own, apart from the services in options.collection,
    // so a change of group needs this listener to reach the caption.
    options.typologies.on("selected deselected", () => this.showChoice());
  }

  /**
   * A typologyid in the querystring turns this off even where the clinic's setting is on.
   */
  private get namesTypologies(): boolean {
    const { KIV } = this;
    return KIV.config.isSettingOn("displayTypologyInSearchWidget") && !KIV.querystring.typologyid;
  }

  protected textOf = (activity: Item): string => serviceName(activity.attributes);

  /** What a dialog has just told need not be read again, unless a way to ask the clinic stands with it. */
  protected override noticeOf(activity: Item): string | undefined {
    const { description, button } = activityNotice(this.KIV, activity) ?? {};
    // Both parts must hold: the dialog was for this very service, and the notice is its plain
    // description. A notice with any other wording is still shown.
    const isTold = this.told === activity && description === activity.get("description");
    return isTold && !button ? undefined : description;
  }

  /**
   * The label asks for one more service as soon as searchObjects holds an appointment.
   */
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
      if (action === "closed") this.endSearch();
      else this.beginSearch();
    });
    this.showCaption();
  }

  /**
   * Runs for the services and, through the listener in the constructor, for the groups as well.
   */
  protected override showChoice(): void {
    super.showChoice();
    this.showCaption();
  }

  private showCaption(): void {
    const { collection, typologies } = this.options;
    const group = typologies.selected;
    // A service outranks its group, and a group outranks typed text. With none of the three, the
    // caption is left as it is.
    if (collection.selected) this.dropdown?.setCaption(this.textOf(collection.selected));
    else if (group) this.dropdown?.setCaption(`${t("KIV Select Group")}: ${group.get("typologyTitle")}`);
    // The list of what was found has no entry for "nothing chosen".
    else if (this.typed) this.dropdown?.setCaption(t("Select"));
  }

  /* What the list holds */

  protected override entries(): Entry[] {
    const text = readTyped(this.typed);
    // With 2 letters in text.typology the limit of 3 is not reached. As typed is not empty then,
    // the groups are listed even if one is selected; only an empty typed shows the services of the
    // selected group.
    if (text.typology.length >= SEARCHED_FROM) return this.foundEntries();
    const { selected } = this.options.typologies;
    return selected && !this.typed ? this.activityEntries(selected) : this.typologyEntries();
  }

  private typologyEntries(): Entry[] {
    const { typologies } = this.options;
    return [
      this.placeholder(t("Select")),
      ...typologies.map((typology) => ({
        text: String(typology.get("typologyTitle")),
        // The entry opens the next level of the same list instead of ending the choice.
        choose: () => this.openTypology(typology),
      })),
    ];
  }

  /**
   * Services under another name are left out, except the selected one: a service found by its
   * other name has to stay in the list after the search has ended. Ids are compared as strings, so
   * 7 and "7" match.
   */
  private activityEntries(typology: Typology): Entry[] {
    const { collection, typologies } = this.options;
    const isListed = (activity: Activity) =>
      String(activity.get("typologyid")) === String(typology.id) && (activity.selected || !isOtherName(activity));
    // With several groups the first entry leads back to them. With a single group there is nowhere
    // to go back to, so it is a plain placeholder.
    return [
      typologies.length > 1
        ? { ...this.placeholder(t("Search Other Groups")), isPrompt: false, isWayBack: true }
        : this.placeholder(t("Select")),
      ...collection.filter(isListed).map((activity) => ({
        ...this.entryOf(activity),
        text: this.namesTypologies ? this.textOf(activity) : String(activity.get("activityTitle")),
      })),
    ];
  }

  /**
   * Each group title becomes a heading, followed by its matching services. Two other names give a
   * subtitle of name, ", ", name, with the match marked in each; the typology part is marked when
   * no activity part was typed. There is no placeholder here, so no match gives an empty list.
   */
  private foundEntries(): Entry[] {
    const text = readTyped(this.typed);
    const found = findActivities(this.options.collection, text);
    return [...byTypology(found)].flatMap(([title, activities]) => [
      { text: title, isTitle: true },
      ...activities.map(({ activity, otherNames }) => ({
        ...super.entryOf(activity),
        text: String(activity.get("activityTitle")),
        subtitle: otherNames.flatMap((name, position) => [
          ...(position > 0 ? [{ text: ", " }] : []),
          ...markMatches(name, text.activity || text.typology),
        ]),
      })),
    ]);
  }

  /** Takes the choice back, which leads from the services to their groups. */
  private placeholder(text: string): Entry {
    return {
      text,
      isPlaceholder: true,
      isPrompt: true,
      choose: () => {
        // Has to be read before deselect(), which clears the selected group. Read afterwards it
        // would be undefined, and the list would not open again on the groups.
        const isWayBack = this.options.typologies.length > 1 && this.options.typologies.selected;
        this.deselect();
        if (isWayBack) this.dropdown?.open();
      },
    };
  }

  /* What the patient does */

  private openTypology(typology: Typology): void {
    // The command comes first, so that the group is already selected when opening the list calls
    // beginSearch(). If the group was selected before, the command changes nothing and the list
    // just opens.
    this.KIV.execute("KIV:widget:selectTypology", typology);
    this.dropdown?.open();
  }

  protected override select(activity: Item): void {
    const { KIV } = this;
    KIV.searchAppLayout?.typologyActivityRegion.el.classList.remove("focused_textbox_container");
    // A choice made without typing is not reported.
    if (this.typed) {
      this.report({
        input_search: this.typed,
        activityTitleSelected: activity.get("activityTitle"),
        activityidSelected: activity.id,
        response: true,
      });
    }
    super.select(activity);
    // Known only after the dialog has been asked for, hence the second drawing below, in which
    // noticeOf() can leave out what was told. Without a dialog, the service told before is
    // forgotten.
    this.told = showNoticesDialog(KIV, activity) ? activity : undefined;
    if (this.told) this.showAboutChoice();
  }

  /**
   * With several groups the group goes too, and the command's handler clears the service along
   * with it. A single group is left alone.
   */
  protected override deselect(): void {
    if (this.options.typologies.length > 1) this.KIV.execute("KIV:widget:deselectTypology");
    else super.deselect();
  }

  /**
   * Unlike deselect(), this sends the group command even if there is only one group.
   */
  protected override clear(): void {
    this.KIV.execute("KIV:widget:deselectTypology");
    this.focus();
  }

  /** Follows every change of the text, by whatever means it was put in. */
  optionTyped(): void {
    const { dropdown, KIV } = this;
    if (!dropdown) return;
    this.typed = dropdown.searchBox.value;
    // Spaces alone count as an empty box. Emptying the box takes back the group and its service,
    // and does so before entries() is called, so the list built next shows the groups.
    if (!this.typed.trim()) {
      this.typed = "";
      KIV.execute("KIV:widget:deselectTypology");
    }
    const entries = this.entries();
    dropdown.setEntries(entries);
    this.showCaption();
    // Only foundEntries() can return an empty list, as the other two start with a placeholder. So
    // this reports a search without results.
    if (entries.length === 0) this.report({ input_search: this.typed, response: false });
  }

  /** What is typed next is looked for in the chosen group, where the clinic names it. */
  private beginSearch(): void {
    const { dropdown, options } = this;
    const group = options.typologies.selected?.get("typologyTitle");
    // For a group titled "Cardiology" the box reads "Cardiology: ". Setting the value from code
    // fires no input event, so typed stays empty and the group's services remain listed until the
    // patient types. mayLeaveTypology() also ensures that there is a group to name.
    if (dropdown && this.namesTypologies && this.mayLeaveTypology()) dropdown.searchBox.value = `${group}: `;
  }

  private endSearch(): void {
    // This fires no input event either. Otherwise optionTyped() would see an empty box and take
    // back the choice just made.
    if (this.dropdown) this.dropdown.searchBox.value = "";
    if (this.typed) {
      // The choice that closed the list still has to know what was typed.
      queueMicrotask(() => {
        this.typed = "";
        this.showChoice();
      });
    }
  }

  private report(data: Record<string, unknown>): void {
    const category = this.KIV.constants.SENTRY_INFO_TYPOLOGY_ACTIVITY_FILTER;
    sentryAddBreadcrumb(this.KIV, { category, data, level: "info" });
  }

  /* The clinic's notice, and the way to ask for what cannot be booked */

  protected override showAboutChoice(): void {
    super.showAboutChoice();
    const { KIV, options } = this;
    const { selected } = options.collection;
    // The control for clearing is hidden only if there is neither a service nor a group that can
    // be left.
    this.find(".clear-hotdog")?.classList.toggle("qv-hide", !selected && !this.mayLeaveTypology());
    const label = selected && activityNotice(KIV, selected)?.button;
    if (!selected || !label) return;
    const button = document.createElement("button");
    button.type = "button";
    button.id = "contact_me-btn";
    button.className = "qv-button qv-button--primary";
    button.textContent = label;
    button.addEventListener("click", () => contactMe(KIV, selected));
    // Looked up after the base class has drawn the notice. noticeOf() keeps the text of a notice
    // with a button even after a dialog, so the button does not lose the text it belongs to.
    this.find(".js-notice .qv-alert")?.append(button);
  }

  /**
   * A single group cannot be left, even while it is selected.
   */
  private mayLeaveTypology(): boolean {
    const { typologies } = this.options;
    return typologies.length > 1 && typologies.selected !== undefined;
  }
}
