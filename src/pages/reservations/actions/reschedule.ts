import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { isCancellationUnknown } from "../../../records/visit-matter.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { beginMove } from "../../../visit/begin-move.ts";
import type { AppointmentAction } from "./action.ts";

export const reschedule: AppointmentAction = {
  name: "reschedule",
  place: "changes",
  label: () => t("Kiv Reschedule Button"),
  icon: "ClockRotateLeftLight",
  look: { type: "light" },
  isShown: (KIV, reservation) =>
    (KIV.isFromKEZ111() || !KIV.isOneTimeUser()) &&
    isBlockAllowed(KIV, "reschedule_button") &&
    !empty(reservation.is_reschedulable) &&
    KIV.config.isSettingOn("allowRescheduling") &&
    !isReservationCancelled(reservation) &&
    !isCancellationUnknown(reservation),
  /** The free slots show what is being moved, and come back here with what came along with it. */
  run({ KIV, reservation, getState }) {
    const { checkinConfigs, additionalData, userid } = getState();
    KIV.localStorage.set("last_reservation_modified_checkin_configs", checkinConfigs);
    KIV.localStorage.set("last_reservation_modified_kiv_configurations", additionalData.kiv_configurations);
    // A portal's list is one person's, whose id there is not the clinic's; elsewhere it is the whole family's.
    const patient = KIV.config.isPortalInstance() || KIV.isFromKEZ111() ? userid : reservation.memberid;
    beginMove(KIV, reservation, { userid: patient ?? "" });
  },
};
