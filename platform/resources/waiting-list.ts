import type { Clinic } from "../kernel/clinic.ts";
import { type Appointment, createAppointment } from "./appointment.ts";
import { hasActiveStatus } from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";
import { sendEarlierSlotMessage } from "./messages.ts";
import { isSlotFree } from "./schedule.ts";

/**
 * When a slot becomes free, reserves it for the first patient who is waiting for the same doctor and service. The
 * patient keeps the later appointment until accepting the offer.
 */
export const offerSlotToWaitingList = (clinic: Clinic, cancelledAppointment: Appointment): void => {
  if (!isSlotFree(clinic, cancelledAppointment)) return;
  const waitingAppointment = [...appointments(clinic).values()]
    .filter(
      (appointment) =>
        appointment.waiting_list === cancelledAppointment.resourceid &&
        appointment.activityid === cancelledAppointment.activityid &&
        appointment.start > cancelledAppointment.start &&
        hasActiveStatus(appointment),
    )
    .sort((a, b) => a.created - b.created)[0];
  if (!waitingAppointment) return;
  const { userid, activityid, insuranceid, answers } = waitingAppointment;
  const { resourceid, areaid, start, end } = cancelledAppointment;
  const offeredAppointment = createAppointment(clinic, {
    userid,
    activityid,
    insuranceid,
    answers,
    resourceid,
    areaid,
    start,
    end,
    replaceable_resid: waitingAppointment.resid,
  });
  appointments(clinic).set(offeredAppointment.resid, offeredAppointment);
  waitingAppointment.waiting_list = "";
  sendEarlierSlotMessage(clinic, offeredAppointment);
};
