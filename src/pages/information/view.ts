import type { Kiv } from "../../core/kiv.ts";
import { appendPageIframe } from "../../kit/page-inputs/page-iframe.ts";
import { View } from "../../screen/index.ts";
import { UrlHelpers } from "../../utilities/url-helpers.ts";

/** What the clinic's own page learns of the person, so that it can greet them and show what concerns them. */
const userParameters = ["legacyid", "userid", "subscription", "parentid", "areaid", "insuranceid"];

export function buildInfoPageUrl(KIV: Kiv, menuKey: string): string {
  const address = KIV.TM.getMenuPageUrl(menuKey);
  if (!KIV.isLoggedIn()) return address;
  const user: Record<string, unknown> = { ...KIV.getLoggedUserData() };
  const parameters = userParameters.map((name) => [`user_${name}`, user[name]]);
  return UrlHelpers.addUrlParameters(address, Object.fromEntries(parameters));
}

/** Fills the main region with a page of the clinic's. */
export class InformationView extends View {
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
    // Nobody can tell what the clinic's page itself begins with.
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
    // Left before the page has arrived, the mask would stay over whatever comes next.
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
