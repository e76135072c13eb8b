import type { Kiv } from "../../core/kiv.ts";
import { type ChangeResult, submitChange } from "../../core/page/change-tracker.ts";
import type { Id } from "../../core/platform-data.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../core/requests/requests.ts";
import { getAppointmentChangeTrackerFields } from "../../records/appointment-name.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { updateReservation } from "../../records/reservation-requests.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { escapeHtml } from "../../utilities/text.ts";
import { createRescheduleData, type RescheduleResponse, rescheduleChange } from "../reschedule-change.ts";
import { type Availability, getSlotFieldsToSend, isSlotForSameService, SLOT_TAKEN_EXCEPTIONS } from "../slot.ts";
import { openAppointmentAfterRescheduling, refreshOrAbortRescheduling } from "./fetch-rescheduled.ts";
import type { StoreThunk } from "./hooks.ts";
import { updateRescheduling } from "./list-reducers.ts";
import { fetchAvailabilities } from "./search-slots.ts";

/** Moves the appointment to the chosen slot. */
export const confirmUpdate =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { prevReservation, nextReservation, loading } = getState().rescheduling;
    if (loading || !prevReservation.resid) return;
    if (!isSlotForSameService(KIV, prevReservation, nextReservation)) {
      dispatch(updateRescheduling({ confirmDialog: false }));
      KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Move Other Service") });
      return;
    }
    // Closes the dialog at once for staff, because the next caller is waiting.
    const isStaff = KIV.isAdminLoggedIn();
    dispatch(updateRescheduling({ loading: true, confirmDialog: !isStaff }));
    const timer = isStaff
      ? setTimeout(notifyReschedulingInProgress, SLOW_RESCHEDULING_ALERT_DELAY_MS, KIV, prevReservation)
      : undefined;
    await dispatch(sendReschedule(KIV));
    clearTimeout(timer);
    dispatch(updateRescheduling({ loading: false, confirmDialog: false }));
  };

/** Staff see a message if moving the appointment takes longer than this. */
const SLOW_RESCHEDULING_ALERT_DELAY_MS = 300;

/** Shows an alert that stays until the result is known. */
function notifyReschedulingInProgress(KIV: Kiv, reservation: ReservationFields): void {
  if (!KIV.isLoggedIn()) return;
  const { subject, subjectName } = getAppointmentChangeTrackerFields(KIV, reservation);
  const msg = `${escapeHtml(subjectName)}: ${t("Kiv Move Under Way")}`;
  KIV.execute("KIV:alert", { type: "info", msg, subject, isFromPreviousPage: true });
}

/** Saves the moved appointment, which its page then shows. */
function saveRescheduledAppointmentInBrowser(
  KIV: Kiv,
  { response, currentRecord }: ChangeResult<ReservationFields>,
  resid: Id,
): void {
  const { reservations, checkin, kiv_configurations } =
    (response as RescheduleResponse | undefined)?.additional_return ?? {};
  const reservation = reservations?.[resid] ?? currentRecord;
  const store = KIV.localStorage;
  if (reservation) {
    const savedAppointment = { ...reservation, id: resid };
    store.set("last_reservation_modified", savedAppointment);
    // The browser's forward button returns to this list, which then has to move the same appointment again instead of
    // booking a second one.
    store.set("rescheduleReservation", savedAppointment);
    if (checkin) store.set("last_reservation_modified_checkin_configs", checkin);
    if (kiv_configurations) store.set("last_reservation_modified_kiv_configurations", kiv_configurations);
  }
}

const sendReschedule =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { rescheduling, querystring } = getState();
    const { prevReservation: previousAppointment, nextReservation } = rescheduling;
    const { start_date, startTime, resourceid } = nextReservation;
    const resid = previousAppointment.resid ?? "";
    const userid = empty(querystring.userid) ? undefined : (querystring.userid as Id);
    const slot = getSlotFieldsToSend(nextReservation as Availability);
    await submitChange(KIV, rescheduleChange, {
      ...getAppointmentChangeTrackerFields(KIV, previousAppointment),
      data: createRescheduleData(previousAppointment, { start_date, startTime, resourceid }),
      send: (requestContext) =>
        updateReservation(KIV, previousAppointment, slot, { ...ALWAYS_SETTLE_OPTIONS, requestContext }),
      async show(result, alert, requestContext) {
        const isTaken = SLOT_TAKEN_EXCEPTIONS.includes(result.response?.exception);
        if (result.state === "made") {
          saveRescheduledAppointmentInBrowser(KIV, result, resid);
          openAppointmentAfterRescheduling(KIV, alert, { resid, userid });
          // After a refusal, first checks whether the appointment was moved or cancelled elsewhere, because this
          // explains more than the message of the refusal.
        } else if (
          result.state === "unknown" ||
          isTaken ||
          (await refreshOrAbortRescheduling(KIV, resid, userid)) !== "ended"
        ) {
          requestContext.notify(alert);
          if (isTaken) await dispatch(fetchAvailabilities(KIV));
        }
      },
    });
  };
