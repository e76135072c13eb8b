import { mayManage, mayUseBackOffice, type Person, people } from "../demo/people.ts";
import { found, ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, flag, text, texts, whole } from "../kernel/fields.ts";
import { DAY, startOfDay } from "../kernel/time.ts";
import { paymentFor, returnParameters } from "../providers/pay.ts";
import { type Appointment, localId } from "./appointment.ts";
import { appointmentRecord, appointmentSettings, canCheckIn } from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";

/** A doctor without wider rights sees the own calendar only. */
const ownCalendarOnly = (caller: Person) =>
  caller.position === "resource" && !Number(caller.is_operator_allowed_to_manage_only_assigned_resources);

export const maySee = (clinic: Clinic, caller: Person, one: Appointment): boolean => {
  const patient = people(clinic).get(one.userid);
  if (!patient || !mayManage(caller, patient)) return false;
  return !mayUseBackOffice(caller) || !ownCalendarOnly(caller) || one.resourceid === caller.id;
};

const seen = ({ clinic, person }: SignedInCall, one: Appointment | undefined): Appointment => {
  if (!one || !maySee(clinic, person, one)) throw refusal("We could not find this appointment.");
  return one;
};

/** The appointment whose `resid` the path names. */
export const namedAppointment = (call: SignedInCall): Appointment =>
  seen(call, appointments(call.clinic).get(call.path.id ?? ""));

/** To change it: what only the clinic's own system knows is found under `reserved` and that system's id alone. */
export const ownAppointment = (call: SignedInCall): Appointment => {
  const one = namedAppointment(call);
  return seen(call, one.reserved_legacyid ? undefined : one);
};

export const reservedAppointment = (call: SignedInCall): Appointment =>
  seen(
    call,
    [...appointments(call.clinic).values()].find(
      (one) => one.reserved_legacyid && one.reserved_legacyid === call.path.id,
    ),
  );

const inPeriod = (clinic: Clinic, data: Fields) => {
  const now = clinic.wall();
  const onlyPast = flag(data.only_past_res);
  // `pastRes` adds the past to what is to come, as a patient's own list asks for it.
  const onlyFuture = flag(data.futureRes) && !flag(data.pastRes) && !onlyPast;
  const from = clinic.parseDate(text(data.start_date));
  const until = clinic.parseDate(text(data.end_date)) ?? (from !== undefined && !text(data.userid) ? from : undefined);
  return ({ start }: Appointment) =>
    (!onlyPast || start <= now) &&
    (!onlyFuture || start > now) &&
    (from === undefined || start >= from) &&
    (until === undefined || start < startOfDay(until) + DAY);
};

const sortKeys: Record<string, (record: Fields) => string | number> = {
  start_date: ({ start_datetime_timestamp }) => startOfDay(Number(start_datetime_timestamp)),
  startTime: ({ start_datetime_timestamp }) => Number(start_datetime_timestamp) % DAY,
  created: ({ created }) => Number(created),
};

const byColumns = (columns: string[], way: string) => (a: Fields, b: Fields) => {
  for (const column of columns) {
    const key = sortKeys[column] ?? ((record: Fields) => text(record[column]).toLowerCase());
    const [first, second] = [key(a), key(b)];
    if (first !== second) return (first < second ? -1 : 1) * (way.toUpperCase() === "DESC" ? -1 : 1);
  }
  return 0;
};

const selection = ({ clinic, person, data }: SignedInCall) => {
  // For a patient, no name means the own appointments.
  const userid = text(data.userid) || (mayUseBackOffice(person) ? "" : person.id);
  const withRelatives = text(data.userid) !== "" && !flag(data.exclude_relatives);
  const states = texts(data.is_pending).map(Number);
  const matchesPeriod = inPeriod(clinic, { ...data, userid });
  const equal = (name: "resourceid" | "areaid" | "activityid" | "resid" | "creatorid", one: Appointment) =>
    !text(data[name]) || text(data[name]) === one[name];
  return [...appointments(clinic).values()].filter(
    (one) =>
      maySee(clinic, person, one) &&
      (!userid || one.userid === userid || (withRelatives && people(clinic).get(one.userid)?.parentid === userid)) &&
      (!states.length || states.includes(one.is_pending)) &&
      (!flag(data.checkinable) || canCheckIn(clinic, one)) &&
      (["resourceid", "areaid", "activityid", "resid", "creatorid"] as const).every((name) => equal(name, one)) &&
      matchesPeriod(one),
  );
};

const searchable = "fname lname activityTitle typologyTitle resourceName areaTitle".split(" ");

export const reservations: Endpoint[] = [
  rest(
    "GET",
    "reservations",
    "signedIn",
    {
      accepts:
        "userid current_page pager_limit orders orderBy orderWay pastRes futureRes only_past_res is_pending start_date end_date startDateTime search checkinable typologyid activityid resourceid areaid resid creatorid exclude_relatives return_documents_number return_consumerids fields",
    },
    (call) => {
      const { clinic, data, lang } = call;
      const words = text(data.search).toLowerCase().split(/\s+/).filter(Boolean);
      const columns = texts(data.orders).concat(texts(data.orderBy));
      const records = selection(call)
        .map((one) => appointmentRecord(clinic, one, lang))
        .map((record) =>
          flag(data.return_consumerids) ? { ...record, resources_consumerids: [`C${record.resourceid}`] } : record,
        )
        .filter((record) => !text(data.typologyid) || record.typologyid === text(data.typologyid))
        .filter((record) => {
          const known = searchable
            .map((name) => text(record[name]))
            .join(" ")
            .toLowerCase();
          return words.every((word) => known.includes(word));
        })
        .sort(byColumns(columns.length ? columns : ["start_date", "startTime"], text(data.orderWay)));
      const limit = whole(data.pager_limit);
      const first = limit * (Math.max(whole(data.current_page), 1) - 1);
      const { checkin, kiv_configurations } = appointmentSettings(clinic);
      return found(limit ? records.slice(first, first + limit) : records, {
        additional_data: {
          checkin_reservation_additional_fields_configurations_by_instance: checkin,
          kiv_configurations,
        },
      });
    },
  ),

  rest("GET", "reservations/_cancellation_reasons", "unchecked", {}, () =>
    ok([
      { value: "1", label: "I am ill" },
      { value: "2", label: "I have no time on that day" },
      { value: "3", label: "I no longer need the visit" },
      { value: "4", label: "I found an earlier appointment" },
      { value: "5", label: "Another reason" },
    ]),
  ),

  rest("GET", "reservations/:id", "signedIn", { accepts: `userid ${returnParameters}` }, (call) => {
    const one = namedAppointment(call);
    const record = {
      ...appointmentRecord(call.clinic, one, call.lang),
      ...paymentFor(call, "reservations", one.resid),
    };
    // A payment reads `results`. Elsewhere the record comes in either shape, always in the same for the same one.
    return ok(flag(call.data.from_payment) || Number(localId(one.resid)) % 2 ? { results: record } : record);
  }),
];
