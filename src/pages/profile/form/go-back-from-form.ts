import type { Kiv } from "../../../core/kiv.ts";
import { getReturnRoute } from "../../../core/navigation/return-route.ts";

/**
 * Leaves a form without saving. Uses the return route if it leads to the health record or contains a patient. Otherwise
 * returns to the previous page.
 */
export function goBackFromForm(KIV: Kiv): void {
  const { page, route } = getReturnRoute(KIV);
  if (page === "dossier" || route.includes("/user")) {
    KIV.goToAnchorPage(null, "dossier");
  } else if (KIV.getCurrentPage() === KIV.getLastPage()) {
    KIV.navigateBack();
  } else {
    KIV.goToLastPage();
  }
}
