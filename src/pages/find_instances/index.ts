import { faChevronRight } from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, templates, View } from "../../screen/index.ts";
import { registerIcons } from "../../shell/icons.ts";
import "./find_instances.hbs";
import "./find-instances.css";

registerIcons({ "chevron-right": faChevronRight });

const HEADER_CONTROLS = ["#changeSearch", "#changeSearchNested"];

const byName = ({ name: a = "" }: { name?: string }, { name: b = "" }: { name?: string }) =>
  Number(a > b) - Number(a < b);

/** The centres of a group of clinics; the app opens again for the one that is chosen. */
class FindInstances extends View {
  constructor(private readonly KIV: Kiv) {
    super();
    // A centre may greet its patients in a way of its own.
    const own = `${KIV.getDbName()}_find_instances`;
    this.template = templates.has(own) ? own : "find_instances";
  }

  override data() {
    return { instances: [...this.KIV.portalInstances].sort(byName) };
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
    for (const control of HEADER_CONTROLS) this.KIV.TM.hide(control);
    this.KIV.trigger("showBack", false);
    // The menu is that of the centre before.
    this.KIV.trigger("hideBottomBar", true);
    // The header names each page after it is shown.
    setTimeout(() => {
      const title = document.getElementById("pageTitle");
      if (title && !this.isDestroyed) title.textContent = "";
    }, 10);
  }

  override onDestroy(): void {
    for (const control of HEADER_CONTROLS) this.KIV.TM.show(control);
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
