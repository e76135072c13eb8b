/*
 * Draws the criteria page of the search and reacts to its buttons. The entity in KIV.SearchApp and
 * the number of collected searches in KIV.searchObjects decide what is drawn, so both must be up
 * to date before the view is created. Clicks leave as events on KIV, such as
 * "search:goToAvailabilities" and "search:multiple:add", while "search:button:visibility" comes
 * back to refresh the title and the buttons. KIV.searchRun tells which choice is pending, which
 * widgets are awaited and whether a further service fits.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { Region, View } from "../../../screen/index.ts";
import { coverPage } from "../../../shell/cover-page.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { routeForSamePerson } from "../../../visit/visit.ts";
import { SearchAlertRegion } from "./alert-region.ts";
import { searchTabs } from "./tabs.ts";
import "./search-buttons.hbs";
import "./search-frame.hbs";
import "./search-activity-container.hbs";
import "./search-area-container.hbs";
import "./search-resource-container.hbs";
import "./search.css";

/**
 * Adds the two settings that data reads to the shared interface. This affects type checking only.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivHtmlSideboxSearch1: string;
    kivHtmlSideboxBottom: string;
  }
}

/** Places and doctors that are asked for after the service, by what the search begins with. */
const laterTypes = { activity: ["areas", "resources"], area: ["resources"], resource: ["areas"] };

/** The page of criteria. It draws the container of the criterion that the search begins with. */
export class SearchAvailabilitiesLayout extends View {
  override template: string;

  readonly multipleSearchRegion = new Region("#multiple_search_region");
  readonly insuranceRegion = new Region("#insurance_widget-region");
  readonly provinceRegion = new Region("#province_widget-region");
  readonly typologyActivityRegion = new Region("#typology_activity_widget-region");
  readonly areaRegion = new Region("#area_widget-region");
  readonly areaLoadingRegion = new Region("#area_loading_widget-region");
  readonly resourceRegion = new Region("#resource_widget-region");
  readonly resourceLoadingRegion = new Region("#resource_loading_widget-region");
  readonly dateRegion = new Region("#date_widget-region");
  readonly timeRegion = new Region("#time_widget-region");
  readonly searchAlertRegion = new SearchAlertRegion("#search_alert-region");
  /** Whether the page asks for an appointment, or only shows those that have been put together. */
  isAsking: boolean;

  constructor(private readonly KIV: Kiv) {
    super();
    // The entity must be set by now: "area" gives "search-area-container", one of the three
    // container templates imported above.
    this.template = `search-${KIV.SearchApp.entity}-container`;
    // With no or one collected search the page asks at once. From two on it waits until askForNext
    // is called.
    this.isAsking = this.count < 2;
    this.listenTo(KIV, "search:multiple:disableSearch", () => KIV.TM.hide(this.find("#newSearch")));
    this.listenTo(KIV, "search:multiple:enableSearch", () => KIV.TM.show(this.find("#newSearch")));
    this.listenTo(KIV, "search:button:visibility", (isBlocked) => this.manageSearchButtonVisibility(isBlocked));
    // Runs onShow again, because removing the last search brings the count to 0 and the shared
    // criteria must reappear. The value of isAsking stays as it is.
    if (KIV.searchObjects) this.listenTo(KIV.searchObjects, "remove", () => this.onShow());
  }

  private get isMultiple(): boolean {
    return this.KIV.config.isAllowMultipleReservationsEnabled();
  }

  /**
   * Stays 0 while multiple booking is disabled, even if the collection holds entries.
   */
  private get count(): number {
    return this.isMultiple ? (this.KIV.searchObjects?.length ?? 0) : 0;
  }

  /** The only doctor or place there is settles the first question, and the next one is what is asked. */
  private get title(): string {
    // The region may still be empty when data reads the title, so manageSearchButtonVisibility
    // sets it again later. For "resource" the key is "Search Title resource", or "Search Title
    // activity" once the region contains .one_solution.
    const { entity } = this.KIV.SearchApp;
    const isSettled = this.find(`#${entity}_widget-region .one_solution`);
    const asked = isSettled ? "activity" : entity;
    return t(`Search Title ${asked}`);
  }

  override data() {
    const { KIV } = this;
    // For "area", isRestOptional depends on "resources" alone and is false if that widget is
    // compulsory. The config method is passed without its object, so it must work without "this".
    return {
      kivHtmlSideboxSearch1: KIV.config.getInstanceConfig("kivHtmlSideboxSearch1"),
      kivHtmlSideboxBottom: KIV.config.getInstanceConfig("kivHtmlSideboxBottom"),
      title: this.title,
      isRestOptional: !laterTypes[KIV.SearchApp.entity ?? "activity"].some(KIV.config.isSearchWidgetCompulsory),
      tabs: searchTabs(KIV),
      centerInfo: this.centerInfo(),
      isSearchObjectsFilled: !this.isAsking,
      buttons: this.buttons(),
    };
  }

  override events() {
    const { KIV } = this;
    return {
      "click #change_search_link": () => KIV.trigger("search:change"),
      "click #search_availabilities_button": () =>
        this.withChoice(() => KIV.trigger("search:goToAvailabilities", KIV.searchObject)),
      "click .pageLink": (event: Event, { dataset }: HTMLElement) => {
        // Keeps the browser from following the link itself, since changePage opens the target with
        // a route built from the current search.
        event.preventDefault();
        const route = routeForSamePerson(dataset.pageRoute ?? "", KIV.searchObject?.attributes ?? {});
        KIV.changePage(dataset.pageLinked, route);
      },
      "click #newSearch": () => this.withChoice(() => this.addSearch()),
      "click #enableNewSearch": () => {
        // Makes the service question visible before the run starts.
        this.askForNext();
        KIV.searchRun.run();
      },
    };
  }

  override onShow(): void {
    const { KIV } = this;
    KIV.trigger("showBack", false);
    this.hideChangeSearch();
    if (!this.isMultiple) return;
    // All appointments of one booking share these.
    const shared = this.findAll(".multiplesearch_disabled");
    // The first appointment shows the shared criteria. As soon as one has been collected, they are
    // hidden for the next.
    KIV.TM.updateVisibility(this.count > 0 ? { hide: [shared] } : { show: [shared] });
  }

  override onDestroy(): void {
    this.searchAlertRegion.reset();
  }

  askForNext(): void {
    // The switch goes one way: once the page asks, further calls change nothing.
    if (this.isAsking) return;
    this.isAsking = true;
    const { TM } = this.KIV;
    TM.show(this.find("#typology_activity_widget-region"));
    TM.hide(this.find("#enableNewSearch"));
  }

  /**
   * A place or a doctor about whom the platform is still being asked belongs to what is pressed meanwhile, and so does an
   * address in the box that some phones do not leave for a button.
   */
  private async withChoice(goOn: () => void): Promise<void> {
    // Leaving the field fires its pending change event, whose handler may start a check. The
    // choice is therefore read after this line, not before.
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    const { choice } = this.KIV.searchRun;
    // Without a pending choice the action runs at once. Otherwise it waits behind the cover and is
    // dropped if the result is falsy.
    if (!choice || (await coverPage(this.KIV, () => choice))) goOn();
  }

  /**
   * Arrow functions keep "this", so these can be handed over as plain callbacks.
   */
  showSearchButton = (): void => this.KIV.TM.show(this.find("#search-buttons-container"));
  hideSearchButton = (): void => this.KIV.TM.hide(this.find("#search-buttons-container"));
  showChangeSearch = (): void => this.offerChangeSearch(true);
  hideChangeSearch = (): void => this.offerChangeSearch(false);
  showAddAvailability = (): void => this.KIV.TM.show(this.find("#addNewAvailability"));
  hideAddAvailability = (): void => this.KIV.TM.hide(this.find("#addNewAvailability"));

  /** Keeps the places of the questions whose lists are still on their way. */
  showWaiting(isWaiting: boolean): void {
    this.find(".js-waiting")?.classList.toggle("qv-hide", !isWaiting);
    const { KIV } = this;
    for (const widget of Object.values(KIV.widgets).filter(({ is_off }) => !is_off)) {
      // Passing false removes the class from the active widgets without asking searchRun. Widgets
      // whose region has no element yet are skipped.
      widget.region.el?.classList.toggle("qv-search__waiting", isWaiting && KIV.searchRun.isAwaited(widget));
    }
  }

  showLost(text: string): void {
    const place = this.find(".js-lost");
    // Setting textContent replaces the child nodes even if the text is the same, so an unchanged
    // message is left alone.
    if (place && place.textContent !== text) place.textContent = text;
  }

  manageSearchButtonVisibility(isBlocked: boolean): void {
    const title = this.find("#search-title");
    if (title) title.textContent = this.title;
    if (this.isMultiple) {
      if (isBlocked || !this.KIV.searchRun.canAddMore()) this.hideAddAvailability();
      else this.showAddAvailability();
    }
    // What has been put together can be searched, unless that would drop a further service without a word.
    const isDropped = this.count > 0 && this.KIV.searchRun.hasBegunNext();
    this.find("#search_availabilities_button")?.classList.toggle("qv-hide", isDropped);
    // If blocked with a count of 0, the whole container disappears. With a count of 2 it stays,
    // because the collected searches can still be run, and only the link for adding is hidden.
    if (isBlocked && this.count === 0) this.hideSearchButton();
    else this.showSearchButton();
    this.showOptionalLead();
  }

  /** Announces the optional questions once there is one; an answer without a choice is none. */
  private showOptionalLead(): void {
    const lead = this.find(".qv-search__optional");
    let region = lead?.nextElementSibling;
    // Walks through the siblings after the heading until one contains a labelled criterion. If
    // none does, the region ends up null and the heading is hidden, so the optional regions must
    // follow the heading in the template.
    while (region && !region.querySelector(".qv-criterion label")) region = region.nextElementSibling;
    lead?.classList.toggle("qv-hide", !region);
  }

  private offerChangeSearch(isOffered: boolean): void {
    this.find("#change_search_link")?.classList.toggle("qv-hide", !isOffered);
    this.find(".qv-search__head")?.classList.toggle("qv-search__head--started", isOffered);
  }

  private addSearch(): void {
    const { KIV } = this;
    const { searchObject } = KIV;
    if (!searchObject) return;
    // An appointment without a place is refused if the widget for places is enabled. The message
    // depends on whether a localization was given: without one it is "Kiv Multiple Location", with
    // one but no matching areaid "Kiv Multiple No Proximity".
    if (KIV.config.isSearchWidgetEnabled("areas") && realEmpty(searchObject.get("areaid"))) {
      const reason = realEmpty(searchObject.get("localization"))
        ? "Kiv Multiple Location"
        : "Kiv Multiple No Proximity";
      KIV.searchRun.warn({ type: "warning", msg: t(reason) });
      return;
    }
    KIV.trigger("search:multiple:add", searchObject);
  }

  private centerInfo() {
    // Uses the first member only. Without members the result is undefined.
    const [member] = Object.values(this.KIV.config.get("members") ?? {});
    return empty(member) || !member
      ? undefined
      : {
          titleKey: t("Center"),
          title: member.title,
          provinceKey: t("Province: of an address"),
          province: member.province,
        };
  }

  /** A booking of several appointments holds at most five. */
  private buttons() {
    // With multiple booking enabled, a count of 0 offers adding as a link, and 1 gives a button
    // that starts hidden. Counts of 2 to 4 also set enable, and at 5 both add and enable are
    // false. If multiple booking is disabled, the count is 0 and neither is offered.
    const { count, isMultiple, KIV } = this;
    const isFull = count >= KIV.constants.MAX_MULTIPLE_RESERVATIONS;
    return {
      add: isMultiple && !isFull,
      addAsLink: count === 0,
      addIsHidden: count > 0,
      addIsPrimary: count > 1 || KIV.SearchApp.entity === "activity",
      enable: count > 1 && !isFull,
    };
  }
}
