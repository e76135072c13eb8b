import type { AlertOptions } from "../../../core/page/commands.ts";
import { AlertRegion } from "../../../core/page/regions.ts";
import type { View } from "../../../framework/index.ts";

/** Shows alerts above the criteria. All alerts except errors close automatically. */
export class SearchAlertRegion extends AlertRegion {
  constructor(selector: string) {
    // Does not scroll to a new alert, because the command "KIV:search:notify" does.
    super(selector, () => {});
  }

  protected override onShow(view: View): void {
    super.onShow(view);
    view.on("search:alert:close", () => this.closeAlert());
  }

  protected override closesAutomatically(alert?: AlertOptions): boolean {
    return alert?.type !== "danger";
  }
}
