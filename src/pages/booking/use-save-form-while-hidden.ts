import { useEffect, useRef } from "react";
import { useKiv } from "../../kit/index.ts";

/**
 * Calls `saveForm` when the page is hidden, because a phone may then close the page without an event. Also calls it if
 * the form appears while the page is hidden. Calls `handleReturn` when the page is visible again. Does nothing for
 * staff, because their forms belong to phone calls, and at a kiosk, because the next visitor could read the form.
 */
export function useSaveFormWhileHidden(hasForm: boolean, saveForm: () => void, handleReturn?: () => void): void {
  const KIV = useKiv();
  const latestCallbacks = useRef({ saveForm, handleReturn });
  latestCallbacks.current = { saveForm, handleReturn };
  useEffect(() => {
    if (KIV.isAdminLoggedIn() || KIV.isKioskKiv()) return;
    const handleVisibility = () => {
      if (document.visibilityState !== "hidden") latestCallbacks.current.handleReturn?.();
      else if (hasForm) latestCallbacks.current.saveForm();
    };
    handleVisibility();
    document.addEventListener("visibilitychange", handleVisibility);
    return () => document.removeEventListener("visibilitychange", handleVisibility);
  }, [KIV, hasForm]);
}
