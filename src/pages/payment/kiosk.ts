import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";

/** Page and route that thank for a booking on a kiosk and sign the patient out. */
export const KIOSK_END: [page: string, route: string] = ["availabilities", "kiosk"];

/** However the payment of an appointment ends there, the device belongs to the next person. */
export function endOnKiosk(KIV: Kiv, alert: AlertOptions | null = null): void {
  const [page, route] = KIOSK_END;
  KIV.changePage(page, route, { alert });
}
