import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { Id } from "../../core/platform-data.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";

/**
 * Returns the kiosk's last page, which shows the payment status of an appointment and then signs the patient out. Pass
 * "unpaid" if the patient has cancelled the payment. If nobody is signed in any more, the page opens the search
 * instead.
 */
export const getKioskEndPage = (id: Id, pageName: "payment" | "unpaid" = "payment"): [page: string, route: string] => [
  "availabilities",
  `kiosk/${pageName}/${encodePathSegment(id)}`,
];

/**
 * Opens the next page after the payment of an appointment. A kiosk always shows its last page, so that the next person
 * can use it.
 */
export function openPageAfterPayment(
  KIV: Kiv,
  id: Id,
  alert: AlertOptions | null,
  openDefaultPage: () => void,
  kioskPageName?: Parameters<typeof getKioskEndPage>[1],
): void {
  const [page, route] = getKioskEndPage(id, kioskPageName);
  if (KIV.isKioskKiv()) KIV.changePage(page, route, { alert });
  else openDefaultPage();
}
