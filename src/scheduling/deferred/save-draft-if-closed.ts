import type { DeferredRequestResult } from "./send-request.ts";

/**
 * Waits for the result of a request, and returns it. If the page is closed or reloaded meanwhile, `saveDraft` saves the
 * form, so that the user finds it again. If the result still arrives after that, `deleteDraft` deletes the draft.
 */
export async function saveDraftIfClosedWhileSending(
  sendingRequest: Promise<DeferredRequestResult>,
  saveDraft: () => void,
  deleteDraft: () => void,
): Promise<DeferredRequestResult> {
  let isDraftSaved = false;
  const handlePageHide = () => {
    isDraftSaved = true;
    saveDraft();
  };
  window.addEventListener("pagehide", handlePageHide);
  try {
    return await sendingRequest;
  } finally {
    window.removeEventListener("pagehide", handlePageHide);
    if (isDraftSaved) deleteDraft();
  }
}
