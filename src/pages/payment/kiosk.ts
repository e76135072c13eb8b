import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { pathSegment } from "../../utilities/path-segment.ts";

/**
 * Page and route that say how the payment of an appointment stands and sign the patient out; `unpaid` for whoever has
 * called it off. Only who may see the appointment reads there: the next person may be the one who comes back.
 */
export const kioskEnd = (id: Id, end: "payment" | "unpaid" = "payment"): [page: string, route: string] => [
  "availabilities",
  `kiosk/${end}/${pathSegment(id)}`,
];

/** Opens the page to which an appointment's payment leads. A kiosk belongs to the next person, however it has ended. */
export function goOnFromAppointment(
  KIV: Kiv,
  id: Id,
  alert: AlertOptions | null,
  open: () => void,
  end?: Parameters<typeof kioskEnd>[1],
): void {
  const [page, route] = kioskEnd(id, end);
  if (KIV.isKioskKiv()) KIV.changePage(page, route, { alert });
  else open();
}
