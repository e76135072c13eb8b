import type { Flag } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { leaveTo } from "../../core/navigation/leave-page.ts";
import { t } from "../../phrases/translator.ts";
import { type SubApp, View } from "../../screen/index.ts";
import { isWebAddress } from "../../utilities/app-scheme.ts";
import { empty, updateQuerystringUrlParameter } from "../../utilities/index.ts";
import { parseAddress } from "../../utilities/web-address.ts";
import "./footer.css";
import "./footer.hbs";

declare module "../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    legacyName: string;
    /** Address of an image. */
    showFooterLogo: string;
    /** The clinic's own markup. */
    showFooterHtml: string;
    firstAvailLastSearchTimestamp: number | string;
    showActivitiesFirstAvailability: Flag;
  }
}

/** The clinic's page around the app names the way back to itself; anything but a web address would run here. */
function returnAddress(KIV: Kiv): string | undefined {
  const address = KIV.querystring.kivIframeReturnPage ?? "";
  return isWebAddress(address) ? address : undefined;
}

export function footerData(KIV: Kiv) {
  const { config } = KIV;
  const isSet = (name: Parameters<typeof config.getInstanceConfig>[0]) => !empty(config.getInstanceConfig(name));
  const page = KIV.getPageFromRoute();
  const offersFirstAvailabilities =
    isSet("firstAvailLastSearchTimestamp") &&
    config.isSettingOn("showActivitiesFirstAvailability") &&
    (KIV.isSearchPage(page) || page.includes("availabilities"));
  const kivIframeReturnPage = config.isMobile() ? returnAddress(KIV) : undefined;
  return {
    ...(config.getInstanceConfig("legacyName") === "drusk" && { druskFooter: true }),
    ...(isSet("showFooterLogo") && { show_footer_logo: config.getInstanceConfig("showFooterLogo") }),
    ...(!isSet("showFooterLogo") &&
      isSet("showFooterHtml") && { show_footer_html: config.getInstanceConfig("showFooterHtml") }),
    ...(offersFirstAvailabilities && { showFirstAvailabilities: true }),
    ...(kivIframeReturnPage && {
      kivIframeReturnPage,
      // A link may name any site; whoever goes there should know which.
      returnHost: parseAddress(kivIframeReturnPage)?.host,
      btnReturnPageBottomStyle: KIV.getCurrentPage() === "find_location" ? "65px" : 0,
    }),
    ...(!config.isSettingOn("whiteKiv") && { showPoweredBy: true }),
    currentPage: KIV.currentApp?.page ?? "",
    KivAwaitingTime: t("Kiv Awaiting Time"),
  };
}

class Footer extends View {
  readonly templateName = "footer";
  override behaviors = ["ViewTemplateBehavior"];

  constructor(private readonly KIV: Kiv) {
    super({ className: "qv-container" });
  }

  override data() {
    return footerData(this.KIV);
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
        const address = returnAddress(KIV);
        if (address) leaveTo(updateQuerystringUrlParameter(address, "dontLetKivIframeBecomeParentOnMobile", 1));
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
