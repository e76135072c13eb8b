/*
 * Answers the back office's request for one doctor's calendar at one location on one day. The
 * handler first resolves the doctor and the day and checks the operator's permission flag. It then
 * builds two lists for the same location: the doctor's weekly working times, and the day's
 * appointments joined with their service, service type and patient. It only reads the clinic's
 * data.
 */
import { catalogue } from "../demo/catalogue.ts";
import { formatBirthday, getFullName, people } from "../demo/people.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { isFlagOn, toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { formatTime, getStartOfDay } from "../kernel/time.ts";
import { isNotCancelled } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";

export const agendaEndpoints: Endpoint[] = [
  rest(
    "GET",
    "reservations/_agenda_view",
    "backOffice",
    { accepts: "start_date resourceid areaid" },
    ({ clinic, data, person }) => {
      const { activities, typologies, doctors } = catalogue(clinic);
      const doctor = doctors.find((doctor) => doctor.resourceid === toText(data.resourceid));
      const day = clinic.parseDate(toText(data.start_date));
      if (!doctor || day === undefined) throw refusal("We could not find this calendar.");
      if (!isFlagOn(person.is_operator_allowed_view_resource_agenda))
        throw refusal("You may not see doctors' calendars.");
      // Hours are a location id, a start hour and an end hour. A weekday without hours, or worked
      // at another location, yields an empty array and so disappears. Hours from 9 to 13 become
      // the minutes 540 and 780. The list covers the whole week, not just the requested day.
      const workingtimes = Object.entries(doctor.weeklyHours).flatMap(([weekday, hours]) =>
        hours && hours[0] === toText(data.areaid)
          ? [{ weekday: Number(weekday), startTime: hours[1] * 60, endTime: hours[2] * 60 }]
          : [],
      );
      // Spreading the map's values makes a new array, so sorting does not reorder the stored
      // appointments.
      const reservations = [...appointments(clinic).values()]
        .filter(
          (appointment) =>
            appointment.resourceid === doctor.resourceid &&
            appointment.areaid === toText(data.areaid) &&
            getStartOfDay(appointment.start) === day &&
            isNotCancelled(appointment),
        )
        .sort((a, b) => a.start - b.start)
        .map((appointment) => {
          const activity = activities.find((activity) => activity.activityid === appointment.activityid);
          const patient = people(clinic).get(appointment.userid);
          // The answers may replace the empty `prescription_doctor` above them, but not the fields
          // below them.
          return {
            prescription_doctor: "",
            ...appointment.answers,
            startTime: formatTime(appointment.start),
            endTime: formatTime(appointment.end),
            activityTitle: activity?.activityTitle ?? "",
            typologyTitle:
              typologies.find((typology) => typology.typologyid === activity?.typologyid)?.typologyTitle ?? "",
            user_full_name: patient ? getFullName(patient) : "",
            birthday: patient ? formatBirthday(clinic, patient) : "",
            phone: patient?.phone ?? "",
            email: patient?.email ?? "",
            idnumber: patient?.idnumber ?? "",
            l_legacyid: toText(patient?.legacyid),
            legacyid: appointment.legacyid,
            memberid: appointment.userid,
          };
        });
      return ok({ workingtimes, reservations });
    },
  ),
];
