import { isOn } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { owedProof } from "../../core/session/owed-proof.ts";
import { View } from "../../screen/index.ts";
import { empty } from "../../utilities/index.ts";
import { showCertification } from "./certification.ts";
import desktopNavbar from "./desktop-navbar.hbs";
import { dropdowns } from "./dropdowns.ts";
import { offeredLanguages, switchLanguage } from "./languages.ts";
import { buildMainMenu } from "./main-menu.ts";
import { menuEntries } from "./menu-entries.ts";
import navbarMenu from "./navbar-menu.hbs";
import { redraw } from "./redraw.ts";
import { buildRightMenu, isInsideBackOffice, type RightMenu } from "./right-menu.ts";
import type { HeaderStore } from "./state.ts";
import { signedInName } from "./user-summary.ts";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    showHeaderLogo: string;
  }
}

/** Room that an embedding page adds below an open list. */
const FRAME_MARGIN = 10;

export class DesktopNavbar extends View {
  override template = desktopNavbar;
  private readonly menu: ReturnType<typeof menuEntries>;
  private readonly lifetime = new AbortController();
  private closeMenus = () => {};
  private strip: HTMLElement | undefined;

  constructor(
    private readonly KIV: Kiv,
    private readonly store: HeaderStore,
  ) {
    super({ className: "qv-header" });
    this.menu = menuEntries(KIV);
  }

  override data() {
    const { config, querystring } = this.KIV;
    const logo = !config.isNewLauncher() && config.getInstanceConfig("showHeaderLogo");
    return {
      logo,
      smallLogo: config.isInIFrame() && empty(querystring.kivLauncher),
      // A page around the app says itself whose it is.
      clinic: config.isInIFrame() ? "" : config.getInstanceConfig("title"),
    };
  }

  override events() {
    const open = this.menu.onClick();
    return {
      "click [data-item]": (event: Event, target: HTMLElement) => {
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
    this.closeMenus = dropdowns(this.el, this.lifetime.signal, (list) => {
      if (!list) return KIV.TM.resizeThisFrame();
      const overhang = list.getBoundingClientRect().bottom - document.body.getBoundingClientRect().bottom;
      if (overhang > 0) KIV.TM.resizeThisFrame(overhang + FRAME_MARGIN);
    });
    // Below the header, which stays in sight: the reviews scroll away with the page.
    void showCertification(KIV, this.lifetime.signal, (strip) => {
      this.strip = strip;
      KIV.headerRegion.el.after(strip);
    });
    this.store.subscribe(() => this.update());
    this.update();
  }

  override onDestroy() {
    this.lifetime.abort();
  }

  private isLeftOut(): boolean {
    const { KIV } = this;
    return (
      KIV.isAuthModeEnabled() ||
      (!empty(KIV.fromBackOffice()) && KIV.getCurrentPage() === "payment") ||
      !isOn(KIV.config.getInstanceConfig("menuVisibility")?.desktop)
    );
  }

  private update(): void {
    if (this.isDestroyed) return;
    const isLeftOut = this.isLeftOut();
    for (const row of [this.el, this.strip]) row?.classList.toggle("qv-hide", isLeftOut);
    const list = this.find(".qv-navbar-menu");
    if (!list) return;
    // A page that has arrived meanwhile must not close the menu that the person has opened.
    const opened = this.findAll(".dropdown").findIndex((dropdown) => dropdown.matches(".open"));
    redraw(list, isLeftOut ? "" : navbarMenu(this.menuData()));
    const again = this.findAll(".dropdown")[opened];
    again?.classList.add("open");
    again?.querySelector(".dropdown-toggle")?.setAttribute("aria-expanded", "true");
  }

  private menuData() {
    const { KIV, menu } = this;
    const { disabled, activePage, hideHeader } = this.store.getState();
    const right = buildRightMenu(KIV, disabled);
    const entries = (items: Parameters<typeof menu.entry>[0][] = []) =>
      items.map((item) => menu.entry(item, activePage));
    menu.forget();
    const actions = hideHeader ? [] : entries(buildMainMenu(KIV));
    const additional = hideHeader || isInsideBackOffice(KIV) ? [] : entries(right?.additionalMenu);
    return {
      disabled,
      hasActions: actions.length + additional.length > 0,
      actions,
      additional,
      user: right && this.userMenu(right),
    };
  }

  private userMenu({ profile, leave, support, languages }: RightMenu) {
    const { KIV, menu } = this;
    const { disabled, activePage } = this.store.getState();
    const entry = (item: Parameters<typeof menu.entry>[0]) => menu.entry(item, activePage);
    return {
      account: Array.isArray(profile) && profile.map(entry),
      who: signedInName(KIV),
      single: profile && !Array.isArray(profile) && { ...entry(profile), active: activePage.page === "login" },
      // Beside the way out: at a shared computer the next person must not book in their name.
      named: profile && !Array.isArray(profile) && KIV.isLoggedIn(),
      // Somebody who still owes a code or a new password must be able to leave.
      singleDisabled: disabled && KIV.isOneTimeUser(),
      leave: leave && entry(leave),
      support: support && entry(support),
      supportDisabled: disabled && owedProof(KIV) !== "invitation",
      languages: languages && offeredLanguages(KIV, languages),
    };
  }
}
