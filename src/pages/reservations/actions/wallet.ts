import type { Flag } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { isAppleDevice, isMobileApp } from "../../../utilities/browser.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { objectToQueryString } from "../../../utilities/query.ts";
import type { AppointmentAction } from "./action.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    showWalletPassLink: Flag;
  }
}

/** The endpoint takes the appointment's id as its token, and the appointment's clinic in both places. */
function passAddress(KIV: Kiv, reservation: ReservationFields): string {
  const [id = ""] = String(reservation.resid ?? "").split("@");
  const instance = KIV.getDBNameById(reservation.resid ?? "");
  const scheme = KIV.config.isSecureConnection() || isMobileApp(true) ? "https" : "http";
  const query = objectToQueryString({
    service: "reservation",
    fn: "getWalletPass",
    token: id,
    resid: id,
    target_dbName: instance,
    dbName: instance,
    ...(KIV.isFromKEZ111() && { auth_mode: KIV.constants.AUTH_MODE_KEZ111 }),
  });
  return `${scheme}://${KIV.config.get("hostname")}/token.php?${query}`;
}

export const wallet: AppointmentAction = {
  name: "wallet",
  place: "header",
  label: () => t("Kiv Add To Wallet"),
  look: { type: "light" },
  isShown: (KIV, reservation) =>
    KIV.config.isMobile() &&
    isAppleDevice() &&
    !empty(KIV.config.getInstanceConfig("showWalletPassLink")) &&
    !isReservationCancelled(reservation),
  async run({ KIV, reservation }) {
    const address = passAddress(KIV, reservation);
    if (!isMobileApp(true)) {
      KIV.bridge.openInSystem(address);
      return;
    }
    try {
      await KIV.bridge.wallet.addPass(address);
    } catch (failure) {
      KIV.log(failure);
      await KIV.bridge.dialogs.alert({ message: t("Kiv Wallet Unavailable"), button: t("OK") });
    }
  },
};
