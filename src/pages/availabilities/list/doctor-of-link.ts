/*
 * Takes the names in questions.doctor out of the current route and opens the availabilities page
 * again with the result.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { endOfLink } from "../../../core/navigation/page-address.ts";
import { routeWith } from "../../../utilities/query.ts";
import { questions } from "../../../visit/answers.ts";

/** Searches the same with any doctor. */
export function leaveDoctorOfLink(KIV: Kiv): void {
  endOfLink(KIV, questions.doctor);
  // Each pass works on the route that the previous one returned.
  const route = questions.doctor.reduce((left, name) => routeWith(left, name, null), KIV.getCurrentRoute() ?? "");
  KIV.changePage("availabilities", route, { replace: true, force: true });
}
