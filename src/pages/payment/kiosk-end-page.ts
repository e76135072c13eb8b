import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { Id } from "../../core/platform-data.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";

/**
 * Returns the page and route of the kiosk's last page, which shows the payment status of an appointment and then signs
 * the patient out. Pass "unpaid" if the patient has cancelled the payment. If the patient is no longer signed in, the
 * page opens the search instead.
 */
export const getKioskEndRoute = (id: Id, pageName: "payment" | "unpaid" = "payment"): [page: string, route: string] => [
  "availabilities",
  `kiosk/${pageName}/${encodePathSegment(id)}`,
];

/**
 * Opens the kiosk's last page, so that the next person can use the kiosk. On other devices, calls `openDefaultPage`.
 */
export function openKioskEndOrDefaultPage(
  KIV: Kiv,
  id: Id,
  alert: AlertOptions | null,
  openDefaultPage: () => void,
  kioskPageName?: Parameters<typeof getKioskEndRoute>[1],
): void {
  const [page, route] = getKioskEndRoute(id, kioskPageName);
  if (KIV.isKioskKiv()) KIV.changePage(page, route, { alert });
  else openDefaultPage();
}
