import type { Kiv } from "../../core/kiv.ts";
import { View } from "../../screen/index.ts";
import "./search-interrupted.hbs";

class Interrupted extends View {
  override template = "search-interrupted";

  constructor(private readonly goOn: () => void) {
    super();
  }

  override events() {
    return { "click button": this.goOn };
  }
}

/** An exception of the platform is told in an alert, and takes the page away: the patient needs a way back to it. */
export function offerToGoOn(KIV: Kiv): void {
  const isTold = KIV.alertRegion.currentView && !KIV.mainRegion.currentView;
  if (!isTold || !KIV.searchObject) return;
  const [entity, query] = [KIV.SearchApp.entity, KIV.searchObject.toQuerystring()];
  KIV.mainRegion.show(
    new Interrupted(() => {
      KIV.execute("KIV:clearAlert");
      KIV.trigger("search:query", entity, query);
    }),
  );
}
