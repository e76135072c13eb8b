import type { Kiv } from "../../../core/kiv.ts";
import type { View } from "../../../screen/index.ts";
import notice from "./dossier-outdated.hbs";

/** For a list that has been fetched after all. */
export const clearOutdated = (view: View): void => view.find(".js-outdated")?.remove();

/** Above a list that could not be fetched again: new documents may be missing in it. */
export function tellOutdated(KIV: Kiv, view: View, retry: () => void): void {
  // Nothing is on its way any more.
  KIV.execute("KIV:clearAlert");
  clearOutdated(view);
  view.find("[js-qv-dropdown]")?.insertAdjacentHTML("afterend", notice({}));
  view.find(".js-outdated button")?.addEventListener("click", () => {
    clearOutdated(view);
    retry();
  });
}
