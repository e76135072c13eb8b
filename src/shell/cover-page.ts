import type { Kiv } from "../core/kiv.ts";

/**
 * Covers the page while something is looked up for it. Covered, the page forgets how far down somebody was; it stands
 * there again afterwards, unless a message or another page has come meanwhile.
 */
export async function coverPage<Found>(KIV: Kiv, lookUp: () => Promise<Found>): Promise<Found> {
  const standing = () => [
    document.getElementById("main-region")?.firstElementChild,
    document.getElementById("alert-region")?.firstElementChild,
    window.location.hash,
  ];
  const before = standing();
  const place = KIV.TM.getScrollPosition();
  KIV.TM.blockLoading();
  try {
    return await lookUp();
  } finally {
    KIV.TM.unblockLoading();
    const now = standing();
    if (place > 0 && before.every((part, at) => part === now[at])) KIV.TM.setScrollPosition(place);
  }
}
