import { catalogue } from "../demo/catalogue.ts";
import { people } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { flag } from "../kernel/fields.ts";
import { DAY, parseDate, startOfDay, timeText } from "../kernel/time.ts";
import { stands } from "../resources/appointment.ts";
import { appointments } from "../resources/appointments-store.ts";
import { escapeMarkup, markupPage } from "./markup.ts";

/** Stands for a clinic's own request form, and shows what the app has handed over. */
export const requestFormPage = (fields: URLSearchParams): string => {
  const rows = [...fields].map(([name, value]) => `<dt>${escapeMarkup(name)}</dt><dd>${escapeMarkup(value)}</dd>`);
  return markupPage("Your request", `<p>The clinic's form would begin with:</p><dl>${rows.join("")}</dl>`);
};

/** Pages of the clinic's own that the app's menu leads to. */
export const clinicPages: Record<string, string> = {
  blog: markupPage(
    "From our clinic",
    "<h2>Before your blood test</h2><p>Eat nothing for eight hours, and drink water as usual.</p>",
  ),
  community: markupPage(
    "Our community",
    "<h2>Walking group</h2><p>Every Thursday at 18:00, from the entrance in Verona.</p>",
  ),
  prices: markupPage(
    "Prices without insurance",
    "<p>You see the exact price of your appointment before you book it.</p><ul><li>First visit: from 90 €</li><li>Follow-up visit: from 60 €</li></ul>",
  ),
};

/** A doctor's week at one place, to look at and print. */
export const calendarPage = (clinic: Clinic, query: Record<string, string>): string => {
  const { activities, doctors } = catalogue(clinic);
  const first = parseDate((query.date ?? "").replaceAll("-", "/"), "us") ?? startOfDay(clinic.wall());
  const entries = [...appointments(clinic).values()]
    .filter((one) => one.resourceid === query.machid && one.areaid === query.areaid && stands(one))
    .filter((one) => one.start >= first && one.start < first + 7 * DAY)
    .sort((a, b) => a.start - b.start)
    .map((one) => {
      const title = activities.find((each) => each.activityid === one.activityid)?.activityTitle ?? "";
      return `<li>${clinic.date(one.start)} ${timeText(one.start)}–${timeText(one.end)} ${escapeMarkup(title)}</li>`;
    });
  const name = doctors.find((one) => one.resourceid === query.machid)?.resourceName ?? "Calendar";
  return markupPage(escapeMarkup(name), entries.length ? `<ul>${entries.join("")}</ul>` : "<p>No appointments.</p>");
};

/** What the clinic has sent to whoever booked last without an account: their only way back to the visit. */
export const visitMessage = (clinic: Clinic, dbName = clinic.dbName): string => {
  const sent = [...appointments(clinic).values()].flatMap(({ resid, userid, start }) => {
    const patient = people(clinic).get(userid);
    return patient && flag(patient.onetime_user) ? [{ resid, start, code: patient.password }] : [];
  });
  const last = sent.at(-1);
  if (!last) return markupPage("Your visit", "<p>Nobody has booked without an account.</p>");
  const link = `/kiv/index.php?${new URLSearchParams({ dbName })}#reservations/print/${last.resid}`;
  return markupPage(
    "Your visit",
    `<p>You are booked for ${clinic.date(last.start)} at ${timeText(last.start)}. <a href="${link}">See your visit</a></p><p>Your code: <b>${escapeMarkup(last.code)}</b></p>`,
  );
};

/** A prescription service's page, which lies in a frame of the app and says when it is done. */
export const prescriptionPage = markupPage(
  "Prescription",
  `<p>Here the doctor would write the prescription.</p>
  <button onclick="parent.postMessage({ type: 'prescricao' }, '*')">Done</button>
  <button onclick="parent.postMessage({ type: 'cancel' }, '*')">Cancel</button>`,
);
