/*
 * Fetches a clinic's rating and draws it into an element supplied by the caller. The request
 * starts in `onShow`, and the template is set only after a usable response, followed by another
 * render. Without such a response, the element is hidden.
 */
import type { Kiv } from "../../core/kiv.ts";
import { type Template, View } from "../../framework/index.ts";
import { t } from "../../translations/translator.ts";
import certificationStripTemplate from "./certification-strip.hbs";

/** The rating of the clinic by its patients, certified by an independent organisation. */
interface CertifiedRating {
  url: string;
  stars: number | string;
  certificate_value: number | string;
  total_opinion_count: number | string;
}

/** Country whose version of the seal is shown, by the clinic's default phone prefix. */
const SEAL_COUNTRIES_BY_PREFIX: Record<string, string | undefined> = {
  "+90": "TR",
  "+49": "DE",
  "+39": "IT",
  "+420": "CZ",
  "+48": "PL",
};

/**
 * The prefix "+49" leads to "DE.svg". A missing or unlisted prefix leads to "default.svg".
 */
function getCertificationLogoUrl(KIV: Kiv): string {
  const country = SEAL_COUNTRIES_BY_PREFIX[KIV.config.getInstanceConfig("defaultPrefix") ?? ""] ?? "default";
  return `${KIV.config.getKivImageBaseUrl()}/certification-widget/${country}.svg`;
}

/** Shows the clinic's certified rating, or nothing if it cannot be fetched. */
export class CertificationStrip extends View {
  override template: Template | undefined = undefined;
  private score: CertifiedRating | undefined;

  constructor(
    private readonly KIV: Kiv,
    el: HTMLElement,
  ) {
    super({ el });
  }

  override data() {
    // The platform may send the number as a string. A missing or unreadable value becomes 0
    // instead of NaN. Each star fills 20 percent, so "4.5" gives 90, and the cap keeps values
    // above 5 at 100.
    const stars = Number(this.score?.stars) || 0;
    return {
      ...this.score,
      logo: getCertificationLogoUrl(this.KIV),
      rating: t("Stars Out Of Five", [stars]),
      filled: Math.min(100, stars * 20),
      five: [1, 2, 3, 4, 5],
    };
  }

  override events() {
    return {
      "click button": () => {
        const { url = "" } = this.score ?? {};
        // The mobile app opens the page through its bridge. In a browser, "noopener" keeps the
        // opened page from getting access to this window.
        if (this.KIV.config.isMobileApp()) this.KIV.bridge.inAppBrowser.open(url, "_blank", "location=no");
        else window.open(url, "_blank", "noopener");
      },
      "error img": (_: Event, image: HTMLElement) => image.remove(),
    };
  }

  override async onShow() {
    const request = {
      searchPath: "haldencertifications/_scores",
      ajax: { options: { method: "GET" as const } },
      bypassCheckResponse: true,
    };
    // Turns a failed request into undefined, so that it is handled below like a response without a
    // rating.
    const response = await this.KIV.ajaxRest<CertifiedRating>(request, false).catch(() => undefined);
    // The view may have been destroyed while the request was running. Then it must not render any
    // more.
    if (this.isDestroyed) return;
    if (response?.result !== "OK" || !response.return) {
      this.el.hidden = true;
      return;
    }
    // Both the score and the template must be set before `render`, which uses them.
    this.score = response.return;
    this.template = certificationStripTemplate;
    this.render();
  }
}
