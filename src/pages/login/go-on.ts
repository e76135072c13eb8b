import type { Kiv } from "../../core/kiv.ts";

/** To where the person was going before the sign-in and its steps came between. */
export function goOn(KIV: Kiv): void {
  if (KIV.getLastPage() === "login") KIV.setLastPage("", "");
  KIV.goToAnchorPage(null, KIV.getFirstActivePage().page);
}
