import { useEffect, useRef } from "react";
import { useKiv } from "../../kit/index.ts";

/**
 * Calls `saveForm` before a reload, at the end of the session, and before the sign-out dialog about unsaved work. The
 * values can then still be saved for the signed-in user. Does not call `saveForm` when the user opens another page of
 * the app.
 */
export function useSaveFormOnReloadOrSignOut(saveForm: () => void, isEnabled = true): void {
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
