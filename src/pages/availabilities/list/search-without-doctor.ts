import type { Kiv } from "../../../core/kiv.ts";
import { removeLinkParameters } from "../../../core/navigation/page-url.ts";
import { questions } from "../../../scheduling/criteria.ts";
import { getRouteWithCriterion } from "../../../utilities/query.ts";

/** Repeats the search without the doctor of the link. */
export function searchWithoutDoctor(KIV: Kiv): void {
  removeLinkParameters(KIV, questions.doctor);
  const route = questions.doctor.reduce(
    (remainingRoute, name) => getRouteWithCriterion(remainingRoute, name, null),
    KIV.getCurrentRoute() ?? "",
  );
  KIV.changePage("availabilities", route, { replace: true, force: true });
}
