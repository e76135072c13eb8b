import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import { isCancellationResultUnknown } from "../../../records/appointment-subject.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { startRescheduling } from "../../../scheduling/start-rescheduling.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AppointmentAction } from "./appointment-action.ts";

export const rescheduleAction: AppointmentAction = {
  name: "reschedule",
  place: "changes",
  label: () => t("Kiv Reschedule Button"),
  icon: "ClockRotateLeftLight",
  buttonStyle: { type: "light" },
  isShown: (KIV, reservation) =>
    (KIV.isFromKEZ111() || !KIV.isOneTimeUser()) &&
    isPageBlockVisible(KIV, "reschedule_button") &&
    !empty(reservation.is_reschedulable) &&
    KIV.config.isSettingOn("allowRescheduling") &&
    !isReservationCancelled(reservation) &&
    !isCancellationResultUnknown(reservation),
  /**
   * Opens the search for another slot. Saves the settings of the current page, which are needed when the patient
   * returns.
   */
  run({ KIV, reservation, getState }) {
    const { checkinConfigs, additionalData, userid } = getState();
    KIV.localStorage.set("last_reservation_modified_checkin_configs", checkinConfigs);
    KIV.localStorage.set("last_reservation_modified_kiv_configurations", additionalData.kiv_configurations);
    // Uses the patient's id from the appointment, because the list contains the whole family. In a portal, uses the id
    // of the user whose list is shown, because the appointment contains the clinic's id of the patient. Also uses the
    // list's user for patients from the clinic's own booking page.
    const patient = KIV.config.isPortalInstance() || KIV.isFromKEZ111() ? userid : reservation.memberid;
    startRescheduling(KIV, reservation, { userid: patient ?? "" });
  },
};
