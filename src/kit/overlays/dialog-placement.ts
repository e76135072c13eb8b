import type { CSSProperties } from "react";

const onlyCentredAcross = "translateX(-50%)";

/**
 * Where a dialog stands in a frame that may be much taller than the part of it that is seen: in line with its opener,
 * unless it would leave the page there. An empty answer centres it, `undefined` leaves it where it was.
 */
export function dialogPlacement(
  opener: { top: number; bottom: number },
  page: { bottom: number; height: number },
  maxHeight: number,
): CSSProperties | undefined {
  const below = page.bottom - opener.bottom;
  if (opener.top > page.bottom / 2) {
    if (maxHeight + below >= page.height) return {};
    return { top: "auto", bottom: `${below}px`, transform: onlyCentredAcross };
  }
  if (maxHeight + opener.top >= page.height) return undefined;
  return { top: `${opener.top}px`, bottom: "auto", transform: onlyCentredAcross };
}
