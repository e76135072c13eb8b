import { startTransition, useEffect, useState } from "react";
import { getSavedListPosition } from "../../../shell/list-position.ts";

/**
 * Returns false until the browser has painted the first rows. The other rows are then rendered while the patient reads.
 * Returns true at once if the list opens at a lower scroll position, which needs all rows.
 */
export function useShouldRenderWholeList(isScrolledDown = false): boolean {
  const [shouldRenderAll, setShouldRenderAll] = useState(() => isScrolledDown || getSavedListPosition().y > 0);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => startTransition(() => setShouldRenderAll(true)));
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, []);
  return shouldRenderAll;
}
