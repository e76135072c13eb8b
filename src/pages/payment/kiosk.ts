import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";

/** Page and route that thank for a booking on a kiosk and sign the patient out. */
export const KIOSK_END: [page: string, route: string] = ["availabilities", "kiosk"];
/** The same for whoever has called the payment off. */
export const KIOSK_UNPAID: typeof KIOSK_END = ["availabilities", "kiosk/unpaid"];

/** Opens the page to which an appointment's payment leads. A kiosk belongs to the next person, however it has ended. */
export function goOnFromAppointment(
  KIV: Kiv,
  alert: AlertOptions | null,
  open: () => void,
  [page, route] = KIOSK_END,
): void {
  if (KIV.isKioskKiv()) KIV.changePage(page, route, { alert });
  else open();
}
