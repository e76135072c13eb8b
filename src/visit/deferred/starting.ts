import type { Kiv } from "../../core/kiv.ts";
import { secondaryConstants } from "../../core/secondary-constants.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { changeVisit, readVisit } from "../visit.ts";
import { leaveLatestRequest } from "./latest-request.ts";
import { isForNobodyYet } from "./person.ts";
import { alertOf, goOnAfterRequest, isSent, sendRequest, submitDeferredRequest, tellOutcome } from "./sending.ts";
import { noteAsked } from "./waiting.ts";

export interface DeferredStart {
  deferredObject: DeferredObject;
  /** The activity's `show_summary_page`: the patient sees and completes the request before it goes out. */
  showSummary: unknown;
  /** Where the patient goes on after signing in. */
  autoRequestRoute?: string;
  /** The search page sends the request. */
  redirectToSearch?: boolean;
  /** The request answers the search that it comes from: the next one begins anew. */
  endsSearch?: boolean;
  /** Where the older search shows the request on a page of its own. */
  summaryRoute?: string | undefined;
}

export const hasOwnForm = ({ kivBookability }: DeferredObject): boolean =>
  wholeNumber(kivBookability) === secondaryConstants.BOOKABILITY_FORM_REDIRECT;

function signInFirst(KIV: Kiv, page: string, route: string): void {
  if (KIV.config.isOtuPost(KIV)) KIV.changePage("profile", "profile/ot_registration", { anchor: { page, route } });
  else KIV.changePage("login", null, { anchor: { page, route } });
}

/** The page of the request, which leads back to the search that the patient comes from. */
export function requestPage(route = "", summaryRoute?: string): [page: string, route: string] {
  if (summaryRoute) return ["search", summaryRoute];
  const asked = route.replace(/^(availabilities|search)\b(\/(activity|area|resource)\b)?/, "deferred");
  return ["availabilities", asked.replace(/\/(forceQuery|summary)\/[^/]*/g, "")];
}

/**
 * Asks the clinic to arrange an appointment itself: over a summary, on its own form, or at once. Whoever is not signed
 * in does so first. True when the clinic has the request.
 */
export async function startDeferredRequest(KIV: Kiv, start: DeferredStart): Promise<boolean> {
  const { showSummary, autoRequestRoute = "", redirectToSearch = false, endsSearch = false, summaryRoute } = start;
  leaveLatestRequest(KIV);
  const deferredObject = { ...start.deferredObject, lang: KIV.config.get("lang") };
  const from = KIV.getCurrentRoute();
  const isForSummary = wholeNumber(showSummary) !== 0 || (await isForNobodyYet(KIV, deferredObject));
  // Whoever has gone on meanwhile is led nowhere.
  if (KIV.getCurrentRoute() !== from) return false;
  if (isForSummary) {
    changeVisit(KIV, { request: deferredObject });
    // What staff have written down for nobody yet must not reach the next caller.
    const isForNobody = empty(readVisit(KIV, "requestForm")?.requestedFor);
    if (KIV.isAdminLoggedIn() && isForNobody) changeVisit(KIV, { requestForm: undefined });
    const [page, route] = requestPage(from, summaryRoute);
    if (KIV.isLoggedIn()) KIV.changePage(page, route);
    else signInFirst(KIV, page, route);
    return false;
  }
  if (!KIV.isLoggedIn() || (redirectToSearch && !hasOwnForm(deferredObject))) {
    changeVisit(KIV, { request: deferredObject, requestRoute: autoRequestRoute });
    noteAsked(KIV);
    if (KIV.isLoggedIn()) KIV.changePage("search", "deferred");
    else signInFirst(KIV, "search", summaryRoute ? `${summaryRoute}/auto` : "deferred");
    return false;
  }
  if (hasOwnForm(deferredObject)) return submitDeferredRequest(KIV, deferredObject);
  const outcome = await sendRequest(KIV, deferredObject);
  if (isSent(outcome) && (KIV.isKioskKiv() || endsSearch))
    goOnAfterRequest(KIV, alertOf(outcome), outcome.sender, outcome.requestedFor);
  else tellOutcome(KIV, outcome);
  return isSent(outcome);
}
