import type { Flag } from "../../../core/envelope.ts";
import { t } from "../../../phrases/translator.ts";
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
  async run({ KIV, reservation, getState }) {
    const { printReceipt } = await KIV.retryLoad(() => import("../receipt/print.tsx"));
    await printReceipt(KIV, reservation, getState().checkinConfigs);
  },
};
