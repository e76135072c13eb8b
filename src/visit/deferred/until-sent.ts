import type { Outcome } from "./sending.ts";

/**
 * Waits for a request that is on its way, and calls `keep` when the page is loaded anew meanwhile, so that the patient
 * then finds the form. `forget` undoes it for a page that has outlived that.
 */
export async function untilSent(sending: Promise<Outcome>, keep: () => void, forget: () => void): Promise<Outcome> {
  let isKept = false;
  const leave = () => {
    isKept = true;
    keep();
  };
  window.addEventListener("pagehide", leave);
  try {
    return await sending;
  } finally {
    window.removeEventListener("pagehide", leave);
    if (isKept) forget();
  }
}
