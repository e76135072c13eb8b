import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import type { RescheduleCheck } from "./fetch-rescheduled.ts";
import type { StoreAction } from "./hooks.ts";
import { updateRescheduling } from "./list-fields.ts";

/** Whether the appointment that is being moved is already stored, so that the list can show it at once. */
export const isRescheduledAppointmentInStorage = (KIV: Kiv, resid: Id): boolean =>
  String(KIV.localStorage.get("rescheduleReservation")?.resid) === String(resid);

/** Fetches the appointment that is being moved. The code is loaded on demand, because few users move an appointment. */
export const loadRescheduledAppointment = (KIV: Kiv, resid: Id, userid?: Id): Promise<RescheduleCheck> =>
  import("./fetch-rescheduled.ts").then(
    (code) => code.fetchRescheduledAppointment(KIV, resid, userid),
    (failure) => {
      KIV.log(failure);
      return "unknown";
    },
  );

export const closeRescheduleDialog =
  (_KIV: Kiv): StoreAction =>
  (dispatch) =>
    void dispatch(updateRescheduling({ confirmDialog: false }));
