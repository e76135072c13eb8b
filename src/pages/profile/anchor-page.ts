import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { goBackToList, isOnTheWay, setWayBack, wayBack } from "../../core/navigation/way-back.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { routeForUser } from "../../utilities/query.ts";
import { noteAnswer } from "../../visit/visit.ts";

/** Whoever registers on the way comes back there after signing in, others go to the page. */
export const anchorAfterRegistration = (KIV: Kiv, page = "search"): { anchor?: { page: string } } =>
  isOnTheWay(KIV) ? {} : { anchor: { page } };

/** Back to the page that wanted a person chosen or created, for that person. */
export function goBackToAnchorPageWithUserID(KIV: Kiv, userid: Id | undefined, alert?: AlertOptions | null): void {
  const { page, route } = wayBack(KIV);
  if (!route) {
    KIV.goToAnchorPage(alert);
    return;
  }
  const [, search] = route.split("availabilities/query/");
  if (search !== undefined) {
    // The summary stands right below in the history: a second one would be in the way of whoever goes back from it.
    if (goBackToList(KIV)) {
      noteAnswer(KIV, { type: "give", question: "patient", fields: { userid } });
      return;
    }
    KIV.changePage("availabilities", routeForUser(`/query/${search}`, String(userid ?? "")).slice(1), {
      replace: true,
    });
    return;
  }
  const person = empty(userid) ? "" : `/user/${pathSegment(userid)}`;
  const isSearch = route.startsWith("search/query");
  const named = isSearch ? routeForUser(route, userid ?? null) : route.replace(/\/user\/[^/]+$/, "") + person;
  setWayBack(KIV, { page, route: named });
  KIV.goToAnchorPage(alert);
}
