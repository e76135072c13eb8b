import { appConstants } from "../../core/app-constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import { toInteger } from "../../utilities/numbers.ts";
import { updateBookingDraft } from "../booking-draft.ts";
import { clearLatestRequestAlert } from "./latest-request-alert.ts";
import { isDeferredRequestPatientMissing } from "./request-patient.ts";
import { saveUnsentDeferredRequestTime } from "./request-time.ts";
import {
  getDeferredRequestAlert,
  isDeferredRequestSent,
  leaveDeferredRequestPage,
  notifyDeferredRequestResult,
  sendDeferredRequestToPlatform,
  submitDeferredRequest,
} from "./send-request.ts";

export interface DeferredRequestOptions {
  deferredObject: DeferredRequest;
  /**
   * The service's `show_summary_page`. If it is not 0, the user sees and completes the request on a page before it is
   * sent.
   */
  showSummary: unknown;
  /**
   * Route of the search from which the user makes the request. If the request has to wait for the sign-in and then
   * fails, the user returns to this search.
   */
  autoRequestRoute?: string;
  /** Opens the search page, which then sends the request. */
  redirectToSearch?: boolean;
  /** Leaves the search after the request was sent, so that the next search begins without criteria. */
  endsSearch?: boolean;
  /** Route of the request page in the older search. */
  summaryRoute?: string | undefined;
}

export const hasClinicForm = ({ kivBookability }: DeferredRequest): boolean =>
  toInteger(kivBookability) === appConstants.BOOKABILITY_FORM_REDIRECT;

function openSignInOrRegistration(KIV: Kiv, page: string, route: string): void {
  if (KIV.config.isOtuPost(KIV)) KIV.changePage("profile", "profile/ot_registration", { anchor: { page, route } });
  else KIV.changePage("login", null, { anchor: { page, route } });
}

/**
 * Returns the page and route of the form for a deferred request. The route contains the search criteria, so that the
 * back button returns to this search.
 */
export function getDeferredRequestPage(route = "", summaryRoute?: string): [page: string, route: string] {
  if (summaryRoute) return ["search", summaryRoute];
  const requestRoute = route.replace(/^(availabilities|search)\b(\/(activity|area|resource)\b)?/, "deferred");
  return ["availabilities", requestRoute.replace(/\/(forceQuery|summary)\/[^/]*/g, "")];
}

/**
 * Asks the clinic to arrange an appointment: through a summary page, through the clinic's own form, or at once.
 * Visitors sign in first. Returns true if the request was sent at once or through the clinic's own form.
 */
export async function startDeferredRequest(KIV: Kiv, start: DeferredRequestOptions): Promise<boolean> {
  const { showSummary, autoRequestRoute = "", redirectToSearch = false, endsSearch = false, summaryRoute } = start;
  clearLatestRequestAlert(KIV);
  const deferredObject = { ...start.deferredObject, lang: KIV.config.get("lang") };
  const previousRoute = KIV.getCurrentRoute();
  const needsSummary = toInteger(showSummary) !== 0 || (await isDeferredRequestPatientMissing(KIV, deferredObject));
  // Does nothing if the user has opened another page meanwhile.
  if (KIV.getCurrentRoute() !== previousRoute) return false;
  if (needsSummary) {
    updateBookingDraft(KIV, { request: deferredObject });
    // Deletes what staff have typed without choosing a patient, because it must not appear for the next caller.
    KIV.phoneCallForms?.deleteWithoutPatient("request");
    const [page, route] = getDeferredRequestPage(previousRoute, summaryRoute);
    if (KIV.isLoggedIn()) KIV.changePage(page, route);
    else openSignInOrRegistration(KIV, page, route);
    return false;
  }
  if (!KIV.isLoggedIn() || (redirectToSearch && !hasClinicForm(deferredObject))) {
    updateBookingDraft(KIV, { request: deferredObject, requestRoute: autoRequestRoute });
    saveUnsentDeferredRequestTime(KIV);
    if (KIV.isLoggedIn()) KIV.changePage("search", "deferred");
    else openSignInOrRegistration(KIV, "search", summaryRoute ? `${summaryRoute}/auto` : "deferred");
    return false;
  }
  if (hasClinicForm(deferredObject)) return submitDeferredRequest(KIV, deferredObject);
  const result = await sendDeferredRequestToPlatform(KIV, deferredObject);
  if (isDeferredRequestSent(result) && (KIV.isKioskKiv() || endsSearch))
    leaveDeferredRequestPage(KIV, getDeferredRequestAlert(result), result.requestContext, result.patientId);
  else notifyDeferredRequestResult(KIV, result);
  return isDeferredRequestSent(result);
}
