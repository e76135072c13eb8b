import type { InAppWindow } from "../../../../bridge/bridge.ts";
import type { Kiv } from "../../../../core/kiv.ts";

/**
 * In the phone app a payment page opens over the app, and ends when the patient closes it or when it leads to its
 * closing address. What has become of the payment is for the platform to say: the list of appointments asks it.
 */
export function returnWhenClosed(KIV: Kiv, opened: InAppWindow, closingAddress: string): void {
  let isOver = false;
  const end = () => {
    if (isOver) return;
    isOver = true;
    opened.close();
    KIV.changePage("reservations");
  };
  opened.addEventListener("exit", end);
  opened.addEventListener("loadstart", ({ url }) => {
    if (url?.includes(closingAddress)) end();
  });
}
