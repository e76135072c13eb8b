import { useEffect, useRef } from "react";
import { useKiv } from "../../kit/index.ts";

/**
 * Calls `saveForm` when the page reloads, when the session ends, and before a sign-out asks about unfinished work. The
 * values can then still be saved for the signed-in user.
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
