/*
 * Offers to add an appointment to the wallet, in the page header, on mobile Apple devices only, if
 * the clinic's setting is on and the appointment is not cancelled.
 */
import type { Flag } from "../../../core/platform-data.ts";
import { addToWallet } from "../../../records/calendar-and-wallet.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { t } from "../../../translations/translator.ts";
import { isAppleDevice } from "../../../utilities/browser.ts";
import type { AppointmentAction } from "./appointment-action.ts";

/**
 * Merges the key into the shared settings type. This affects type checking only and sets no value
 * at run time.
 */
declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    showWalletPassLink: Flag;
  }
}

export const walletAction: AppointmentAction = {
  name: "wallet",
  place: "header",
  label: () => t("Kiv Add To Wallet"),
  buttonStyle: { type: "light" },
  isShown: (KIV, reservation) =>
    KIV.config.isMobile() &&
    isAppleDevice() &&
    KIV.config.isSettingOn("showWalletPassLink") &&
    !isReservationCancelled(reservation),
  run: ({ KIV, reservation }) => addToWallet(KIV, reservation),
};
