import type { AlertOptions } from "../../../core/page/commands.ts";
import { AlertRegion } from "../../../core/page/regions.ts";
import type { View } from "../../../screen/index.ts";

/** Notices beside the criteria. They go by themselves, but for those that keep the patient from going on. */
export class SearchAlertRegion extends AlertRegion {
  constructor(selector: string) {
    // Whoever notifies scrolls to the notice, also where it was there before.
    super(selector, () => {});
  }

  protected override onShow(view: View): void {
    super.onShow(view);
    view.on("search:alert:close", () => this.closeAlert());
  }

  protected override goesByItself(alert?: AlertOptions): boolean {
    return alert?.type !== "danger";
  }
}
