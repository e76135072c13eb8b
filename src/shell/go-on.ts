import type { Kiv } from "../core/kiv.ts";

/** To where the person was going before the sign-in and its steps came between. */
export function goOn(KIV: Kiv, fallbackPage = KIV.getFirstActivePage().page): void {
  if (KIV.getLastPage() === "login") KIV.setLastPage("", "");
  KIV.goToAnchorPage(null, fallbackPage);
}
