/*
 * Answers addresses with calendar files, plain pages and a picture of a check-in code instead of
 * records. The two calendar addresses resolve a token first, whose entity_id is an appointment in
 * one case and a doctor's resourceid in the other, and then share calendarFile. The check-in
 * address finds its appointment by the code alone. Appointments hold their start and end in the
 * clinic's wall time, so these are converted before they go into a calendar, and compared with the
 * wall clock when they are counted.
 */
import { catalogue } from "../demo/catalogue.ts";
import { refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, service } from "../kernel/endpoint.ts";
import { text } from "../kernel/fields.ts";
import { momentOf } from "../kernel/time.ts";
import { escapeMarkup, markupPage } from "../pages/markup.ts";
import { type Appointment, isOfClinic, stands } from "./appointment.ts";
import { checkInCode } from "./appointment-record.ts";
import { appointments, numbered } from "./appointments-store.ts";
import { findToken, tokenReason } from "./tokens-store.ts";

/**
 * Backslash, semicolon and comma have a meaning in calendar files, so "Visit, Rossi" becomes
 * "Visit\, Rossi". Line breaks must be replaced second, or the backslash that this adds would be
 * doubled.
 */
const escapeCalendar = (value: string) => value.replace(/[\\;,]/g, "\\$&").replace(/\n/g, "\\n");

/** Universal time, which every calendar shows in the zone of whoever looks at it. */
const stamp = (moment: number) => new Date(moment * 1000).toISOString().replace(/[-:]|\.\d+(?=Z$)/g, "");

/**
 * Builds one event per appointment. An activity, area or doctor that is no longer in the catalogue
 * leaves its part of the text empty, and the event is still written. Start and end go through
 * momentOf with the clinic's zone, while created goes to stamp directly.
 */
const calendarFile = (clinic: Clinic, entries: Appointment[], name: string): Response => {
  const { activities, areas, doctors } = catalogue(clinic);
  const zone = text(clinic.settings.timeZone);
  const events = entries.flatMap((one) => {
    const activity = activities.find((each) => each.activityid === one.activityid);
    const area = areas.find((each) => each.areaid === one.areaid);
    const doctor = doctors.find((each) => each.resourceid === one.resourceid);
    return [
      "BEGIN:VEVENT",
      `UID:${one.resid}@${clinic.dbName}.example`,
      `DTSTAMP:${stamp(one.created)}`,
      `DTSTART:${stamp(momentOf(one.start, zone))}`,
      `DTEND:${stamp(momentOf(one.end, zone))}`,
      `SUMMARY:${escapeCalendar(`${activity?.activityTitle ?? ""}, ${doctor?.resourceName ?? ""}`)}`,
      `LOCATION:${escapeCalendar(`${area?.areaTitle ?? ""}, ${area?.address ?? ""}, ${area?.city ?? ""}`)}`,
      "END:VEVENT",
    ];
  });
  // The empty last entry makes the joined text end with a line break after END:VCALENDAR. The
  // calendar format asks for CRLF between lines, hence the separator below.
  const lines = ["BEGIN:VCALENDAR", "VERSION:2.0", "PRODID:-//Tre Tigli//Demo//EN", ...events, "END:VCALENDAR", ""];
  return new Response(lines.join("\r\n"), {
    headers: {
      "content-type": "text/calendar; charset=utf-8",
      "content-disposition": `attachment; filename="${name}.ics"`,
    },
  });
};

const htmlPage = (title: string, body: string) =>
  new Response(markupPage(title, body), { headers: { "content-type": "text/html; charset=utf-8" } });

/**
 * The code is placed inside markup, so it is escaped. Otherwise a character such as < would break
 * the picture.
 */
const codePicture = (code: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="120"><rect width="100%" height="100%" fill="#fff"/><text x="160" y="76" font-family="monospace" font-size="44" text-anchor="middle">${escapeMarkup(code)}</text></svg>`;

/** Addresses that the start answer hands out, and others that a mail or a button leads to. */
export const links: Endpoint[] = [
  service("GET", "token.php/reservation/ics", "unchecked", { accepts: "token target_dbName" }, ({ clinic, data }) => {
    const token = findToken(clinic, text(data.token), tokenReason.calendarFile);
    const one = token && numbered(clinic, token.entity_id);
    // A token that is not found, an appointment that is gone and one of a different clinic all
    // lead to the same refusal.
    if (!one || !isOfClinic(clinic, one, text(data.target_dbName))) throw refusal("This link can no longer be used.");
    return calendarFile(clinic, [one], "appointment");
  }),

  service(
    "GET",
    "token.php/resource/exportCalendar",
    "unchecked",
    { accepts: "token is_resource" },
    ({ clinic, data }) => {
      const token = findToken(clinic, text(data.token), tokenReason.resourceCalendar);
      if (!token) throw refusal("This link can no longer be used.");
      // Appointments that do not stand are left out. If none remain, the doctor still gets a valid
      // calendar frame without events.
      const own = [...appointments(clinic).values()].filter((one) => one.resourceid === token.entity_id && stands(one));
      return calendarFile(clinic, own, "calendar");
    },
  ),

  // Passes are signed by the makers of the phones; a demo clinic has no such signature.
  service("GET", "token.php/reservation/getWalletPass", "unchecked", { accepts: "token resid target_dbName" }, () => {
    throw refusal("Wallet passes are not available at this clinic.");
  }),

  service(
    "GET",
    "guest.php/CheckinCode",
    "unchecked",
    { accepts: "checkin_code target_dbName" },
    ({ clinic, data }) => {
      const code = text(data.checkin_code);
      // There is no index by code, so the code of each appointment is computed until one matches
      // that also belongs to the requested clinic.
      const known = [...appointments(clinic).values()].some(
        (one) => checkInCode(one) === code && isOfClinic(clinic, one, text(data.target_dbName)),
      );
      if (!known) throw refusal("There is no such check-in code.");
      // The body is the data URL itself as text, not the image, which is why the content type is
      // text/plain.
      return new Response(`data:image/svg+xml;base64,${Buffer.from(codePicture(code)).toString("base64")}`, {
        headers: { "content-type": "text/plain" },
      });
    },
  ),

  service("GET", "guest.php/Privacy", "unchecked", { accepts: "ignore_css ssoRegistration otRegistration" }, () =>
    htmlPage(
      "How we handle your data",
      "<p>We keep your contact details and your appointments so that we can treat you and reach you. Your doctors see your health record; nobody else does without your consent.</p><p>You can read, correct or remove your data in your profile at any time.</p>",
    ),
  ),

  service("GET", "backoffice.php/reports", "unchecked", { accepts: "report" }, ({ clinic }) => {
    const all = [...appointments(clinic).values()];
    // The start is in wall time and must be compared with wall(), not with Unix time. Of ten
    // appointments, three of which stand and start later, the page says "3 to come, 10 in all".
    const future = all.filter((one) => stands(one) && one.start > clinic.wall()).length;
    return htmlPage("Appointments", `<p>${future} to come, ${all.length} in all.</p>`);
  }),
];
