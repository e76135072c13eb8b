import { requireApp } from "../app-argument.ts";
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

/** Present when the hosting page has loaded the clinic's reporter. */
const reporter = () => (window as { Sentry?: CrashReporter }).Sentry;

export function sentryCaptureMessage(KIV: Kiv, text: string): void {
  requireApp(KIV);
  // Failing maps are reported by the hundred and tell nothing of the app.
  if (!text.includes(KIV.constants.SENTRY_INFO_GOOGLEMAP)) reporter()?.captureMessage(text);
}

export function sentryAddBreadcrumb(_KIV: Kiv, crumb: Breadcrumb): void {
  reporter()?.addBreadcrumb(crumb);
}

/** Lets the clinic call back whoever the app has failed. */
export function sentrySetUser(person: { get(name: string): unknown }): void {
  const fields = ["email", "id", "fname", "lname"].map((name) => [name, person.get(name)]);
  reporter()?.setUser(person.get("id") ? Object.fromEntries(fields) : null);
}
