import { catalogue } from "../demo/catalogue.ts";
import { birthdayText, fullName, people } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import { type Endpoint, rest } from "../kernel/endpoint.ts";
import { flag, text } from "../kernel/fields.ts";
import { startOfDay, timeText } from "../kernel/time.ts";
import { stands } from "./appointment.ts";
import { appointments } from "./appointments-store.ts";

export const agenda: Endpoint[] = [
  rest(
    "GET",
    "reservations/_agenda_view",
    "backOffice",
    { accepts: "start_date resourceid areaid" },
    ({ clinic, data, person }) => {
      const { activities, typologies, doctors } = catalogue(clinic);
      const doctor = doctors.find((one) => one.resourceid === text(data.resourceid));
      const day = clinic.parseDate(text(data.start_date));
      if (!doctor || day === undefined) throw refusal("We could not find this calendar.");
      if (!flag(person.is_operator_allowed_view_resource_agenda)) throw refusal("You may not see doctors' calendars.");
      const workingtimes = Object.entries(doctor.week).flatMap(([weekday, hours]) =>
        hours && hours[0] === text(data.areaid)
          ? [{ weekday: Number(weekday), startTime: hours[1] * 60, endTime: hours[2] * 60 }]
          : [],
      );
      const reservations = [...appointments(clinic).values()]
        .filter(
          (one) =>
            one.resourceid === doctor.resourceid &&
            one.areaid === text(data.areaid) &&
            startOfDay(one.start) === day &&
            stands(one),
        )
        .sort((a, b) => a.start - b.start)
        .map((one) => {
          const activity = activities.find((each) => each.activityid === one.activityid);
          const patient = people(clinic).get(one.userid);
          return {
            prescription_doctor: "",
            ...one.answers,
            startTime: timeText(one.start),
            endTime: timeText(one.end),
            activityTitle: activity?.activityTitle ?? "",
            typologyTitle: typologies.find((each) => each.typologyid === activity?.typologyid)?.typologyTitle ?? "",
            user_full_name: patient ? fullName(patient) : "",
            birthday: patient ? birthdayText(clinic, patient) : "",
            phone: patient?.phone ?? "",
            email: patient?.email ?? "",
            idnumber: patient?.idnumber ?? "",
            l_legacyid: text(patient?.legacyid),
            legacyid: one.legacyid,
            memberid: one.userid,
          };
        });
      return ok({ workingtimes, reservations });
    },
  ),
];
