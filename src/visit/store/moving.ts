import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { changeRescheduling } from "./fields.ts";
import type { StoreAction } from "./hooks.ts";
import type { Recalled } from "./recall-moved.ts";

/** Whether the free times can say at once what is being moved. */
export const isMovedKnown = (KIV: Kiv, resid: Id): boolean =>
  String(KIV.localStorage.get("rescheduleReservation")?.resid) === String(resid);

/** Most people move nothing: the code comes for those who do. */
export const recallMoved = (KIV: Kiv, resid: Id, userid?: Id): Promise<Recalled> =>
  import("./recall-moved.ts").then(
    (code) => code.recallMoved(KIV, resid, userid),
    (failure) => {
      KIV.log(failure);
      return "unknown";
    },
  );

export const clearRescheduleDialog =
  (_KIV: Kiv): StoreAction =>
  (dispatch) =>
    void dispatch(changeRescheduling({ confirmDialog: false }));
