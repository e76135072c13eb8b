import type { DeferredRequestResult } from "./send-request.ts";

/**
 * Waits until the request is sent. If the page is reloaded meanwhile, `saveDraft` saves the form, so that the user
 * finds it again. If the page continues after all, `deleteDraft` deletes the draft.
 */
export async function saveDraftWhileSending(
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
