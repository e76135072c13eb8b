/*
 * Draws the header's overlay menu and keeps the page behind it out of reach while it is open.
 * `update` is the hub: it compares the header store's state with what is in the DOM, then renders,
 * fades in or fades out. Clicks and the phone's back button do not touch the DOM themselves but
 * set `showSideMenu` through the actions, so a change becomes visible at the next `update`.
 */
import type { Kiv } from "../../core/kiv.ts";
import { isUnverified } from "../../core/session/pending-verification.ts";
import { getPageGlobals } from "../../core/start/globals.ts";
import { fadeIn, fadeOut, View } from "../../framework/index.ts";
import { t } from "../../translations/translator.ts";
import { closeOnPhoneBack } from "../../utilities/phone-back-button.ts";
import type { HeaderStore } from "./header-store.ts";
import type { HeaderStoreActions } from "./header-store-actions.ts";
import { showLazyLanguageDialog } from "./languages.ts";
import { type MenuItem, openMenuItem } from "./menu-item.ts";
import { createRenderedMenuItemRegistry } from "./menu-item-registry.ts";
import { getMobileMenus } from "./mobile-menus.ts";
import { patchMarkup } from "./patch-markup.ts";
import sideMenuTemplate from "./side-menu.hbs";
import { getUserSummary } from "./user-summary.ts";

const SIDE_MENU_FADE_MS = 300;

/** Returns the texts below the menu, such as the app's version. */
function getAppInfoTexts(KIV: Kiv): string[] {
  const { appVersion } = getPageGlobals().customerConfig ?? {};
  // Texts that do not apply become "" and are filtered out, so with `whiteKiv` on and outside the
  // mobile app the result is an empty list.
  return [
    KIV.config.isSettingOn("whiteKiv") ? "" : t("Powered by Velquin"),
    KIV.config.isMobileApp() && appVersion ? t("App Version", [appVersion]) : "",
  ].filter(Boolean);
}

/** The menu with the pages that are not in the bottom bar. It covers the page while it is open. */
export class SideMenu extends View {
  private readonly menu: ReturnType<typeof createRenderedMenuItemRegistry>;
  private releasePhoneBack = () => {};

  constructor(
    private readonly KIV: Kiv,
    private readonly store: HeaderStore,
    private readonly actions: HeaderStoreActions,
  ) {
    super({ tagName: "nav", className: "qv-bottom-nav-collapsed-container" });
    this.menu = createRenderedMenuItemRegistry(KIV);
    this.el.id = "qv-side-menu";
    this.el.setAttribute("aria-label", t("Menu"));
    this.el.dataset.e2eid = "mobile-side-menu";
  }

  override events() {
    return {
      "click [data-item]": this.menu.onClick((item) => this.open(item)),
      "click .qv-bottom-nav-collapsed": (event: Event, backdrop: HTMLElement) => {
        // Clicks on elements inside the backdrop bubble up to this handler too, so only a click on
        // the backdrop itself closes the menu.
        if (event.target === backdrop) this.actions.setShowSideMenu(false);
      },
    };
  }

  /**
   * The back button handler and the inert page lie outside this view's element, so they have to be
   * undone here if the menu is destroyed while open.
   */
  override onDestroy() {
    this.releasePhoneBack();
    this.setPageInert(false);
  }

  /** Shows, updates or removes the menu according to the header's store. */
  update(container: HTMLElement): void {
    const { showSideMenu, hideBottomBar } = this.store.getState();
    const shouldBeShown = showSideMenu && !hideBottomBar;
    // During the fade-out the element is still connected but already inert, so it counts as
    // closed, and opening it again then runs the full opening path.
    const isShown = this.el.isConnected && !this.el.inert;
    if (shouldBeShown) patchMarkup(this.el, sideMenuTemplate(this.menuData()));
    // Without this return, each update of an open menu would start the fade-in and register the
    // back button handler again.
    if (shouldBeShown === isShown) return;
    this.setPageInert(shouldBeShown);
    this.releasePhoneBack();
    if (shouldBeShown) this.releasePhoneBack = closeOnPhoneBack(() => this.actions.setShowSideMenu(false));
    this.el.inert = !shouldBeShown;
    if (shouldBeShown) {
      container.append(this.el);
      fadeIn(this.el, SIDE_MENU_FADE_MS);
      return;
    }
    const fadeAnimation = hideBottomBar ? undefined : fadeOut(this.el, SIDE_MENU_FADE_MS);
    const removeMenu = () => {
      // If the menu was opened again during the fade-out, it is no longer inert and must stay.
      if (this.el.inert) this.el.remove();
    };
    if (fadeAnimation) fadeAnimation.onfinish = removeMenu;
    else removeMenu();
  }

  private setPageInert(isInert: boolean): void {
    const page = document.getElementById("main-wrapper-content-region");
    if (!page) return;
    page.inert = isInert;
    // Also sets `aria-hidden` for older browsers, which do not support `inert`.
    if (isInert) page.setAttribute("aria-hidden", "true");
    else page.removeAttribute("aria-hidden");
    // Removing the listener works only with the same function object that was added, which is why
    // `trapFocus` is a field and not a method.
    page[isInert ? "addEventListener" : "removeEventListener"]("focusin", this.trapFocus as EventListener);
  }

  /** Keeps the keyboard focus in the menu and the bars. */
  private readonly trapFocus = ({ relatedTarget }: FocusEvent) => {
    const controls = [...(this.el.parentElement?.querySelectorAll<HTMLElement>("a, button:enabled") ?? [])];
    // `relatedTarget` is the element that focus came from. With controls A, B and C, going
    // backwards from A into the page leads to C, and going forwards from C leads to A.
    controls.at(relatedTarget === controls[0] ? -1 : 0)?.focus();
  };

  private menuData() {
    const { KIV, menu } = this;
    const { activePage, loggedUser, unreadNotifications } = this.store.getState();
    // Each render adds its items again, so the registry is emptied first.
    menu.clear();
    return {
      user: loggedUser && !isUnverified(KIV) && getUserSummary(KIV, loggedUser),
      items: getMobileMenus(KIV).sideMenu.map((item) => menu.add(item, activePage, unreadNotifications)),
      notes: getAppInfoTexts(KIV),
    };
  }

  private open(item: MenuItem): void {
    // The language dialog opens without closing the menu, unlike the other items.
    if (item.config === "languageChoice") return void showLazyLanguageDialog(this.KIV);
    this.actions.setShowSideMenu(false);
    openMenuItem(this.KIV, item);
  }
}
