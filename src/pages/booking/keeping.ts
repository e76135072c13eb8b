import { useEffect, useRef } from "react";
import { useKiv } from "../../kit/index.ts";

/**
 * Calls `keep` when the page is loaded anew, before a sign-out asks about unfinished work, and when the clinic ends the
 * session, for whose person it then waits.
 */
export function useKeptForm(keep: () => void, isOpen = true): void {
  const KIV = useKiv();
  const latest = useRef(keep);
  latest.current = keep;
  useEffect(() => {
    if (!isOpen) return;
    const keepNow = () => latest.current();
    window.addEventListener("pagehide", keepNow);
    KIV.vent.on("session:ending", keepNow).on("signout:asked", keepNow);
    return () => {
      window.removeEventListener("pagehide", keepNow);
      KIV.vent.off("session:ending", keepNow).off("signout:asked", keepNow);
    };
  }, [KIV, isOpen]);
}
