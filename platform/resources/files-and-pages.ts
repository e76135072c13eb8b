/*
 * Answers direct links with finished responses, such as calendar files and HTML pages, instead of
 * records. Both calendar routes look up a token together with a reason, and the token's
 * `entity_id` then stands for an appointment in one route and for a doctor in the other. They
 * share one writer for the calendar text. Appointments hold their start and end in the clinic's
 * local time, so these are converted to Unix time before they are written in UTC.
 */
import { catalogue } from "../demo/catalogue.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, service } from "../kernel/endpoint.ts";
import { toText } from "../kernel/fields.ts";
import { refusal } from "../kernel/responses.ts";
import { toUnixSeconds } from "../kernel/time.ts";
import { createHtmlPage, escapeHtml } from "../pages/html.ts";
import { type Appointment, belongsToClinic, isNotCancelled } from "./appointment.ts";
import { getCheckInCode } from "./appointment-record.ts";
import { appointments, findAppointmentByLocalId } from "./appointments-store.ts";
import { findToken, tokenReasons } from "./tokens-store.ts";

/**
 * Line breaks must come second. If they were replaced first, the backslash of the new `\n` would
 * be escaped again. A text such as `Room 2, left` becomes `Room 2\, left`.
 */
const escapeCalendarText = (value: string) => value.replace(/[\\;,]/g, "\\$&").replace(/\n/g, "\\n");

/** Formats a time in UTC, so that each calendar can convert it to its own time zone. */
const formatCalendarTime = (unixSeconds: number) =>
  new Date(unixSeconds * 1000).toISOString().replace(/[-:]|\.\d+(?=Z$)/g, "");

/**
 * Writes one event for each appointment. An activity, area or doctor that is no longer in the
 * catalogue leaves an empty text instead of failing. Times take the compact form, so Unix second
 * 1700000000 becomes `20231114T221320Z`.
 */
const createCalendarResponse = (clinic: Clinic, appointmentList: Appointment[], name: string): Response => {
  const { activities, areas, doctors } = catalogue(clinic);
  // Needed for `start` and `end`, which are local times. `created` is already in Unix seconds and
  // is formatted without conversion.
  const zone = toText(clinic.settings.timeZone);
  const events = appointmentList.flatMap((appointment) => {
    const activity = activities.find((activity) => activity.activityid === appointment.activityid);
    const area = areas.find((area) => area.areaid === appointment.areaid);
    const doctor = doctors.find((doctor) => doctor.resourceid === appointment.resourceid);
    // The UID is built from the appointment's id and the clinic's database name, so a repeated
    // export gives the same UID and calendar programs can recognise the event.
    return [
      "BEGIN:VEVENT",
      `UID:${appointment.resid}@${clinic.dbName}.example`,
      `DTSTAMP:${formatCalendarTime(appointment.created)}`,
      `DTSTART:${formatCalendarTime(toUnixSeconds(appointment.start, zone))}`,
      `DTEND:${formatCalendarTime(toUnixSeconds(appointment.end, zone))}`,
      `SUMMARY:${escapeCalendarText(`${activity?.activityTitle ?? ""}, ${doctor?.resourceName ?? ""}`)}`,
      `LOCATION:${escapeCalendarText(`${area?.areaTitle ?? ""}, ${area?.address ?? ""}, ${area?.city ?? ""}`)}`,
      "END:VEVENT",
    ];
  });
  // The calendar format ends its lines with CRLF. The empty last entry makes `join` end the final
  // line that way too. Without appointments, the calendar simply has no events.
  const lines = ["", "BEGIN:VCALENDAR", "VERSION:2.0", "PRODID:-//Tre Tigli//Demo//EN", ...events, "END:VCALENDAR", ""];
  return new Response(lines.join("\r\n"), {
    headers: {
      "content-type": "text/calendar; charset=utf-8",
      "content-disposition": `attachment; filename="${name}.ics"`,
    },
  });
};

const createHtmlResponse = (title: string, body: string) =>
  new Response(createHtmlPage(title, body), { headers: { "content-type": "text/html; charset=utf-8" } });

/**
 * The code is escaped because it becomes part of the SVG markup.
 */
const createCheckInCodeSvg = (code: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="120"><rect width="100%" height="100%" fill="#fff"/><text x="160" y="76" font-family="monospace" font-size="44" text-anchor="middle">${escapeHtml(code)}</text></svg>`;

/**
 * Endpoints for calendar files, wallet passes, images of check-in codes, the privacy policy and the report on
 * appointments.
 */
export const fileAndPageEndpoints: Endpoint[] = [
  service("GET", "token.php/reservation/ics", "unchecked", { accepts: "token target_dbName" }, ({ clinic, data }) => {
    const token = findToken(clinic, toText(data.token), tokenReasons.calendarFile);
    // Stays undefined if the token is unknown, so the refusal below covers a bad token, a missing
    // appointment and an appointment of another clinic alike.
    const appointment = token && findAppointmentByLocalId(clinic, token.entity_id);
    if (!appointment || !belongsToClinic(clinic, appointment, toText(data.target_dbName)))
      throw refusal("This link can no longer be used.");
    return createCalendarResponse(clinic, [appointment], "appointment");
  }),

  service(
    "GET",
    "token.php/resource/exportCalendar",
    "unchecked",
    { accepts: "token is_resource" },
    ({ clinic, data }) => {
      const token = findToken(clinic, toText(data.token), tokenReasons.resourceCalendar);
      if (!token) throw refusal("This link can no longer be used.");
      // Here `entity_id` is compared with the doctor's `resourceid`. Cancelled appointments are
      // left out, and a doctor without appointments still gets a file.
      const doctorAppointments = [...appointments(clinic).values()].filter(
        (appointment) => appointment.resourceid === token.entity_id && isNotCancelled(appointment),
      );
      return createCalendarResponse(clinic, doctorAppointments, "calendar");
    },
  ),

  // Always refuses, because a wallet pass needs a signature from Apple or Google, which the demo clinic does not have.
  service("GET", "token.php/reservation/getWalletPass", "unchecked", { accepts: "token resid target_dbName" }, () => {
    throw refusal("Wallet passes are not available at this clinic.");
  }),

  service(
    "GET",
    "guest.php/CheckinCode",
    "unchecked",
    { accepts: "checkin_code target_dbName" },
    ({ clinic, data }) => {
      const code = toText(data.checkin_code);
      // Codes are derived from the appointments and not looked up in a list, so each appointment
      // is tried until one has this code and belongs to the requested clinic.
      const isKnownCode = [...appointments(clinic).values()].some(
        (appointment) =>
          getCheckInCode(appointment) === code && belongsToClinic(clinic, appointment, toText(data.target_dbName)),
      );
      if (!isKnownCode) throw refusal("There is no such check-in code.");
      // The body is a data URL in plain text, not the image itself, so the caller can use it
      // directly as an image source.
      return new Response(`data:image/svg+xml;base64,${Buffer.from(createCheckInCodeSvg(code)).toString("base64")}`, {
        headers: { "content-type": "text/plain" },
      });
    },
  ),

  service("GET", "guest.php/Privacy", "unchecked", { accepts: "ignore_css ssoRegistration otRegistration" }, () =>
    createHtmlResponse(
      "How we handle your data",
      "<p>We keep your contact details and your appointments so that we can treat you and reach you. Your doctors see your health record; nobody else does without your consent.</p><p>You can read, correct or remove your data in your profile at any time.</p>",
    ),
  ),

  service("GET", "backoffice.php/reports", "unchecked", { accepts: "report" }, ({ clinic }) => {
    const allAppointments = [...appointments(clinic).values()];
    // Compares local time with local time. The total below also counts past and cancelled
    // appointments: with one past, one cancelled and one coming, the page says 1 to come, 3 in
    // all.
    const futureCount = allAppointments.filter(
      (appointment) => isNotCancelled(appointment) && appointment.start > clinic.wallSeconds(),
    ).length;
    return createHtmlResponse("Appointments", `<p>${futureCount} to come, ${allAppointments.length} in all.</p>`);
  }),
];
