import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";

export interface Breadcrumb {
  category?: string;
  data?: Record<string, unknown>;
  level?: string;
  message?: string;
}

interface CrashReporter {
  captureMessage(text: string): void;
  addBreadcrumb(crumb: Breadcrumb): void;
  setUser(user: Record<string, unknown> | null): void;
}

/** Undefined unless the page around the app has loaded the clinic's crash reporter. */
const getCrashReporter = () => (window as { Sentry?: CrashReporter }).Sentry;

export function sentryCaptureMessage(KIV: Kiv, text: string): void {
  assertApp(KIV);
  // Ignores errors of the maps service, because there are hundreds and they are not caused by the app.
  if (!text.includes(KIV.constants.SENTRY_INFO_GOOGLEMAP)) getCrashReporter()?.captureMessage(text);
}

export function sentryAddBreadcrumb(_KIV: Kiv, crumb: Breadcrumb): void {
  getCrashReporter()?.addBreadcrumb(crumb);
}

/** Adds the user to crash reports, so that the clinic can call the patient back. */
export function sentrySetUser(person: { get(name: string): unknown }): void {
  const fields = ["email", "id", "fname", "lname"].map((name) => [name, person.get(name)]);
  getCrashReporter()?.setUser(person.get("id") ? Object.fromEntries(fields) : null);
}
