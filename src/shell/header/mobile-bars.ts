/*
 * Draws the bars above and below a mobile page and keeps them in step with the header store.
 * Clicks mostly change the store or open a menu item, and each store change runs `update`, which
 * patches both bars and passes the state on to the side menu. The side menu is a separate module,
 * loaded after a delay or as soon as the store says it is open. The page's insets follow the bars'
 * measured heights through a resize observer.
 */
import type { Kiv } from "../../core/kiv.ts";
import { isFlagOn } from "../../core/platform-data.ts";
import { View } from "../../framework/index.ts";
import { isActiveMenuItem } from "./active-page.ts";
import backBarTemplate from "./back-bar.hbs";
import barActionsTemplate from "./bar-actions.hbs";
import bottomBarTemplate from "./bottom-bar.hbs";
import { showCertification } from "./certification.ts";
import clinicBarTemplate from "./clinic-bar.hbs";
import type { HeaderStore } from "./header-store.ts";
import type { HeaderStoreActions } from "./header-store-actions.ts";
import { canChooseLanguage, showLazyLanguageDialog } from "./languages.ts";
import { logoutFromMenu, openMenuItem } from "./menu-item.ts";
import { createRenderedMenuItemRegistry, isLinkToMessages } from "./menu-item-registry.ts";
import { getMenuButtonIcon, getMobileMenus, type MobileMenus } from "./mobile-menus.ts";
import { patchMarkup } from "./patch-markup.ts";
import type { SideMenu } from "./side-menu.ts";
import { getSignedInName } from "./user-summary.ts";

/**
 * Later updates patch only inside these containers, so the elements that `onShow` finds and
 * observes stay the same.
 */
const renderEmptyBars = () => `
  <div class="js-back-bar"></div>
  <div class="qv-bottom-nav-container qv-js-bottom-nav-container noprint" id="qv-js-bottom-bar-nav-container">
    <div class="qv-nav-bottom-nav-space">
      <nav class="qv-bottom-nav"><ul class="qv-bottom-nav-list"></ul></nav>
    </div>
  </div>`;

/** Delay before the side menu is preloaded, so that the first page loads faster. */
const SIDE_MENU_PRELOAD_DELAY_MS = 2000;

/** Makes room for the bars above and below the page. */
function setPageInsets(topPx: number, bottomPx: number): void {
  const page = document.getElementById("main-wrapper-content-region");
  if (!page) return;
  // Without bars the inline style goes away entirely. With 50 above and 60 below, the page gets a
  // height of 100% minus 110px.
  if (topPx + bottomPx === 0) page.removeAttribute("style");
  else page.style.cssText = `height: calc(100% - ${topPx + bottomPx}px); top: ${topPx}px; bottom: ${bottomPx}px;`;
}

/** The header of the mobile layout: back button at the top, menu at the bottom. */
export class MobileBars extends View {
  override template = renderEmptyBars;
  private readonly menu: ReturnType<typeof createRenderedMenuItemRegistry>;
  private sideMenu: SideMenu | undefined;
  /**
   * Set while the side menu loads and after it has loaded, and undefined again after a failure, so
   * that a later call can retry.
   */
  private sideMenuLoad: Promise<void> | undefined;
  private readonly barSizeObserver = new ResizeObserver(() => this.fitPageBetweenBars());
  private readonly lifetime = new AbortController();
  /**
   * Kept in a field because `updateBottomBar` takes the element out of the view, where `find`
   * could not reach it again.
   */
  private bar: HTMLElement | null = null;

  constructor(
    private readonly KIV: Kiv,
    private readonly store: HeaderStore,
    private readonly actions: HeaderStoreActions,
  ) {
    super({ className: "qv-mobile-bars" });
    this.menu = createRenderedMenuItemRegistry(KIV);
  }

  override events() {
    const { KIV, actions } = this;
    return {
      "click .qv-page-action-action": () => KIV.HeaderApp.showBackCallback?.(),
      "click .qv-bottom-nav [data-item]": this.menu.onClick((item) => {
        actions.setShowSideMenu(false);
        openMenuItem(KIV, item);
      }),
      "click .js-logout": () => logoutFromMenu(KIV),
      "click .js-language": () => showLazyLanguageDialog(KIV),
      "click .js-menu": () => actions.setShowSideMenu(!this.store.getState().showSideMenu),
    };
  }

  override onShow() {
    // Has to come before the first `update`, because `updateBottomBar` does nothing without the
    // bar.
    this.bar = this.find(".qv-js-bottom-nav-container");
    const { signal } = this.lifetime;
    document.addEventListener("keydown", ({ key }) => key === "Escape" && this.closeSideMenu(), { signal });
    // The strip goes next to the `nav`, outside the list that `updateBottomBar` patches, so
    // redraws leave it in place.
    void showCertification(this.KIV, signal, (strip) => this.bar?.firstElementChild?.prepend(strip));
    setTimeout(() => this.loadSideMenu(), SIDE_MENU_PRELOAD_DELAY_MS);
    for (const bar of this.findAll(".js-back-bar, .qv-js-bottom-nav-container")) this.barSizeObserver.observe(bar);
    this.store.subscribe(() => this.update());
    this.update();
  }

  override onDestroy() {
    this.lifetime.abort();
    this.barSizeObserver.disconnect();
    this.sideMenu?.destroy();
    // The page element lies outside this view, so the insets would otherwise outlast the bars.
    setPageInsets(0, 0);
  }

  /** Loads the side menu shortly after the first page, or when the user opens it before. */
  private loadSideMenu(): void {
    const { KIV, store, actions } = this;
    void import("./lazy-icons.ts").catch(KIV.log);
    // The timer and an early tap can both ask for the menu. The stored promise makes them share
    // one load, so only one side menu is created.
    this.sideMenuLoad ??= KIV.retryLoad(() => import("./side-menu.ts")).then(
      ({ SideMenu }) => {
        // The view may have been destroyed while the module was loading.
        if (this.isDestroyed) return;
        this.sideMenu = new SideMenu(KIV, store, actions);
        this.sideMenu.render();
        // The bars may not change size after this point, so the new menu gets its insets here and
        // not from the observer. The update that follows draws the current state, which may have
        // changed during the load.
        this.fitPageBetweenBars();
        this.sideMenu.update(this.el);
      },
      (failure) => {
        KIV.log(failure);
        this.sideMenuLoad = undefined;
        // Sets the state back to closed, because `update` starts another load on each store change
        // while the state is open and no side menu exists.
        if (!this.isDestroyed) actions.setShowSideMenu(false);
      },
    );
  }

  private closeSideMenu(): void {
    // Escape closes an open dialog first.
    if (!this.store.getState().showSideMenu || document.querySelector("dialog[open]")) return;
    this.actions.setShowSideMenu(false);
    // Returns the keyboard focus to the button that opens the menu.
    this.find(".js-menu")?.focus();
  }

  private update(): void {
    // The store subscription is not ended in `onDestroy`, so a change can still arrive for a
    // destroyed view.
    if (this.isDestroyed) return;
    const { showBack, activePage, disabled, hideBottomBar } = this.store.getState();
    const hasBackButton = showBack !== false && showBack.show && activePage.page !== "home";
    // Without a menu, the top bar contains the buttons for signing out and choosing a language. With a menu, it
    // contains a sign-out button only while the bottom bar is hidden and the user must complete a step, such as a new
    // password.
    const canLeave = this.KIV.isLoggedIn() && (this.isWithoutMenu() || (disabled && hideBottomBar));
    const canSwitch = this.isWithoutMenu() && canChooseLanguage(this.KIV);
    const who = getSignedInName(this.KIV);
    // Trimming reduces output of mere whitespace to nothing, so that `getClinicBarData` does not
    // count it as an action.
    const actions = barActionsTemplate({ canLeave, canSwitch, who }).trim();
    const back = this.find(".js-back-bar");
    if (back)
      patchMarkup(
        back,
        hasBackButton
          ? backBarTemplate({ title: showBack.text ?? activePage.title, actions })
          : clinicBarTemplate(this.getClinicBarData(actions)),
      );
    this.updateBottomBar();
    if (this.sideMenu) this.sideMenu.update(this.el);
    else if (this.store.getState().showSideMenu) this.loadSideMenu();
  }

  /** Shows no clinic name inside an iframe, because the parent page shows it. */
  private getClinicBarData(actions: string) {
    const { config } = this.KIV;
    const clinic = config.isInIFrame() ? "" : config.getInstanceConfig("title");
    return { clinic, actions, isNeeded: clinic || actions };
  }

  /** Kiosks and one-time users have no menu. */
  private isWithoutMenu(): boolean {
    const { KIV } = this;
    return Boolean(KIV.isKioskKiv()) || KIV.config.isOtuFirst(KIV) || KIV.config.isOtuPost(KIV);
  }

  private updateBottomBar(): void {
    const { KIV, bar } = this;
    const menus = getMobileMenus(KIV);
    const { config } = KIV;
    // Both conditions must hold: with `whiteKiv` off, the menu button stays even if the clinic's
    // mobile menu flag is off.
    const hasNoMenu = !isFlagOn(config.getInstanceConfig("menuVisibility")?.mobile) && config.isSettingOn("whiteKiv");
    // A missing menu alone does not hide the bar: with one page in it, the bar stays and only
    // lacks the menu button.
    const isHidden =
      this.store.getState().hideBottomBar ||
      (hasNoMenu && menus.bottomBar.length === 0) ||
      this.isWithoutMenu() ||
      KIV.isAuthModeEnabled();
    if (!bar) return;
    // Removing the bar changes its observed size to zero, so the resize observer runs and the page
    // takes over the space.
    if (isHidden) bar.remove();
    else if (!bar.isConnected) this.el.append(bar);
    const list = bar.querySelector(".qv-bottom-nav-list");
    if (!list || isHidden) return;
    list.classList.toggle("qv-flex-right-align", menus.bottomBar.length === 1);
    patchMarkup(list, bottomBarTemplate(this.getBottomBarData(menus, !hasNoMenu)));
  }

  private getBottomBarData(menus: MobileMenus, hasMenu: boolean) {
    const { KIV, menu } = this;
    const { disabled, activePage, unreadNotifications, showSideMenu } = this.store.getState();
    // Each draw registers its items anew, so those of the previous draw have to go first.
    menu.clear();
    // The menu button stands for the pages in the side menu: it is active when one of them is
    // open. It signals unread messages only if no item in the bar links to them, so 3 unread
    // messages with such an item leave it unmarked.
    return {
      disabled,
      items: menus.bottomBar.map((item) => menu.add(item, activePage, unreadNotifications)),
      canLeave: hasMenu && disabled && KIV.isLoggedIn(),
      menuButton: hasMenu && {
        icon: getMenuButtonIcon(KIV),
        open: String(showSideMenu),
        active: menus.sideMenu.some((item) => isActiveMenuItem(item, activePage)),
        hasUnreadMessages: unreadNotifications > 0 && !menus.bottomBar.some(isLinkToMessages),
      },
    };
  }

  private fitPageBetweenBars(): void {
    // A bar that was removed or not found yet counts as zero height.
    const below = (this.bar?.isConnected && this.bar.offsetHeight) || 0;
    const above = this.find(".js-back-bar")?.offsetHeight ?? 0;
    setPageInsets(above, below);
    // The side menu gets the same insets as the page, so it covers neither bar.
    if (this.sideMenu) this.sideMenu.el.style.inset = `${above}px 0 ${below}px`;
  }
}
