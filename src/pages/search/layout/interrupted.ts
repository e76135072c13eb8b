import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../screen/index.ts";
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

/** The search as it is now, to be opened again. */
function wayBack(KIV: Kiv): (() => void) | undefined {
  const [entity, query] = [KIV.SearchApp.entity, KIV.searchObject?.toQuerystring()];
  return query === undefined ? undefined : () => KIV.trigger("search:query", entity, query);
}

/** An exception of the platform is told in an alert, and takes the page away: the patient needs a way to go on. */
export function offerToGoOn(KIV: Kiv, goOn = wayBack(KIV)): void {
  const isTold = KIV.alertRegion.currentView && !KIV.mainRegion.currentView;
  if (!isTold || !goOn) return;
  KIV.mainRegion.show(
    new Interrupted(() => {
      KIV.execute("KIV:clearAlert");
      goOn();
    }),
  );
}
