import { useEffect, useRef } from "react";
import type { Id } from "../../core/envelope.ts";
import { wayBack } from "../../core/navigation/way-back.ts";
import { useKiv } from "../../kit/index.ts";

/**
 * Calls `keep` when the page is loaded anew, and when the session of `ownerid` has run out and the sign-in will lead
 * back here. Nothing stays behind when the patient signs out.
 */
export function useKeptForm(keep: (ownerid: Id | undefined) => void, isOpen = true): void {
  const KIV = useKiv();
  const latest = useRef(keep);
  latest.current = keep;
  useEffect(() => {
    if (!isOpen) return;
    const ownerid = KIV.getLoggedUserId();
    const keepNow = () => latest.current(ownerid);
    const leadsBack = () => wayBack(KIV).route === KIV.getCurrentRoute();
    const keepForSignIn = () => queueMicrotask(() => leadsBack() && keepNow());
    window.addEventListener("pagehide", keepNow);
    KIV.vent.on("session:reset", keepForSignIn);
    return () => {
      window.removeEventListener("pagehide", keepNow);
      KIV.vent.off("session:reset", keepForSignIn);
    };
  }, [KIV, isOpen]);
}
