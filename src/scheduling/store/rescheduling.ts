import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import type { ReschedulingStatus } from "./fetch-rescheduled.ts";
import type { StoreThunk } from "./hooks.ts";
import { updateRescheduling } from "./list-reducers.ts";

/** Whether the appointment that is being moved is already stored, so that the list can show it at once. */
export const isRescheduledAppointmentInStorage = (KIV: Kiv, resid: Id): boolean =>
  String(KIV.localStorage.get("rescheduleReservation")?.resid) === String(resid);

/**
 * Loads the code of `refreshOrAbortRescheduling` on demand and calls it, because few users move an appointment. Returns
 * "unknown" if the code cannot be loaded.
 */
export const refreshOrAbortReschedulingLazily = (KIV: Kiv, resid: Id, userid?: Id): Promise<ReschedulingStatus> =>
  import("./fetch-rescheduled.ts").then(
    (code) => code.refreshOrAbortRescheduling(KIV, resid, userid),
    (failure) => {
      KIV.log(failure);
      return "unknown";
    },
  );

export const closeRescheduleDialog =
  (_KIV: Kiv): StoreThunk =>
  (dispatch) =>
    void dispatch(updateRescheduling({ confirmDialog: false }));
