import type { Kiv } from "../../../core/kiv.ts";

/** Out of a form without saving: to the page that opened it, else to the one before. */
export function goBackFromForm(KIV: Kiv): void {
  const anchorRoute = String(KIV.localStorage.get("anchorPageRoute") || "");
  if (KIV.localStorage.get("anchorPage") === "dossier" || anchorRoute.includes("/user")) {
    KIV.goToAnchorPage(null, "dossier");
  } else if (KIV.getCurrentPage() === KIV.getLastPage()) {
    KIV.navigateBack();
  } else {
    KIV.goToLastPage();
  }
}
