import type { Kiv } from "../../../core/kiv.ts";
import { Region, View } from "../../../framework/index.ts";
import { addPatientToRoute } from "../../../scheduling/booking-draft.ts";
import { runWithLoadingMask } from "../../../shell/run-with-loading-mask.ts";
import { t } from "../../../translations/translator.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { SearchAlertRegion } from "./search-alert-region.ts";
import { createSearchTabs } from "./search-tabs.ts";
import "./search-buttons.hbs";
import "./search-frame.hbs";
import "./search-activity-container.hbs";
import "./search-area-container.hbs";
import "./search-resource-container.hbs";
import "./search.css";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivHtmlSideboxSearch1: string;
    kivHtmlSideboxBottom: string;
  }
}

/** The criteria for locations and doctors that follow the first criterion, by the entity that starts the search. */
const LATER_CRITERIA = { activity: ["areas", "resources"], area: ["resources"], resource: ["areas"] };

/** The search page with the regions of its widgets. Its template depends on the entity that starts the search. */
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
  /** False if the page only shows the appointments that the user has added. */
  isSelecting: boolean;

  constructor(private readonly KIV: Kiv) {
    super();
    this.template = `search-${KIV.SearchApp.entity}-container`;
    this.isSelecting = this.appointmentCount < 2;
    this.listenTo(KIV, "search:multiple:disableSearch", () => KIV.TM.hide(this.find("#newSearch")));
    this.listenTo(KIV, "search:multiple:enableSearch", () => KIV.TM.show(this.find("#newSearch")));
    this.listenTo(KIV, "search:button:visibility", (isBlocked) => this.manageSearchButtonVisibility(isBlocked));
    if (KIV.searchObjects) this.listenTo(KIV.searchObjects, "remove", () => this.onShow());
  }

  private get isMultiple(): boolean {
    return this.KIV.config.isAllowMultipleReservationsEnabled();
  }

  private get appointmentCount(): number {
    return this.isMultiple ? (this.KIV.searchObjects?.length ?? 0) : 0;
  }

  /** Returns the page's title. The title asks for a service if there is only one location or doctor to select. */
  private get title(): string {
    const { entity } = this.KIV.SearchApp;
    const hasOnlyOneItem = this.find(`#${entity}_widget-region .one_solution`);
    const titleEntity = hasOnlyOneItem ? "activity" : entity;
    return t(`Search Title ${titleEntity}`);
  }

  override data() {
    const { KIV } = this;
    return {
      kivHtmlSideboxSearch1: KIV.config.getInstanceConfig("kivHtmlSideboxSearch1"),
      kivHtmlSideboxBottom: KIV.config.getInstanceConfig("kivHtmlSideboxBottom"),
      title: this.title,
      isRestOptional: !LATER_CRITERIA[KIV.SearchApp.entity ?? "activity"].some(KIV.config.isSearchWidgetCompulsory),
      tabs: createSearchTabs(KIV),
      centerInfo: this.getCenterInfo(),
      isSearchObjectsFilled: !this.isSelecting,
      buttons: this.getButtonOptions(),
    };
  }

  override events() {
    const { KIV } = this;
    return {
      "click #change_search_link": () => KIV.trigger("search:change"),
      "click #search_availabilities_button": () =>
        this.runAfterPendingSelection(() => KIV.trigger("search:goToAvailabilities", KIV.searchObject)),
      "click .pageLink": (event: Event, { dataset }: HTMLElement) => {
        event.preventDefault();
        const route = addPatientToRoute(dataset.pageRoute ?? "", KIV.searchObject?.attributes ?? {});
        KIV.changePage(dataset.pageLinked, route);
      },
      "click #newSearch": () => this.runAfterPendingSelection(() => this.addAppointment()),
      "click #enableNewSearch": () => {
        this.startNextAppointment();
        KIV.widgetUpdater.retryAndUpdateWidgets();
      },
    };
  }

  override onShow(): void {
    const { KIV } = this;
    KIV.trigger("showBack", false);
    this.hideChangeSearch();
    if (!this.isMultiple) return;
    // Hides the criteria that all appointments of a booking have in common.
    const sharedElements = this.findAll(".multiplesearch_disabled");
    KIV.TM.updateVisibility(this.appointmentCount > 0 ? { hide: [sharedElements] } : { show: [sharedElements] });
  }

  override onDestroy(): void {
    this.searchAlertRegion.reset();
  }

  startNextAppointment(): void {
    if (this.isSelecting) return;
    this.isSelecting = true;
    const { TM } = this.KIV;
    TM.show(this.find("#typology_activity_widget-region"));
    TM.hide(this.find("#enableNewSearch"));
  }

  /**
   * Runs the action after the pending selections were checked, because the clicked button must use them. Does nothing
   * if a selection was refused. Removes the focus from the address field first, so that the typed address is checked,
   * too. Some phones keep the focus there after a click on a button.
   */
  private async runAfterPendingSelection(action: () => void): Promise<void> {
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    const { pendingSelection } = this.KIV.widgetUpdater;
    if (!pendingSelection || (await runWithLoadingMask(this.KIV, () => pendingSelection))) action();
  }

  showSearchButton = (): void => this.KIV.TM.show(this.find("#search-buttons-container"));
  hideSearchButton = (): void => this.KIV.TM.hide(this.find("#search-buttons-container"));
  showChangeSearch = (): void => this.toggleChangeSearch(true);
  hideChangeSearch = (): void => this.toggleChangeSearch(false);
  showAddAvailability = (): void => this.KIV.TM.show(this.find("#addNewAvailability"));
  hideAddAvailability = (): void => this.KIV.TM.hide(this.find("#addNewAvailability"));

  /** Shows or hides the loading state. Reserves space for the widgets whose lists are loading. */
  showLoading(isWaiting: boolean): void {
    this.find(".js-waiting")?.classList.toggle("qv-hide", !isWaiting);
    const { KIV } = this;
    for (const widget of Object.values(KIV.widgets).filter(({ is_off }) => !is_off)) {
      widget.region.el?.classList.toggle("qv-search__waiting", isWaiting && KIV.widgetUpdater.isWidgetLoading(widget));
    }
  }

  showUnavailableMessage(text: string): void {
    const messageElement = this.find(".js-lost");
    if (messageElement && messageElement.textContent !== text) messageElement.textContent = text;
  }

  manageSearchButtonVisibility(isBlocked: boolean): void {
    const title = this.find("#search-title");
    if (title) title.textContent = this.title;
    if (this.isMultiple) {
      if (isBlocked || !this.KIV.widgetUpdater.canAddAppointment()) this.hideAddAvailability();
      else this.showAddAvailability();
    }
    // Hides the search button if the search would lose an appointment that the user has started to select.
    const wouldLoseAppointment = this.appointmentCount > 0 && this.KIV.widgetUpdater.isSelectingNextAppointment();
    this.find("#search_availabilities_button")?.classList.toggle("qv-hide", wouldLoseAppointment);
    if (isBlocked && this.appointmentCount === 0) this.hideSearchButton();
    else this.showSearchButton();
    this.updateOptionalHeading();
  }

  /**
   * Shows the heading of the optional criteria if there is at least one. An automatically selected item does not count.
   */
  private updateOptionalHeading(): void {
    const heading = this.find(".qv-search__optional");
    let region = heading?.nextElementSibling;
    while (region && !region.querySelector(".qv-criterion label")) region = region.nextElementSibling;
    heading?.classList.toggle("qv-hide", !region);
  }

  private toggleChangeSearch(isOffered: boolean): void {
    this.find("#change_search_link")?.classList.toggle("qv-hide", !isOffered);
    this.find(".qv-search__head")?.classList.toggle("qv-search__head--started", isOffered);
  }

  private addAppointment(): void {
    const { KIV } = this;
    const { searchObject } = KIV;
    if (!searchObject) return;
    if (KIV.config.isSearchWidgetEnabled("areas") && realEmpty(searchObject.get("areaid"))) {
      const reason = realEmpty(searchObject.get("localization"))
        ? "Kiv Multiple Location"
        : "Kiv Multiple No Proximity";
      KIV.widgetUpdater.showWarning({ type: "warning", msg: t(reason) });
      return;
    }
    KIV.trigger("search:multiple:add", searchObject);
  }

  private getCenterInfo() {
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

  /** Returns which buttons are shown. A booking can contain five appointments at most. */
  private getButtonOptions() {
    const { appointmentCount, isMultiple, KIV } = this;
    const isFull = appointmentCount >= KIV.constants.MAX_MULTIPLE_RESERVATIONS;
    return {
      add: isMultiple && !isFull,
      addAsLink: appointmentCount === 0,
      addIsHidden: appointmentCount > 0,
      addIsPrimary: appointmentCount > 1 || KIV.SearchApp.entity === "activity",
      enable: appointmentCount > 1 && !isFull,
    };
  }
}
