/*
 * Builds a view from the clinic's settings, the current page and the return address in the URL,
 * and puts it into the app's footer region. `registerFooter` ties this to the app's start and to
 * the "footer:show" event, and each run creates a new view. The view takes its template data from
 * `getFooterData` and renders again at every "subapp:start", because some of that data depends on
 * the page. The return address passes through `findClinicWebsiteUrl` both when rendering and when
 * the button is clicked.
 */
import type { Kiv } from "../../core/kiv.ts";
import { openUrlInThisWindow } from "../../core/navigation/leave-page.ts";
import type { Flag } from "../../core/platform-data.ts";
import { type SubApp, View } from "../../framework/index.ts";
import { t } from "../../translations/translator.ts";
import { empty, updateQuerystringUrlParameter } from "../../utilities/index.ts";
import { parseUrl } from "../../utilities/parse-url.ts";
import { isWebUrl } from "../../utilities/url-checks.ts";
import "./footer.css";
import "./footer.hbs";

/**
 * Merges the settings read here into the shared settings type, next to the code that uses them.
 */
declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    legacyName: string;
    /** URL of an image. */
    showFooterLogo: string;
    /** HTML that the clinic has written. */
    showFooterHtml: string;
    firstAvailLastSearchTimestamp: number | string;
    showActivitiesFirstAvailability: Flag;
  }
}

/**
 * Returns the URL of the clinic's website, or undefined if there is none. Ignores `javascript:` and other schemes,
 * which would run code in the app.
 */
function findClinicWebsiteUrl(KIV: Kiv): string | undefined {
  const url = KIV.querystring.kivIframeReturnPage ?? "";
  return isWebUrl(url) ? url : undefined;
}

export function getFooterData(KIV: Kiv) {
  const { config } = KIV;
  const isSet = (name: Parameters<typeof config.getInstanceConfig>[0]) => !empty(config.getInstanceConfig(name));
  const page = KIV.getPageFromRoute();
  // Needs all three: a stored timestamp, the setting switched on, and a search page or a page
  // whose name contains "availabilities".
  const showsFirstAvailabilities =
    isSet("firstAvailLastSearchTimestamp") &&
    config.isSettingOn("showActivitiesFirstAvailability") &&
    (KIV.isSearchPage(page) || page.includes("availabilities"));
  const kivIframeReturnPage = config.isMobile() ? findClinicWebsiteUrl(KIV) : undefined;
  // Spreading `false` or `undefined` adds no key, so the template gets a key only if its condition
  // holds. The logo has priority: if both the logo and the HTML are set, only `show_footer_logo`
  // is passed on.
  return {
    ...(config.getInstanceConfig("legacyName") === "drusk" && { druskFooter: true }),
    ...(isSet("showFooterLogo") && { show_footer_logo: config.getInstanceConfig("showFooterLogo") }),
    ...(!isSet("showFooterLogo") &&
      isSet("showFooterHtml") && { show_footer_html: config.getInstanceConfig("showFooterHtml") }),
    ...(showsFirstAvailabilities && { showFirstAvailabilities: true }),
    ...(kivIframeReturnPage && {
      kivIframeReturnPage,
      // Shows the host of the return URL, so that the user knows where the button leads. A link to the app can set any
      // return URL.
      returnHost: parseUrl(kivIframeReturnPage)?.host,
      btnReturnPageBottomStyle: KIV.getCurrentPage() === "find_location" ? "65px" : 0,
    }),
    ...(!config.isSettingOn("whiteKiv") && { showPoweredBy: true }),
    currentPage: KIV.currentApp?.page ?? "",
    KivAwaitingTime: t("Kiv Awaiting Time"),
  };
}

class Footer extends View {
  readonly templateName = "footer";
  override behaviorNames = ["ViewTemplateBehavior"];

  constructor(private readonly KIV: Kiv) {
    super({ className: "qv-container" });
  }

  override data() {
    return getFooterData(this.KIV);
  }

  override events() {
    const { KIV } = this;
    return {
      "click #kiv_waiting_time_div": () => KIV.changePage("first_availability"),
      "click .qv_logo": (event: Event, target: HTMLElement) => {
        event.preventDefault();
        KIV.TM.openNewTabLink(target.getAttribute("href") ?? "");
      },
      "click #iFrameReturnPageBtn": (event: Event) => {
        event.preventDefault();
        // Reads the address again instead of taking it from the button, so the same scheme check
        // applies to the click. Without a web address, the click does nothing.
        const returnUrl = findClinicWebsiteUrl(KIV);
        if (returnUrl)
          openUrlInThisWindow(updateQuerystringUrlParameter(returnUrl, "dontLetKivIframeBecomeParentOnMobile", 1));
      },
    };
  }

  override onShow() {
    this.listenTo(this.KIV, "subapp:start", () => this.render());
  }
}

export interface FooterApp extends SubApp {
  Show: { Controller: { showFooter(): void }; View: { Footer: new (KIV: Kiv) => View } };
}

export function registerFooter(KIV: Kiv): void {
  // Reads `KIV.footerRegion` only when it runs, so the region need not exist yet at registration.
  // `void` drops the result of `show`, to fit the `showFooter(): void` signature.
  const showFooter = () => void KIV.footerRegion.show(new Footer(KIV));
  const app: FooterApp = {
    name: "FooterApp",
    page: "footer",
    Show: { Controller: { showFooter }, View: { Footer } },
  };
  KIV.registerSubApp(app);
  KIV.on("footer:show", showFooter);
  KIV.addInitializer(showFooter);
}
