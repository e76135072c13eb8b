/*
 * Draws the desktop header once from its own template and then rewrites only the menu list inside
 * it whenever the header store changes. Showing the view attaches the dropdown behavior, requests
 * the rating strip, subscribes to the store and runs a first update. Each update reads the store,
 * builds the menu data and patches the resulting markup into the list. While that data is built,
 * every entry is added to a registry, and clicks on rendered entries are handed to the registry's
 * click handler. One abort controller ends the listeners when the view is destroyed.
 */
import type { Kiv } from "../../core/kiv.ts";
import { isFlagOn } from "../../core/platform-data.ts";
import { getPendingVerification } from "../../core/session/pending-verification.ts";
import { View } from "../../framework/index.ts";
import { empty } from "../../utilities/index.ts";
import { showCertification } from "./certification.ts";
import desktopNavbarTemplate from "./desktop-navbar.hbs";
import { setUpDropdowns } from "./dropdowns.ts";
import type { HeaderStore } from "./header-store.ts";
import { getLanguageChoices, switchLanguage } from "./languages.ts";
import { buildMainMenu } from "./main-menu.ts";
import { createRenderedMenuItemRegistry } from "./menu-item-registry.ts";
import navbarMenuTemplate from "./navbar-menu.hbs";
import { patchMarkup } from "./patch-markup.ts";
import { buildRightMenu, isInsideBackOffice, type RightMenu } from "./right-menu.ts";
import { getSignedInName } from "./user-summary.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    showHeaderLogo: string;
  }
}

/** Space below an open dropdown. The iframe grows if the dropdown would not fit. */
const SPACE_BELOW_LIST_PX = 10;

export class DesktopNavbar extends View {
  override template = desktopNavbarTemplate;
  private readonly menu: ReturnType<typeof createRenderedMenuItemRegistry>;
  private readonly lifetime = new AbortController();
  /**
   * Does nothing until `onShow` puts the real function here, so the click handlers can call it
   * without a check.
   */
  private closeMenus = () => {};
  private strip: HTMLElement | undefined;

  constructor(
    private readonly KIV: Kiv,
    private readonly store: HeaderStore,
  ) {
    super({ className: "qv-header" });
    this.menu = createRenderedMenuItemRegistry(KIV);
  }

  override data() {
    const { config, querystring } = this.KIV;
    const logo = !config.isNewLauncher() && config.getInstanceConfig("showHeaderLogo");
    return {
      logo,
      smallLogo: config.isInIFrame() && empty(querystring.kivLauncher),
      // Shows no clinic name inside an iframe, because the parent page shows it.
      clinic: config.isInIFrame() ? "" : config.getInstanceConfig("title"),
    };
  }

  override events() {
    const open = this.menu.onClick();
    return {
      "click [data-item]": (event: Event, target: HTMLElement) => {
        // A click on an entry inside a dropdown does not count as a press outside it, so the
        // dropdown would stay open without this call.
        this.closeMenus();
        open(event, target);
      },
      "click .language_tab [value]": (_: Event, { value }: HTMLElement & { value?: string }) => {
        this.closeMenus();
        if (value) switchLanguage(this.KIV, value);
      },
    };
  }

  override onShow() {
    const { KIV } = this;
    this.closeMenus = setUpDropdowns(this.el, this.lifetime.signal, (list) => {
      if (!list) return KIV.TM.resizeThisFrame();
      // With a list that ends at 640 and a body that ends at 600, the overhang is 40 and the frame
      // is asked for 50 extra pixels. A list that ends within the body changes nothing.
      const overhang = list.getBoundingClientRect().bottom - document.body.getBoundingClientRect().bottom;
      if (overhang > 0) KIV.TM.resizeThisFrame(overhang + SPACE_BELOW_LIST_PX);
    });
    // Inserts the rating below the header, so that it scrolls away with the page.
    void showCertification(KIV, this.lifetime.signal, (strip) => {
      this.strip = strip;
      KIV.headerRegion.el.after(strip);
    });
    // Subscribing does not call the listener, so the direct call below draws the menus for the
    // first time.
    this.store.subscribe(() => this.update());
    this.update();
  }

  override onDestroy() {
    this.lifetime.abort();
  }

  private isNavbarHidden(): boolean {
    const { KIV } = this;
    return (
      KIV.isAuthModeEnabled() ||
      (!empty(KIV.fromBackOffice()) && KIV.getCurrentPage() === "payment") ||
      !isFlagOn(KIV.config.getInstanceConfig("menuVisibility")?.desktop)
    );
  }

  private update(): void {
    // The store has no way to unsubscribe, so it still calls this method after the view is gone.
    if (this.isDestroyed) return;
    const isNavbarHidden = this.isNavbarHidden();
    // The strip is placed after the header region and not inside this element, so it has to be
    // hidden separately. It is undefined until the rating has arrived.
    for (const row of [this.el, this.strip]) row?.classList.toggle("qv-hide", isNavbarHidden);
    const list = this.find(".qv-navbar-menu");
    if (!list) return;
    // Keeps an open menu open when a page finishes loading.
    const openIndex = this.findAll(".dropdown").findIndex((dropdown) => dropdown.matches(".open"));
    // For a hidden navbar `menuData` does not run, so the registry keeps the entries of the last
    // visible menu.
    patchMarkup(list, isNavbarHidden ? "" : navbarMenuTemplate(this.menuData()));
    // The index is -1 if no dropdown was open. That finds no element, and nothing is reopened.
    const openDropdown = this.findAll(".dropdown")[openIndex];
    openDropdown?.classList.add("open");
    openDropdown?.querySelector(".dropdown-toggle")?.setAttribute("aria-expanded", "true");
  }

  private menuData() {
    const { KIV, menu } = this;
    const { disabled, activePage, hideHeader } = this.store.getState();
    const rightMenu = buildRightMenu(KIV, disabled);
    const entries = (items: Parameters<typeof menu.add>[0][] = []) => items.map((item) => menu.add(item, activePage));
    // Must run before the first entry is added. `userMenu` adds to the same registry further down,
    // so clearing it later would drop entries that are about to be rendered.
    menu.clear();
    const actions = hideHeader ? [] : entries(buildMainMenu(KIV));
    const additional = hideHeader || isInsideBackOffice(KIV) ? [] : entries(rightMenu?.additionalMenu);
    return {
      disabled,
      hasActions: actions.length + additional.length > 0,
      actions,
      additional,
      user: rightMenu && this.userMenu(rightMenu),
    };
  }

  private userMenu({ profile, leave, support, languages }: RightMenu) {
    const { KIV, menu } = this;
    const { disabled, activePage } = this.store.getState();
    const entry = (item: Parameters<typeof menu.add>[0]) => menu.add(item, activePage);
    // A profile that is a list fills `account`, and a profile that is one item fills `single`, so
    // the template never gets both. Support stays usable in a disabled header while the pending
    // verification is an invitation.
    return {
      account: Array.isArray(profile) && profile.map(entry),
      who: getSignedInName(KIV),
      single: profile && !Array.isArray(profile) && { ...entry(profile), active: activePage.page === "login" },
      // Shows the name next to the sign-out button, so that the next person at a shared computer does not book in that
      // user's name.
      named: profile && !Array.isArray(profile) && KIV.isLoggedIn(),
      // Disables the button only for one-time users. Other users with a pending step, such as a new password, must be
      // able to sign out.
      singleDisabled: disabled && KIV.isOneTimeUser(),
      leave: leave && entry(leave),
      support: support && entry(support),
      supportDisabled: disabled && getPendingVerification(KIV) !== "invitation",
      languages: languages && getLanguageChoices(KIV, languages),
    };
  }
}
