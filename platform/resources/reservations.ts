/*
 * Decides who may see an appointment, and lists or returns the visible ones. The lookup functions,
 * which the change endpoints also use, all end in the same visibility check and throw a refusal
 * instead of returning undefined. The list runs in stages: appointments are filtered by access,
 * person, status and period, turned into records, filtered again by the texts in these records,
 * then sorted and cut into pages. A single appointment is returned together with the start of its
 * payment.
 */
import { mayManage, mayUseBackOffice, type Person, people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, rest, type SignedInCall } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, toInteger, toText, toTextList } from "../kernel/fields.ts";
import { ok, okList, refusal } from "../kernel/responses.ts";
import { DAY_SECONDS, getStartOfDay } from "../kernel/time.ts";
import { returnUrlParameterNames, startPayment } from "../providers/payment-endpoints.ts";
import { type Appointment, getLocalId } from "./appointment.ts";
import { canCheckIn, createAppointmentRecord, getCheckInAndConfirmationSettings } from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";

/** Returns true for doctors without additional rights, who see only their own calendar. */
const seesOnlyOwnCalendar = (user: Person) =>
  user.position === "resource" && !Number(user.is_operator_allowed_to_manage_only_assigned_resources);

/**
 * Applies two checks. The user must be allowed to manage the patient, and a doctor without
 * additional rights must also be the doctor of the appointment.
 */
export const canSeeAppointment = (clinic: Clinic, user: Person, appointment: Appointment): boolean => {
  // An appointment whose patient is no longer among the people is hidden from everyone, including
  // staff.
  const patient = people(clinic).get(appointment.userid);
  if (!patient || !mayManage(user, patient)) return false;
  // Patients pass at the first condition. The last one relies on a doctor having the same id as a
  // person and as a `resourceid`.
  return !mayUseBackOffice(user) || !seesOnlyOwnCalendar(user) || appointment.resourceid === user.id;
};

/**
 * Gives the same refusal for a missing and for a hidden appointment, so callers can pass on a
 * failed lookup as undefined.
 */
const requireVisibleAppointment = (
  { clinic, person }: SignedInCall,
  appointment: Appointment | undefined,
): Appointment => {
  if (!appointment || !canSeeAppointment(clinic, person, appointment))
    throw refusal("We could not find this appointment.");
  return appointment;
};

/** Returns the appointment whose `resid` is in the path. Throws a refusal if the user may not see it. */
export const requireAppointment = (call: SignedInCall): Appointment =>
  requireVisibleAppointment(call, appointments(call.clinic).get(call.path.id ?? ""));

/**
 * Returns the appointment whose `resid` is in the path. Throws a refusal if it has a `reserved_legacyid`, because such
 * appointments are changed and cancelled with this id, under the path `reserved`.
 */
export const requireAppointmentWithoutReservedId = (call: SignedInCall): Appointment => {
  const appointment = requireAppointment(call);
  // Passing undefined produces the usual "not found" refusal for an appointment that belongs under
  // the other path.
  return requireVisibleAppointment(call, appointment.reserved_legacyid ? undefined : appointment);
};

/**
 * Searches the values because the store is keyed by `resid`. The first condition skips
 * appointments without a reserved id, which would otherwise match a call without an id in its
 * path.
 */
export const requireAppointmentByReservedId = (call: SignedInCall): Appointment =>
  requireVisibleAppointment(
    call,
    [...appointments(call.clinic).values()].find(
      (appointment) => appointment.reserved_legacyid && appointment.reserved_legacyid === call.path.id,
    ),
  );

/**
 * Returns a test for the start of an appointment. The current time is read once, so the whole list
 * is compared with the same moment.
 */
const createPeriodFilter = (clinic: Clinic, data: Fields) => {
  const now = clinic.wallSeconds();
  const onlyPast = isFlagOn(data.only_past_res);
  // With `pastRes`, the list contains past and future appointments, even if the request also contains `futureRes`.
  const onlyFuture = isFlagOn(data.futureRes) && !isFlagOn(data.pastRes) && !onlyPast;
  const from = clinic.parseDate(toText(data.start_date));
  // A start date alone means that single day, unless a `userid` is given. For example, 1 June
  // without a user lists 1 June, and with a user it lists everything from 1 June on.
  const until =
    clinic.parseDate(toText(data.end_date)) ?? (from !== undefined && !toText(data.userid) ? from : undefined);
  // The end date is included as a whole day, because the limit is the midnight after it.
  return ({ start }: Appointment) =>
    (!onlyPast || start <= now) &&
    (!onlyFuture || start > now) &&
    (from === undefined || start >= from) &&
    (until === undefined || start < getStartOfDay(until) + DAY_SECONDS);
};

/**
 * Columns that do not sort well as text. `start_date` compares the day alone, so two visits on one
 * day are equal and the next column, such as `startTime`, decides their order.
 */
const sortKeys: Record<string, (record: Fields) => string | number> = {
  start_date: ({ start_datetime_timestamp }) => getStartOfDay(Number(start_datetime_timestamp)),
  startTime: ({ start_datetime_timestamp }) => Number(start_datetime_timestamp) % DAY_SECONDS,
  created: ({ created }) => Number(created),
};

/**
 * The first column with a difference decides, and one direction applies to all columns. Anything
 * but "DESC", in upper or lower case, sorts upwards.
 */
const createRecordComparator = (columns: string[], direction: string) => (a: Fields, b: Fields) => {
  for (const column of columns) {
    // Other columns are compared as lower-case text, so "10" comes before "9".
    const key = sortKeys[column] ?? ((record: Fields) => toText(record[column]).toLowerCase());
    const [first, second] = [key(a), key(b)];
    if (first !== second) return (first < second ? -1 : 1) * (direction.toUpperCase() === "DESC" ? -1 : 1);
  }
  return 0;
};

const findRequestedAppointments = ({ clinic, person, data }: SignedInCall) => {
  // Without a `userid`, patients get their own appointments, and staff all appointments that they may see.
  const userid = toText(data.userid) || (mayUseBackOffice(person) ? "" : person.id);
  // Relatives are included only if the request names a user. A patient who sends no `userid` gets
  // just their own appointments.
  const includesRelatives = toText(data.userid) !== "" && !isFlagOn(data.exclude_relatives);
  const statuses = toTextList(data.is_pending).map(Number);
  // Passes the resolved `userid`, not the one from the request. A patient's own list with a start
  // date therefore stays open-ended instead of covering one day.
  const matchesPeriod = createPeriodFilter(clinic, { ...data, userid });
  const matchesField = (
    name: "resourceid" | "areaid" | "activityid" | "resid" | "creatorid",
    appointment: Appointment,
  ) => !toText(data[name]) || toText(data[name]) === appointment[name];
  // The conditions must all hold, and an empty filter lets everything through. The access check
  // applies whatever the request asks for.
  return [...appointments(clinic).values()].filter(
    (appointment) =>
      canSeeAppointment(clinic, person, appointment) &&
      (!userid ||
        appointment.userid === userid ||
        (includesRelatives && people(clinic).get(appointment.userid)?.parentid === userid)) &&
      (!statuses.length || statuses.includes(appointment.is_pending)) &&
      (!isFlagOn(data.checkinable) || canCheckIn(clinic, appointment)) &&
      (["resourceid", "areaid", "activityid", "resid", "creatorid"] as const).every((name) =>
        matchesField(name, appointment),
      ) &&
      matchesPeriod(appointment),
  );
};

const searchableFields = "fname lname activityTitle typologyTitle resourceName areaTitle".split(" ");

export const reservationEndpoints: Endpoint[] = [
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
      const searchWords = toText(data.search).toLowerCase().split(/\s+/).filter(Boolean);
      const columns = toTextList(data.orders).concat(toTextList(data.orderBy));
      // The service type, the search and the sorting work on records, because they need titles and
      // names that the record provides.
      const records = findRequestedAppointments(call)
        .map((appointment): Fields => {
          const record = createAppointmentRecord(clinic, appointment, lang);
          return {
            ...record,
            ...(isFlagOn(data.return_consumerids) && { resources_consumerids: [`C${record.resourceid}`] }),
            ...(isFlagOn(data.return_documents_number) && { documents_number: appointment.documents.length }),
          };
        })
        .filter((record) => !toText(data.typologyid) || record.typologyid === toText(data.typologyid))
        .filter((record) => {
          // Joins the fields so that each search word may match in a different one: "anna card"
          // finds a cardiology visit of Anna. Parts of words match too, and an empty search
          // matches everything.
          const searchableText = searchableFields
            .map((name) => toText(record[name]))
            .join(" ")
            .toLowerCase();
          return searchWords.every((word) => searchableText.includes(word));
        })
        .sort(createRecordComparator(columns.length ? columns : ["start_date", "startTime"], toText(data.orderWay)));
      const limit = toInteger(data.pager_limit);
      // Pages count from 1, and lower numbers are treated as 1. With a limit of 20, page 3 starts
      // at index 40. A limit of 0 returns the whole list.
      const first = limit * (Math.max(toInteger(data.current_page), 1) - 1);
      const { checkin, kiv_configurations } = getCheckInAndConfirmationSettings(clinic);
      return okList(limit ? records.slice(first, first + limit) : records, {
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

  rest("GET", "reservations/:id", "signedIn", { accepts: `userid ${returnUrlParameterNames}` }, (call) => {
    const { clinic, data, person, lang } = call;
    const appointment = requireAppointment(call);
    const appointmentRecord = createAppointmentRecord(clinic, appointment, lang);
    // Platforms only need to return a single appointment for its payment, and that of a relative only with the `userid`.
    if (!isFlagOn(appointmentRecord.payment_required) || ![person.id, toText(data.userid)].includes(appointment.userid))
      throw refusal("We could not find this appointment.");
    // The payment starts after both refusals above, so a refused request starts none. Its fields
    // are spread last and replace record fields of the same name.
    const record = {
      ...appointmentRecord,
      ...startPayment(call, "reservations", appointment.resid),
    };
    // The real platform sends the record either directly or in `results`. Here payment pages and appointments with an
    // odd id get `results`.
    return ok(isFlagOn(data.from_payment) || Number(getLocalId(appointment.resid)) % 2 ? { results: record } : record);
  }),
];
