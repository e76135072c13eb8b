import { createPageLeftCheck } from "../../../core/page/page-left-check.ts";
import type { Flag } from "../../../core/platform-data.ts";
import { applyPendingPaymentToAppointment } from "../../../records/apply-pending-payment.ts";
import { hasSameStartAndStatus, refetchAppointment } from "../../../shell/refetch-appointment.ts";
import { t } from "../../../translations/translator.ts";
import { selectReservation } from "../store.ts";
import type { AppointmentAction } from "./appointment-action.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivShowReservationPrintButton: Flag;
  }
}

export const receiptAction: AppointmentAction = {
  name: "receipt",
  place: "receipt",
  label: () => t("Kiv Reservation Print Button"),
  icon: "PrintLight",
  buttonStyle: { type: "text" },
  isShown: (KIV) =>
    !KIV.isKioskKiv() && !KIV.config.isMobile() && KIV.config.isSettingOn("kivShowReservationPrintButton"),
  /**
   * Prints the appointment. Loads the code for the PDF only after the click, because the code and its fonts are large.
   */
  async run({ KIV, reservation: shownReservation, dispatch, getState }) {
    const isPageLeft = createPageLeftCheck();
    // Fetches the appointment first, because the page may be outdated. Visitors cannot fetch it, but they have only
    // just booked.
    const currentReservation = KIV.isLoggedIn()
      ? await refetchAppointment(KIV, shownReservation.resid ?? "", true)
      : shownReservation;
    if (!currentReservation || isPageLeft()) return;
    dispatch(selectReservation(currentReservation));
    if (!hasSameStartAndStatus(shownReservation, currentReservation)) {
      KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Print Changed") });
      return;
    }
    const { printReceipt } = await KIV.retryLoad(() => import("../receipt/print-receipt.tsx"));
    await printReceipt(KIV, applyPendingPaymentToAppointment(KIV, currentReservation), getState().checkinConfigs);
  },
};
