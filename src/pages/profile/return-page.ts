import type { Kiv } from "../../core/kiv.ts";
import { getReturnRoute, goBackToList, hasReturnRoute, saveReturnRoute } from "../../core/navigation/return-route.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { Id } from "../../core/platform-data.ts";
import { updateBookingDraftCriteria } from "../../scheduling/booking-draft.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { getRouteWithPatient } from "../../utilities/query.ts";

/**
 * Returns options for `changePage` with the page that opens after registration and sign-in. Returns no options if the
 * user already has a page to return to.
 */
export const getDefaultReturnPageOptions = (KIV: Kiv, page = "search"): { anchor?: { page: string } } =>
  hasReturnRoute(KIV) ? {} : { anchor: { page } };

/** Returns to the page that needed a patient, and selects that patient there. */
export function goBackToAnchorPageWithUserID(KIV: Kiv, userid: Id | undefined, alert?: AlertOptions | null): void {
  const { page, route } = getReturnRoute(KIV);
  if (!route) {
    KIV.goToAnchorPage(alert);
    return;
  }
  const [, searchPart] = route.split("availabilities/query/");
  if (searchPart !== undefined) {
    // Goes back in the history if the booking summary has opened this page. Opening the summary again would add a
    // second entry, so the back button would lead to the same summary.
    if (goBackToList(KIV)) {
      updateBookingDraftCriteria(KIV, { type: "choose", group: "patient", fields: { userid } });
      return;
    }
    KIV.changePage("availabilities", getRouteWithPatient(`/query/${searchPart}`, String(userid ?? "")).slice(1), {
      replace: true,
    });
    return;
  }
  const userPart = empty(userid) ? "" : `/user/${encodePathSegment(userid)}`;
  const isSearch = route.startsWith("search/query");
  const routeWithUser = isSearch
    ? getRouteWithPatient(route, userid ?? null)
    : route.replace(/\/user\/[^/]+$/, "") + userPart;
  saveReturnRoute(KIV, { page, route: routeWithUser });
  KIV.goToAnchorPage(alert);
}
