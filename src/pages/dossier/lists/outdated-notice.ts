import type { Kiv } from "../../../core/kiv.ts";
import type { View } from "../../../framework/index.ts";
import noticeTemplate from "./dossier-outdated.hbs";

/** Call this after the list has been refreshed. */
export const removeOutdatedNotice = (view: View): void => view.find(".js-outdated")?.remove();

/** Shows a notice with a retry button above a list that could not be refreshed. */
export function showOutdatedNotice(KIV: Kiv, view: View, retry: () => void): void {
  // Removes the message that documents are still loading.
  KIV.execute("KIV:clearAlert");
  removeOutdatedNotice(view);
  view.find("[js-qv-dropdown]")?.insertAdjacentHTML("afterend", noticeTemplate({}));
  view.find(".js-outdated button")?.addEventListener("click", () => {
    removeOutdatedNotice(view);
    retry();
  });
}
