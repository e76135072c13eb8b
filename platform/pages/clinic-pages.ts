import { catalogue } from "../demo/catalogue.ts";
import { people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { isFlagOn } from "../kernel/fields.ts";
import { DAY_SECONDS, formatTime, getStartOfDay, parseDate } from "../kernel/time.ts";
import { isNotCancelled } from "../resources/appointment.ts";
import { appointments } from "../resources/appointments-store.ts";
import { createHtmlPage, escapeHtml } from "./html.ts";

/** Creates the page of the clinic's own request form. It lists the fields that the app has sent. */
export const createRequestFormPage = (fields: URLSearchParams): string => {
  const rows = [...fields].map(([name, value]) => `<dt>${escapeHtml(name)}</dt><dd>${escapeHtml(value)}</dd>`);
  return createHtmlPage("Your request", `<p>The clinic's form would begin with:</p><dl>${rows.join("")}</dl>`);
};

/** The clinic's own pages that the app's menu links to, by their name in the URL. */
export const clinicPages: Record<string, string> = {
  blog: createHtmlPage(
    "From our clinic",
    "<h2>Before your blood test</h2><p>Eat nothing for eight hours, and drink water as usual.</p>",
  ),
  community: createHtmlPage(
    "Our community",
    "<h2>Walking group</h2><p>Every Thursday at 18:00, from the entrance in Verona.</p>",
  ),
  prices: createHtmlPage(
    "Prices without insurance",
    "<p>You see the exact price of your appointment before you book it.</p><ul><li>First visit: from 90 €</li><li>Follow-up visit: from 60 €</li></ul>",
  ),
};

/** Creates a printable list of a doctor's appointments at one location for seven days. */
export const createDoctorCalendarPage = (clinic: Clinic, query: Record<string, string>): string => {
  const { activities, doctors } = catalogue(clinic);
  const firstDay = parseDate((query.date ?? "").replaceAll("-", "/"), "us") ?? getStartOfDay(clinic.wallSeconds());
  const listItems = [...appointments(clinic).values()]
    .filter(
      (appointment) =>
        appointment.resourceid === query.machid && appointment.areaid === query.areaid && isNotCancelled(appointment),
    )
    .filter((appointment) => appointment.start >= firstDay && appointment.start < firstDay + 7 * DAY_SECONDS)
    .sort((a, b) => a.start - b.start)
    .map((appointment) => {
      const title = activities.find((activity) => activity.activityid === appointment.activityid)?.activityTitle ?? "";
      return `<li>${clinic.date(appointment.start)} ${formatTime(appointment.start)}–${formatTime(appointment.end)} ${escapeHtml(title)}</li>`;
    });
  const name = doctors.find((doctor) => doctor.resourceid === query.machid)?.resourceName ?? "Calendar";
  return createHtmlPage(
    escapeHtml(name),
    listItems.length ? `<ul>${listItems.join("")}</ul>` : "<p>No appointments.</p>",
  );
};

/**
 * Creates a page with the message to the one-time user whose appointment was created last. It contains a link to the
 * appointment and the code for opening it.
 */
export const createOneTimeUserMessagePage = (clinic: Clinic, dbName = clinic.dbName): string => {
  const oneTimeAppointments = [...appointments(clinic).values()].flatMap(({ resid, userid, start }) => {
    const patient = people(clinic).get(userid);
    return patient && isFlagOn(patient.onetime_user) ? [{ resid, start, code: patient.password }] : [];
  });
  const latestAppointment = oneTimeAppointments.at(-1);
  if (!latestAppointment) return createHtmlPage("Your visit", "<p>Nobody has booked without an account.</p>");
  const link = `/kiv/index.php?${new URLSearchParams({ dbName })}#reservations/print/${latestAppointment.resid}`;
  return createHtmlPage(
    "Your visit",
    `<p>You are booked for ${clinic.date(latestAppointment.start)} at ${formatTime(latestAppointment.start)}. <a href="${link}">See your visit</a></p><p>Your code: <b>${escapeHtml(latestAppointment.code)}</b></p>`,
  );
};

/**
 * Page of a prescription service. The app shows it in a frame, and the page sends a message when the doctor has
 * finished or cancelled.
 */
export const prescriptionServicePage = createHtmlPage(
  "Prescription",
  `<p>Here the doctor would write the prescription.</p>
  <button onclick="parent.postMessage({ type: 'prescricao' }, '*')">Done</button>
  <button onclick="parent.postMessage({ type: 'cancel' }, '*')">Cancel</button>`,
);
