import type { Clinic } from "../kernel/clinic.ts";
import { type Appointment, newAppointment } from "./appointment.ts";
import { isActive } from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";
import { offerEarlierTime } from "./messages.ts";
import { isFree } from "./schedule.ts";

/** Keeps a time that has become free for the first patient who waits for it, beside the later appointment. */
export const offerToWaiting = (clinic: Clinic, freed: Appointment): void => {
  if (!isFree(clinic, freed)) return;
  const waiting = [...appointments(clinic).values()]
    .filter(
      (one) =>
        one.waiting_list === freed.resourceid &&
        one.activityid === freed.activityid &&
        one.start > freed.start &&
        isActive(one),
    )
    .sort((a, b) => a.created - b.created)[0];
  if (!waiting) return;
  const { userid, activityid, insuranceid, answers } = waiting;
  const { resourceid, areaid, start, end } = freed;
  const offered = newAppointment(clinic, {
    userid,
    activityid,
    insuranceid,
    answers,
    resourceid,
    areaid,
    start,
    end,
    replaceable_resid: waiting.resid,
  });
  appointments(clinic).set(offered.resid, offered);
  waiting.waiting_list = "";
  offerEarlierTime(clinic, offered);
};
