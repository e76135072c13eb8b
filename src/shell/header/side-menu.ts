import type { Kiv } from "../../core/kiv.ts";
import { isUnproven } from "../../core/session/owed-proof.ts";
import { pageGlobals } from "../../core/start/globals.ts";
import { t } from "../../phrases/translator.ts";
import { fadeIn, fadeOut, View } from "../../screen/index.ts";
import { closeWithPhoneBack } from "../../utilities/phone-back.ts";
import type { HeaderActions } from "./actions.ts";
import { chooseLanguage } from "./languages.ts";
import { menuEntries } from "./menu-entries.ts";
import { type MenuItem, openMenuItem } from "./menu-item.ts";
import { getMobileMenus } from "./mobile-menus.ts";
import { redraw } from "./redraw.ts";
import sideMenu from "./side-menu.hbs";
import type { HeaderStore } from "./state.ts";
import { userSummary } from "./user-summary.ts";

const FADE_MS = 300;

/** What the clinic's app says of itself below the menu. */
function notes(KIV: Kiv): string[] {
  const { appVersion } = pageGlobals().customerConfig ?? {};
  return [
    KIV.config.isSettingOn("whiteKiv") ? "" : t("Powered by Velquin"),
    KIV.config.isMobileApp() && appVersion ? t("App Version", [appVersion]) : "",
  ].filter(Boolean);
}

/** The pages that found no place in the bottom bar. It covers the page above the bar while it is open. */
export class SideMenu extends View {
  private readonly menu: ReturnType<typeof menuEntries>;
  private keepPhoneBack = () => {};

  constructor(
    private readonly KIV: Kiv,
    private readonly store: HeaderStore,
    private readonly actions: HeaderActions,
  ) {
    super({ tagName: "nav", className: "qv-bottom-nav-collapsed-container" });
    this.menu = menuEntries(KIV);
    this.el.id = "qv-side-menu";
    this.el.setAttribute("aria-label", t("Menu"));
    this.el.dataset.e2eid = "mobile-side-menu";
  }

  override events() {
    return {
      "click [data-item]": this.menu.onClick((item) => this.open(item)),
      "click .qv-bottom-nav-collapsed": (event: Event, backdrop: HTMLElement) => {
        if (event.target === backdrop) this.actions.setShowSideMenu(false);
      },
    };
  }

  override onDestroy() {
    this.keepPhoneBack();
    this.coverPage(false);
  }

  /** Draws the menu into the place as the header's state says. */
  update(place: HTMLElement): void {
    const { showSideMenu, hideBottomBar } = this.store.getState();
    const isDue = showSideMenu && !hideBottomBar;
    const isShown = this.el.isConnected && !this.el.inert;
    if (isDue) redraw(this.el, sideMenu(this.menuData()));
    if (isDue === isShown) return;
    this.coverPage(isDue);
    this.keepPhoneBack();
    if (isDue) this.keepPhoneBack = closeWithPhoneBack(() => this.actions.setShowSideMenu(false));
    this.el.inert = !isDue;
    if (isDue) {
      place.append(this.el);
      fadeIn(this.el, FADE_MS);
      return;
    }
    const fading = hideBottomBar ? undefined : fadeOut(this.el, FADE_MS);
    const leave = () => {
      if (this.el.inert) this.el.remove();
    };
    if (fading) fading.onfinish = leave;
    else leave();
  }

  private coverPage(isCovered: boolean): void {
    const page = document.getElementById("main-wrapper-content-region");
    if (!page) return;
    page.inert = isCovered;
    // The oldest browsers know no `inert`.
    if (isCovered) page.setAttribute("aria-hidden", "true");
    else page.removeAttribute("aria-hidden");
    page[isCovered ? "addEventListener" : "removeEventListener"]("focusin", this.turnBack as EventListener);
  }

  /** Tab goes round in the menu and the bars. */
  private readonly turnBack = ({ relatedTarget }: FocusEvent) => {
    const controls = [...(this.el.parentElement?.querySelectorAll<HTMLElement>("a, button:enabled") ?? [])];
    controls.at(relatedTarget === controls[0] ? -1 : 0)?.focus();
  };

  private menuData() {
    const { KIV, menu } = this;
    const { activePage, loggedUser, unreadNotifications } = this.store.getState();
    menu.forget();
    return {
      user: loggedUser && !isUnproven(KIV) && userSummary(KIV, loggedUser),
      items: getMobileMenus(KIV).sideMenu.map((item) => menu.entry(item, activePage, unreadNotifications)),
      notes: notes(KIV),
    };
  }

  private open(item: MenuItem): void {
    if (item.config === "languageChoice") return void chooseLanguage(this.KIV);
    this.actions.setShowSideMenu(false);
    openMenuItem(this.KIV, item);
  }
}
