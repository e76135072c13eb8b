import { useEffect, useEffectEvent } from "react";

/**
 * Runs when somebody looks at the window again, after a visit or another program. Both events tell of one return, and
 * each comes alone as well: a window that was only covered was visible all the time.
 */
export function useWindowReturn(look: () => Promise<void>): void {
  const lookNow = useEffectEvent(look);
  useEffect(() => {
    let isLooking = false;
    const follow = async () => {
      if (isLooking || document.visibilityState !== "visible") return;
      isLooking = true;
      await lookNow();
      isLooking = false;
    };
    window.addEventListener("focus", follow);
    document.addEventListener("visibilitychange", follow);
    return () => {
      window.removeEventListener("focus", follow);
      document.removeEventListener("visibilitychange", follow);
    };
  }, []);
}
