import { catalogue } from "../demo/catalogue.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { DAY, parseDate, startOfDay, timeText } from "../kernel/time.ts";
import { appointments, stands } from "../resources/appointments-store.ts";
import { escapeMarkup, markupPage } from "./markup.ts";

/** Stands for a clinic's own request form, and shows what the app has handed over. */
export const requestFormPage = (fields: URLSearchParams): string => {
  const rows = [...fields].map(([name, value]) => `<dt>${escapeMarkup(name)}</dt><dd>${escapeMarkup(value)}</dd>`);
  return markupPage("Your request", `<p>The clinic's form would begin with:</p><dl>${rows.join("")}</dl>`);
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
