import type { Kiv } from "../../../core/kiv.ts";
import { leavePageFor, leaveTo } from "../../../core/navigation/leave-page.ts";
import { isReturnAddress } from "../../../utilities/app-scheme.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import type { PaymentModel } from "../model.ts";
import { callingApp } from "../return-addresses.ts";
import type { PayOptions } from "./template-data.ts";

/** Leaves the payment page without paying, back to where the patient came from. */
export function leavePayment(
  KIV: Kiv,
  { type, model, userid }: PayOptions,
  { cancel_return }: Partial<PaymentModel>,
  defaultPage = "reservations",
): void {
  if (type && callingApp(KIV, type) && isReturnAddress(cancel_return)) {
    leavePageFor(cancel_return);
    return;
  }
  const [isOfBackOffice, isOfCallingApp] = [Boolean(KIV.fromBackOffice()), Boolean(KIV.fromMobileApp())];
  if (type === "document") {
    if (isOfCallingApp) KIV.backToApp();
    else if (isOfBackOffice) window.close();
    else KIV.changePage("dossier", `user/${pathSegment(userid)}/documents/${pathSegment(model?.downloadid)}`);
  } else if (isOfBackOffice) {
    window.close();
  } else if (isOfCallingApp) {
    if (type === "reservation" && isReturnAddress(cancel_return)) leaveTo(cancel_return);
    else KIV.backToApp();
  } else {
    KIV.changePage(defaultPage);
  }
}
