import { startTransition, useEffect, useState } from "react";
import { keptListPlace } from "../../../shell/list-place.ts";

/**
 * False until what is drawn first has been seen; whatever lies out of sight is drawn then, while the patient reads. Whoever
 * goes on at a place further down needs the whole list at once.
 */
export function useSecondFrame(isFurtherDown = false): boolean {
  const [isDue, setDue] = useState(() => isFurtherDown || keptListPlace().y > 0);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(() => startTransition(() => setDue(true)));
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, []);
  return isDue;
}
