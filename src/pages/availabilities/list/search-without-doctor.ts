/*
 * Takes the doctor's criteria out of both the link parameters and the current route, then opens
 * the list again with the remaining route.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { removeLinkParameters } from "../../../core/navigation/page-url.ts";
import { CRITERIA_GROUPS } from "../../../scheduling/criteria.ts";
import { getRouteWithCriterion } from "../../../utilities/query.ts";

/** Repeats the search without the doctor of the link. */
export function searchWithoutDoctor(KIV: Kiv): void {
  removeLinkParameters(KIV, CRITERIA_GROUPS.doctor);
  // The names are removed one after another, each from the result of the previous step.
  const route = CRITERIA_GROUPS.doctor.reduce(
    (remainingRoute, name) => getRouteWithCriterion(remainingRoute, name, null),
    KIV.getCurrentRoute() ?? "",
  );
  KIV.changePage("availabilities", route, { replace: true, force: true });
}
