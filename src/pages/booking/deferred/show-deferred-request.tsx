import type { Kiv } from "../../../core/kiv.ts";
import { showErrorPage } from "../../../core/navigation/error-page.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/create-kit-view.tsx";
import { addBirthdayToName, getFullName } from "../../../records/user-fields.ts";
import { getBookingDraft } from "../../../scheduling/booking-draft.ts";
import { findDeferredRequestDraft } from "../../../scheduling/deferred/request-draft.ts";
import { findDeferredRequestPatientId } from "../../../scheduling/deferred/request-patient.ts";
import { notifyUnknownRequestResult } from "../../../scheduling/deferred/send-request.ts";
import { type BookableUser, getBookableUsers } from "../../../scheduling/store/index.ts";
import { fetchPatientRecord } from "../requests.ts";
import { DeferredRequestPage } from "./page.tsx";
import { setPatientInDraftAndRoute } from "./request-actions.ts";
import { createDeferredPageStore, setResultUnknown } from "./store.ts";

/**
 * Returns a list with the patient whom staff have chosen, with the name from the clinic's record. The list is empty if
 * no patient is chosen yet. Returns undefined if the record cannot be fetched.
 */
async function fetchStaffPatient(KIV: Kiv, id: Id | undefined): Promise<BookableUser[] | undefined> {
  if (id === undefined) return [];
  const patient = await fetchPatientRecord(KIV, id).catch(() => undefined);
  return (
    patient && [
      { id, name: addBirthdayToName(getFullName(patient).trim(), patient.birthday_formatted || patient.birthday) },
    ]
  );
}

/** Shows the form for a request that the user has started on another page. */
export async function showDeferredRequestForm(KIV: Kiv, { userid }: { userid?: Id | null }): Promise<void> {
  const request = getBookingDraft(KIV, "request");
  if (!request?.activityid) {
    // Replaces this page in the history. Otherwise going back would open it and redirect again.
    const [searchPath] = /query\/[^/]+/.exec(KIV.getCurrentRoute() ?? "") ?? [];
    KIV.changePage(searchPath ? "availabilities" : "search", searchPath && `availabilities/${searchPath}`, {
      replace: true,
    });
    return;
  }
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "availabilities", route: KIV.getCurrentRoute() } });
    return;
  }
  const isStaff = KIV.isAdminLoggedIn();
  // Chooses the patient from the route, whom staff may have just registered on another page.
  if (isStaff && userid) setPatientInDraftAndRoute(KIV, userid);
  const route = KIV.getCurrentRoute() ?? "";
  const chosenUserid = await findDeferredRequestPatientId(KIV, request);
  const bookableUsers = isStaff ? await fetchStaffPatient(KIV, chosenUserid) : getBookableUsers(KIV);
  if (KIV.getCurrentRoute() !== route || !KIV.isLoggedIn()) return;
  if (!bookableUsers) {
    showErrorPage(KIV, "availabilities", route);
    return;
  }
  const savedValues = findDeferredRequestDraft(KIV, request);
  const requestedForUserid = userid ?? savedValues?.patientId ?? chosenUserid;
  const store = createDeferredPageStore(KIV, request, requestedForUserid ?? null, bookableUsers);
  if (savedValues?.isResultUnknown) store.dispatch(setResultUnknown());
  KIV.mainRegion.show(createKitView(KIV, <DeferredRequestPage />, store), "never ages");
  if (savedValues?.isResultUnknown)
    notifyUnknownRequestResult(KIV, request, {
      patientId: requestedForUserid,
      patient: isStaff ? bookableUsers[0]?.name : undefined,
    });
}
