import { faChevronRight } from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, templates, View } from "../../framework/index.ts";
import { registerIcons } from "../../shell/icon-classes.ts";
import "./find_instances.hbs";
import "./find-instances.css";

registerIcons({ "chevron-right": faChevronRight });

const HEADER_CONTROL_SELECTORS = ["#changeSearch", "#changeSearchNested"];

const compareNames = ({ name: a = "" }: { name?: string }, { name: b = "" }: { name?: string }) =>
  Number(a > b) - Number(a < b);

/** Lists the clinics of a portal. The app restarts with the chosen clinic. */
class FindInstances extends View {
  constructor(private readonly KIV: Kiv) {
    super();
    // A clinic can have its own template for this page.
    const customTemplate = `${KIV.getDbName()}_find_instances`;
    this.template = templates.has(customTemplate) ? customTemplate : "find_instances";
  }

  override data() {
    return { instances: [...this.KIV.portalInstances].sort(compareNames) };
  }

  override events() {
    return {
      "click .js-instace_selection": (event: Event, target: HTMLElement) => {
        event.preventDefault();
        const chosen = this.KIV.portalInstances.find(
          ({ index }) => index === Number.parseInt(target.dataset.index ?? "", 10),
        );
        if (!chosen) return;
        this.KIV.resetResponseCache();
        this.KIV.goToSelectedInstance(chosen, true);
      },
    };
  }

  override onShow(): void {
    for (const control of HEADER_CONTROL_SELECTORS) this.KIV.TM.hide(control);
    this.KIV.trigger("showBack", false);
    // Hides the menu, because it belongs to the previous clinic.
    this.KIV.trigger("hideBottomBar", true);
    // Removes the page's title from the header. The delay is necessary because the header sets the title after
    // `onShow`.
    setTimeout(() => {
      const title = document.getElementById("pageTitle");
      if (title && !this.isDestroyed) title.textContent = "";
    }, 10);
  }

  override onDestroy(): void {
    for (const control of HEADER_CONTROL_SELECTORS) this.KIV.TM.show(control);
  }
}

export function register(KIV: Kiv): void {
  const name = "FindInstancesApp";
  KIV.registerSubApp({
    name,
    page: "find_instances",
  });
  const show = () => KIV.mainRegion.show(new FindInstances(KIV), "never ages");
  KIV.addInitializer(() => addRoutes({ find_instances: () => KIV.executeAction(name, show) }));
}
