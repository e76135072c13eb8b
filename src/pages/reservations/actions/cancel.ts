/*
 * Decides when an appointment gets its cancel button and what a press on it does. A press stops at
 * once when the device is offline, and is otherwise measured against the configured notice period.
 * In time, `ask` lets the patient decide in the dialog; too late, an alert names the notice period
 * and a phone number. Nothing is cancelled here.
 */
import { isOffline } from "../../../core/device/offline-dialog.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/reservation-helpers.ts";
import {
  getReservationStartDate,
  isReservationCancellable,
  isReservationCancelled,
  isReservationStartPast,
} from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AppointmentAction } from "./action.ts";
import { CancelDialog } from "./cancel-dialog.tsx";

const HOUR = 3_600_000;

export const cancel: AppointmentAction = {
  name: "cancel",
  place: "changes",
  label: () => t("Cancel Reservation"),
  icon: "TrashCanLight",
  look: { type: "light", danger: true },
  isShown: (KIV, reservation) =>
    (KIV.isFromKEZ111() || !KIV.isOneTimeUser()) &&
    isBlockAllowed(KIV, "cancel_button") &&
    !isReservationStartPast(KIV, reservation) &&
    !isReservationCancelled(reservation) &&
    isReservationCancellable(reservation),
  run({ KIV, reservation, ask }) {
    if (isOffline(KIV)) return;
    const advance = KIV.config.getInstanceConfig("resCancelMinAdvance");
    // Both sides are in milliseconds: 24 hours of notice for 16 June at 13:00 give 15 June at
    // 13:00, and that very moment still counts as in time.
    const latest = getReservationStartDate(KIV, reservation).getTime() - Number(advance) * HOUR;
    // The separate test for an empty setting is needed because an undefined one makes `latest`
    // NaN, and a comparison with NaN is false.
    if (empty(advance) || Date.now() <= latest) {
      ask();
      return;
    }
    const phone = KIV.config.getInstanceConfig("adminPhone");
    KIV.execute("KIV:alert", { type: "danger", msg: t("Appointment Undeletable", [advance, phone]) });
  },
  Dialog: CancelDialog,
};
