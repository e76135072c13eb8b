import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { getBookingDraft, updateBookingDraft } from "../booking-draft.ts";
import { isDeferredRequestPatientMissing } from "./request-patient.ts";
import { isRequestedByCurrentUser } from "./request-time.ts";
import {
  getDeferredRequestAlert,
  isDeferredRequestSent,
  leaveDeferredRequestPage,
  notifyDeferredRequestResult,
  sendDeferredRequestToPlatform,
  submitDeferredRequest,
} from "./send-request.ts";
import { getDeferredRequestPage, hasClinicForm } from "./start-request.ts";

/**
 * Sends the request that was waiting for the user to sign in. Deletes it from the draft first, so that a reload does
 * not send it again. Opens the request page instead if another person may have made the request, or if the patient is
 * still missing. If the clinic refuses the request, the user can send it again from the search.
 */
export async function sendSavedDeferredRequest(KIV: Kiv, summaryRoute?: string): Promise<void> {
  const [request, searchRoute] = [getBookingDraft(KIV, "request"), getBookingDraft(KIV, "requestRoute")];
  const showRequest = () =>
    KIV.changePage(...getDeferredRequestPage(searchRoute || "search", summaryRoute), { replace: true });
  const returnToSearch = (alert?: AlertOptions) =>
    KIV.changePage("search", searchRoute ?? null, { alert, replace: true });
  if (request && (!isRequestedByCurrentUser(KIV) || (await isDeferredRequestPatientMissing(KIV, request))))
    return showRequest();
  updateBookingDraft(KIV, { request: undefined, requestRoute: undefined });
  if (!request) return returnToSearch();
  if (hasClinicForm(request)) {
    if (await submitDeferredRequest(KIV, request)) return returnToSearch();
    updateBookingDraft(KIV, { request, requestRoute: searchRoute });
    return showRequest();
  }
  const ownerId = KIV.getLoggedUserId();
  const result = await sendDeferredRequestToPlatform(KIV, request);
  if (isDeferredRequestSent(result))
    return leaveDeferredRequestPage(KIV, getDeferredRequestAlert(result), result.requestContext, result.patientId);
  // If the result is unknown, the request is not saved again, because it may have arrived.
  if (result.kind !== "unknown") {
    updateBookingDraft(KIV, { request: result.missingPart ?? request, requestRoute: searchRoute }, ownerId);
  }
  // The user has been notified already. If the session has expired, the sign-in returns to this page.
  if (result.kind === "handled") return;
  if (result.requestContext?.isStillOnPage()) returnToSearch(getDeferredRequestAlert(result));
  else notifyDeferredRequestResult(KIV, result);
}
