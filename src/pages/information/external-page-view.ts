import type { Kiv } from "../../core/kiv.ts";
import { View } from "../../framework/index.ts";
import { appendPageIframe } from "../../kit/classic-inputs/page-iframe.ts";
import { UrlHelpers } from "../../utilities/url-helpers.ts";

/** User fields that are passed to the clinic's page in its URL, so that the page can adapt to the patient. */
const USER_FIELDS_IN_URL = ["legacyid", "userid", "subscription", "parentid", "areaid", "insuranceid"];

export function buildInfoPageUrl(KIV: Kiv, menuKey: string): string {
  const url = KIV.TM.getMenuPageUrl(menuKey);
  if (!KIV.isLoggedIn()) return url;
  const user: Record<string, unknown> = { ...KIV.getLoggedUserData() };
  const parameters = USER_FIELDS_IN_URL.map((name) => [`user_${name}`, user[name]]);
  return UrlHelpers.addUrlParameters(url, Object.fromEntries(parameters));
}

/** Shows an external page of the clinic in the main region. */
export class ExternalPageView extends View {
  private isLoaded = false;

  constructor(
    private readonly KIV: Kiv,
    private readonly menuKey: string,
    private readonly title: string,
  ) {
    super();
  }

  override onShow(): void {
    const { KIV } = this;
    KIV.trigger("showBack", false);
    KIV.TM.blockLoading();
    // Hidden heading for screen readers, because the external page may have none.
    const heading = document.createElement("h1");
    heading.className = "qv-visually-hidden";
    heading.textContent = KIV.TM.getMenuPageTitle(this.menuKey, this.title);
    this.el.append(heading);
    appendPageIframe({
      container: "#main-region",
      url: buildInfoPageUrl(KIV, this.menuKey),
      onLoadCallback: () => this.endLoading(),
    });
    KIV.TM.hide("#footer-region");
  }

  override onDestroy(): void {
    // Hides the loading mask if the user leaves before the page has loaded. Otherwise the mask would cover the next
    // page.
    this.endLoading();
    this.KIV.TM.show("#footer-region");
    document.getElementById("main-region")?.classList.remove("qv-main-region-iframe-wrapper");
  }

  private endLoading(): void {
    if (this.isLoaded) return;
    this.isLoaded = true;
    this.KIV.TM.unblockLoading();
  }
}
