import type { Kiv } from "../../../core/kiv.ts";
import { wayBack } from "../../../core/navigation/way-back.ts";

/** Out of a form without saving: to the page that opened it, else to the one before. */
export function goBackFromForm(KIV: Kiv): void {
  const { page, route } = wayBack(KIV);
  if (page === "dossier" || route.includes("/user")) {
    KIV.goToAnchorPage(null, "dossier");
  } else if (KIV.getCurrentPage() === KIV.getLastPage()) {
    KIV.navigateBack();
  } else {
    KIV.goToLastPage();
  }
}
