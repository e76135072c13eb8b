import type { Flag } from "../../../core/envelope.ts";
import { watchPage } from "../../../core/page/left-page.ts";
import { t } from "../../../phrases/translator.ts";
import { visitWithOwnPayment } from "../../../records/own-payment.ts";
import { currentAppointment, standsAsRead } from "../../../shell/current-appointment.ts";
import { selectReservation } from "../store.ts";
import type { AppointmentAction } from "./action.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kivShowReservationPrintButton: Flag;
  }
}

export const receipt: AppointmentAction = {
  name: "receipt",
  place: "receipt",
  label: () => t("Kiv Reservation Print Button"),
  icon: "PrintLight",
  look: { type: "text" },
  isShown: (KIV) =>
    !KIV.isKioskKiv() && !KIV.config.isMobile() && KIV.config.isSettingOn("kivShowReservationPrintButton"),
  /** The writer of such files and its typeface are large, so they come only now. */
  async run({ KIV, reservation: shown, dispatch, getState }) {
    const isLeft = watchPage();
    // Paper is taken along, and the page may have stood there for long. A visitor has only just booked.
    const now = KIV.isLoggedIn() ? await currentAppointment(KIV, shown.resid ?? "", true) : shown;
    if (!now || isLeft()) return;
    dispatch(selectReservation(now));
    if (!standsAsRead(shown, now)) {
      KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Print Changed") });
      return;
    }
    const { printReceipt } = await KIV.retryLoad(() => import("../receipt/print.tsx"));
    await printReceipt(KIV, visitWithOwnPayment(KIV, now), getState().checkinConfigs);
  },
};
