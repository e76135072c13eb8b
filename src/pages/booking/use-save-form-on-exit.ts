import { useEffect, useRef } from "react";
import { useKiv } from "../../kit/index.ts";

/**
 * Calls `saveForm` when the page reloads, before a sign-out asks about unfinished work, and when the session ends. At
 * that moment, values can still be saved for the user of the session.
 */
export function useSaveFormOnExit(saveForm: () => void, isEnabled = true): void {
  const KIV = useKiv();
  const latestSaveForm = useRef(saveForm);
  latestSaveForm.current = saveForm;
  useEffect(() => {
    if (!isEnabled) return;
    const saveNow = () => latestSaveForm.current();
    window.addEventListener("pagehide", saveNow);
    KIV.vent.on("session:ending", saveNow).on("signout:asked", saveNow);
    return () => {
      window.removeEventListener("pagehide", saveNow);
      KIV.vent.off("session:ending", saveNow).off("signout:asked", saveNow);
    };
  }, [KIV, isEnabled]);
}
