/*
 * Builds the page header and replaces it on demand. The controller method, the "header:show" event
 * and the initializer all end in a new HeaderView in the header region. Once shown, that view
 * creates a store and its actions, connects them to the app, and passes the store on to either the
 * phone bars or the desktop navbar.
 */
import type { Kiv } from "../../core/kiv.ts";
import { type SubApp, templateEngine, View } from "../../framework/index.ts";
import { empty } from "../../utilities/index.ts";
import { connectHeader } from "./connect-header.ts";
import { DesktopNavbar } from "./desktop-navbar.ts";
import { createHeaderStoreActions, createHeaderStoreFromKiv } from "./header-store-actions.ts";
import "./header.css";
import "./phone-menu.css";
import "./certification.css";
import "./menu-icons.ts";
import { MobileBars } from "./mobile-bars.ts";

export interface HeaderApp extends SubApp {
  /** Runs the latest back action that the page has registered. */
  showBackCallback?: () => void;
  Controller: { showHeader(options?: { forceDisabled?: boolean }): void };
}

declare module "../../core/kiv.ts" {
  interface AppMembers {
    HeaderApp: HeaderApp;
  }
}

class HeaderView extends View {
  /**
   * Stays empty, because `onShow` appends the navbar itself or, on phones, fills another region.
   */
  override template = () => "";

  constructor(
    private readonly KIV: Kiv,
    private readonly forceDisabled?: boolean,
  ) {
    super();
  }

  override onShow() {
    const { KIV } = this;
    document.documentElement.classList.toggle("qv-layout-mobile", KIV.config.isMobile());
    const store = createHeaderStoreFromKiv(KIV, this.forceDisabled);
    const actions = createHeaderStoreActions(KIV, store);
    connectHeader(KIV, this, store, actions);
    // Each header starts with a new store, so one that is shown while an app is open has to be
    // given its page here.
    if (KIV.currentApp) actions.setRightPage();
    KIV.execute("KIV:banner:show");
    const { permanentAlert } = KIV.querystring;
    // Escapes the text, because the alert shows HTML and anybody can write a URL.
    if (!empty(permanentAlert)) {
      KIV.execute("KIV:permanentAlert:show", templateEngine.escapeExpression(permanentAlert));
    }
    if (KIV.config.isMobile()) {
      KIV.mobileMenuRegion.show(new MobileBars(KIV, store, actions));
      return;
    }
    const navbar = new DesktopNavbar(KIV, store);
    this.el.append(navbar.render().el);
    navbar.show();
    // The navbar is appended by hand and not shown in a region, so its end has to be tied to this
    // view's.
    this.on("destroy", () => navbar.destroy());
  }

  override onDestroy() {
    // Also removes the mobile bars, because the next header may have the desktop layout.
    this.KIV.mobileMenuRegion.reset();
  }
}

export function registerHeader(KIV: Kiv): void {
  const app: HeaderApp = {
    name: "HeaderApp",
    page: "header",
    Controller: {
      // The default `{}` is needed because the initializer passes no options, and destructuring
      // undefined would throw.
      showHeader: ({ forceDisabled } = {}) => void KIV.headerRegion.show(new HeaderView(KIV, forceDisabled)),
    },
  };
  KIV.registerSubApp(app);
  KIV.HeaderApp = app;
  KIV.on("header:show", (forceDisabled) => app.Controller.showHeader({ forceDisabled }));
  KIV.addInitializer(() => app.Controller.showHeader());
}
