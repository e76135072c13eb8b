import type { Kiv } from "../../../core/kiv.ts";
import { leavePageFor, leaveTo } from "../../../core/navigation/leave-page.ts";
import { isReturnAddress } from "../../../utilities/app-scheme.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { handBack } from "../ends/ends.ts";
import { goOnFromAppointment } from "../kiosk.ts";
import type { PaymentModel } from "../model.ts";
import { callingApp } from "../return-addresses.ts";
import type { PayOptions } from "./template-data.ts";

/** Leaves the payment page without paying, back to where the patient came from. */
export function leavePayment(
  KIV: Kiv,
  { type, model, userid, entityId = "" }: PayOptions,
  { cancel_return }: Partial<PaymentModel>,
  defaultPage = "reservations",
): void {
  const toList = () => KIV.goToMyReservations(userid ?? undefined);
  const leaveHere = () => {
    if (type === "reservation") goOnFromAppointment(KIV, entityId, null, toList, "unpaid");
    else if (type !== "document") KIV.changePage(defaultPage);
    else KIV.changePage("dossier", `user/${pathSegment(userid)}/documents/${pathSegment(model?.downloadid)}`);
  };
  const toCallingApp = () => {
    if (type === "reservation" && isReturnAddress(cancel_return)) leaveTo(cancel_return);
    else KIV.backToApp();
  };
  const ways: [isMeant: unknown, leave: () => void][] = [
    [type && callingApp(KIV, type) && isReturnAddress(cancel_return), () => leavePageFor(cancel_return ?? "")],
    [type === "document" && KIV.fromMobileApp(), toCallingApp],
    [KIV.fromBackOffice(), () => window.close()],
    [KIV.fromMobileApp(), toCallingApp],
  ];
  const way = ways.find(([isMeant]) => isMeant);
  if (way) handBack(KIV, way[1], leaveHere);
  else leaveHere();
}
