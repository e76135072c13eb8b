import { isOn } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { View } from "../../screen/index.ts";
import type { HeaderActions } from "./actions.ts";
import { isActive } from "./active-page.ts";
import backBar from "./back-bar.hbs";
import barActions from "./bar-actions.hbs";
import bottomBar from "./bottom-bar.hbs";
import { showCertification } from "./certification.ts";
import clinicBar from "./clinic-bar.hbs";
import { chooseLanguage, offersLanguages } from "./languages.ts";
import { leadsToMessages, menuEntries } from "./menu-entries.ts";
import { logoutFromMenu, openMenuItem } from "./menu-item.ts";
import { getMobileMenus, type MobileMenus, menuButtonIcon } from "./mobile-menus.ts";
import { redraw } from "./redraw.ts";
import type { SideMenu } from "./side-menu.ts";
import type { HeaderStore } from "./state.ts";
import { signedInName } from "./user-summary.ts";

const skeleton = () => `
  <div class="js-back-bar"></div>
  <div class="qv-bottom-nav-container qv-js-bottom-nav-container noprint" id="qv-js-bottom-bar-nav-container">
    <div class="qv-nav-bottom-nav-space">
      <nav class="qv-bottom-nav"><ul class="qv-bottom-nav-list"></ul></nav>
    </div>
  </div>`;

/** The line is the first page's. */
const AHEAD_MS = 2000;

/** Leaves the page what the bars do not take. */
function fitPage(above: number, below: number): void {
  const page = document.getElementById("main-wrapper-content-region");
  if (!page) return;
  if (above + below === 0) page.removeAttribute("style");
  else page.style.cssText = `height: calc(100% - ${above + below}px); top: ${above}px; bottom: ${below}px;`;
}

/** The phone layout's header: the way back on top, the menu below. */
export class MobileBars extends View {
  override template = skeleton;
  private readonly menu: ReturnType<typeof menuEntries>;
  private sideMenu: SideMenu | undefined;
  private sideMenuCode: Promise<void> | undefined;
  private readonly size = new ResizeObserver(() => this.fit());
  private readonly lifetime = new AbortController();
  private bar: HTMLElement | null = null;

  constructor(
    private readonly KIV: Kiv,
    private readonly store: HeaderStore,
    private readonly actions: HeaderActions,
  ) {
    super({ className: "qv-mobile-bars" });
    this.menu = menuEntries(KIV);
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
      "click .js-language": () => chooseLanguage(KIV),
      "click .js-menu": () => actions.setShowSideMenu(!this.store.getState().showSideMenu),
    };
  }

  override onShow() {
    this.bar = this.find(".qv-js-bottom-nav-container");
    const { signal } = this.lifetime;
    document.addEventListener("keydown", ({ key }) => key === "Escape" && this.closeSideMenu(), { signal });
    void showCertification(this.KIV, signal, (strip) => this.bar?.firstElementChild?.prepend(strip));
    setTimeout(() => this.loadSideMenu(), AHEAD_MS);
    for (const bar of this.findAll(".js-back-bar, .qv-js-bottom-nav-container")) this.size.observe(bar);
    this.store.subscribe(() => this.update());
    this.update();
  }

  override onDestroy() {
    this.lifetime.abort();
    this.size.disconnect();
    this.sideMenu?.destroy();
    fitPage(0, 0);
  }

  /** Its code comes once the first page is there, or with the tap when that is earlier. */
  private loadSideMenu(): void {
    const { KIV, store, actions } = this;
    void import("./rare-icons.ts").catch(KIV.log);
    this.sideMenuCode ??= KIV.retryLoad(() => import("./side-menu.ts")).then(
      ({ SideMenu }) => {
        if (this.isDestroyed) return;
        this.sideMenu = new SideMenu(KIV, store, actions);
        this.sideMenu.render();
        this.fit();
        this.sideMenu.update(this.el);
      },
      (failure) => {
        KIV.log(failure);
        this.sideMenuCode = undefined;
        if (!this.isDestroyed) actions.setShowSideMenu(false);
      },
    );
  }

  private closeSideMenu(): void {
    // A dialog over the menu takes the key for itself.
    if (!this.store.getState().showSideMenu || document.querySelector("dialog[open]")) return;
    this.actions.setShowSideMenu(false);
    this.find(".js-menu")?.focus();
  }

  private update(): void {
    if (this.isDestroyed) return;
    const { showBack, activePage, disabled, hideBottomBar } = this.store.getState();
    const hasWayBack = showBack !== false && showBack.show && activePage.page !== "home";
    // Without a menu below, everybody still has to find the way out, and their language.
    const canLeave = this.KIV.isLoggedIn() && (this.isMenuless() || (disabled && hideBottomBar));
    const canSwitch = this.isMenuless() && offersLanguages(this.KIV);
    const who = signedInName(this.KIV);
    const actions = barActions({ canLeave, canSwitch, who }).trim();
    const back = this.find(".js-back-bar");
    if (back)
      redraw(
        back,
        hasWayBack ? backBar({ title: showBack.text ?? activePage.title, actions }) : clinicBar(this.clinic(actions)),
      );
    this.updateBottomBar();
    if (this.sideMenu) this.sideMenu.update(this.el);
    else if (this.store.getState().showSideMenu) this.loadSideMenu();
  }

  /** A page around the app says by itself whose it is. */
  private clinic(actions: string) {
    const { config } = this.KIV;
    const clinic = config.isInIFrame() ? "" : config.getInstanceConfig("title");
    return { clinic, actions, isNeeded: clinic || actions };
  }

  /** One person after another at a kiosk, and whoever comes for one visit only. */
  private isMenuless(): boolean {
    const { KIV } = this;
    return Boolean(KIV.isKioskKiv()) || KIV.config.isOtuFirst(KIV) || KIV.config.isOtuPost(KIV);
  }

  private updateBottomBar(): void {
    const { KIV, bar } = this;
    const menus = getMobileMenus(KIV);
    const { config } = KIV;
    const hasNoMenu = !isOn(config.getInstanceConfig("menuVisibility")?.mobile) && config.isSettingOn("whiteKiv");
    const isHidden =
      this.store.getState().hideBottomBar ||
      (hasNoMenu && menus.bottomBar.length === 0) ||
      this.isMenuless() ||
      KIV.isAuthModeEnabled();
    if (!bar) return;
    if (isHidden) bar.remove();
    else if (!bar.isConnected) this.el.append(bar);
    const list = bar.querySelector(".qv-bottom-nav-list");
    if (!list || isHidden) return;
    list.classList.toggle("qv-flex-right-align", menus.bottomBar.length === 1);
    redraw(list, bottomBar(this.barData(menus, !hasNoMenu)));
  }

  private barData(menus: MobileMenus, hasMenu: boolean) {
    const { KIV, menu } = this;
    const { disabled, activePage, unreadNotifications, showSideMenu } = this.store.getState();
    menu.forget();
    return {
      disabled,
      items: menus.bottomBar.map((item) => menu.entry(item, activePage, unreadNotifications)),
      canLeave: hasMenu && disabled && KIV.isLoggedIn(),
      menuButton: hasMenu && {
        icon: menuButtonIcon(KIV),
        open: String(showSideMenu),
        active: menus.sideMenu.some((item) => isActive(item, activePage)),
        hasNews: unreadNotifications > 0 && !menus.bottomBar.some(leadsToMessages),
      },
    };
  }

  private fit(): void {
    const below = (this.bar?.isConnected && this.bar.offsetHeight) || 0;
    const above = this.find(".js-back-bar")?.offsetHeight ?? 0;
    fitPage(above, below);
    if (this.sideMenu) this.sideMenu.el.style.inset = `${above}px 0 ${below}px`;
  }
}
