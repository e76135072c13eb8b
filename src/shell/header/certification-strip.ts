import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { type Template, View } from "../../screen/index.ts";
import certificationStrip from "./certification-strip.hbs";

/** How satisfied the clinic's patients are, as an independent body certifies it. */
interface CertificationScore {
  url: string;
  stars: number | string;
  certificate_value: number | string;
  total_opinion_count: number | string;
}

/** The seal is worded for the country that the clinic's telephone prefix names. */
const sealCountries: Record<string, string | undefined> = {
  "+90": "TR",
  "+49": "DE",
  "+39": "IT",
  "+420": "CZ",
  "+48": "PL",
};

function certificationLogo(KIV: Kiv): string {
  const country = sealCountries[KIV.config.getInstanceConfig("defaultPrefix") ?? ""] ?? "default";
  return `${KIV.config.getKivImageBaseUrl()}/certification-widget/${country}.svg`;
}

/** Without a score there is nothing to show, and nothing to report either. */
export class CertificationStrip extends View {
  override template: Template | undefined = undefined;
  private score: CertificationScore | undefined;

  constructor(
    private readonly KIV: Kiv,
    el: HTMLElement,
  ) {
    super({ el });
  }

  override data() {
    const stars = Number(this.score?.stars) || 0;
    return {
      ...this.score,
      logo: certificationLogo(this.KIV),
      rating: t("Stars Out Of Five", [stars]),
      filled: Math.min(100, stars * 20),
      five: [1, 2, 3, 4, 5],
    };
  }

  override events() {
    return {
      "click button": () => {
        const { url = "" } = this.score ?? {};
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
    const answer = await this.KIV.ajaxRest<CertificationScore>(request, false).catch(() => undefined);
    if (this.isDestroyed) return;
    if (answer?.result !== "OK" || !answer.return) {
      this.el.hidden = true;
      return;
    }
    this.score = answer.return;
    this.template = certificationStrip;
    this.render();
  }
}
