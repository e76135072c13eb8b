/*
 * Picks the exit for a patient who gives up paying, from the payment kind, the way the page was
 * opened and `cancel_return`. The possible exits are built first as closures, so nothing navigates
 * until one is chosen. A matching return option goes to `returnToOpener` together with the in-app
 * exit, and without a match the in-app exit runs directly.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { openUrlInThisWindow, replaceWithUrl } from "../../../core/navigation/leave-page.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { isWebOrAppUrl } from "../../../utilities/url-checks.ts";
import { openKioskEndOrDefaultPage } from "../kiosk-end-page.ts";
import type { PaymentModel } from "../payment-types.ts";
import { returnToOpener } from "../result-handlers/result-handlers.ts";
import { findPhoneAppScheme } from "../return-urls.ts";
import type { PaymentViewOptions } from "./template-data.ts";

/** Leaves the payment page without paying, and returns to the app, window or page that opened it. */
export function leavePayment(
  KIV: Kiv,
  { type, model, userid, entityId = "" }: PaymentViewOptions,
  { cancel_return }: Partial<PaymentModel>,
  defaultPage = "reservations",
): void {
  const showAppointments = () => KIV.goToMyReservations(userid ?? undefined);
  const leaveInApp = () => {
    if (type === "reservation") openKioskEndOrDefaultPage(KIV, entityId, null, showAppointments, "unpaid");
    else if (type !== "document") KIV.changePage(defaultPage);
    else
      KIV.changePage("dossier", `user/${encodePathSegment(userid)}/documents/${encodePathSegment(model?.downloadid)}`);
  };
  const returnToPhoneApp = () => {
    if (type === "reservation" && isWebOrAppUrl(cancel_return)) openUrlInThisWindow(cancel_return);
    else KIV.backToApp();
  };
  // The order matters, because the first row with a truthy condition wins. A document from the
  // mobile app that the first row does not take matches the second, so `window.close()` is not
  // reached even if `fromBackOffice()` is also true.
  const returnOptions: [isApplicable: unknown, leave: () => void][] = [
    [type && findPhoneAppScheme(KIV, type) && isWebOrAppUrl(cancel_return), () => replaceWithUrl(cancel_return ?? "")],
    [type === "document" && KIV.fromMobileApp(), returnToPhoneApp],
    [KIV.fromBackOffice(), () => window.close()],
    [KIV.fromMobileApp(), returnToPhoneApp],
  ];
  const returnOption = returnOptions.find(([isApplicable]) => isApplicable);
  if (returnOption) returnToOpener(KIV, returnOption[1], leaveInApp);
  else leaveInApp();
}
