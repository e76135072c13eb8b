import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { showFailedPage } from "../../../core/navigation/page-problem.ts";
import { kitView } from "../../../kit/kit-view.tsx";
import { fullName } from "../../../records/user-fields.ts";
import { findAnswers } from "../../../visit/deferred/kept-answers.ts";
import { visitedPerson } from "../../../visit/deferred/person.ts";
import { tellUnanswered } from "../../../visit/deferred/sending.ts";
import { type BookableUser, getBookableUsers } from "../../../visit/store/index.ts";
import { readVisit } from "../../../visit/visit.ts";
import { getPatientRecord } from "../requests.ts";
import { DeferredRequestPage } from "./page.tsx";
import { createDeferredPageStore, setUnanswered } from "./store.ts";

/** Staff ask for their patient, whom only the clinic's record can name. */
async function patientOfStaff(KIV: Kiv): Promise<BookableUser[] | undefined> {
  const id = KIV.isAdminLoggedIn() ? visitedPerson(KIV) : undefined;
  if (id === undefined) return getBookableUsers(KIV);
  const patient = await getPatientRecord(KIV, id).catch(() => undefined);
  return patient && [{ id, name: fullName(patient) }];
}

/** Shows the request that the patient has begun elsewhere. */
export async function showDeferredRequest(KIV: Kiv, { userid }: { userid?: Id | null }): Promise<void> {
  const request = readVisit(KIV, "request");
  if (!request?.activityid) {
    // Left in the history, this page would lead on again whenever the person goes back.
    KIV.changePage("search", null, { replace: true });
    return;
  }
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "availabilities", route: KIV.getCurrentRoute() } });
    return;
  }
  const route = KIV.getCurrentRoute() ?? "";
  const people = await patientOfStaff(KIV);
  if (KIV.getCurrentRoute() !== route || !KIV.isLoggedIn()) return;
  if (!people) {
    showFailedPage(KIV, "availabilities", route);
    return;
  }
  const kept = findAnswers(KIV, request);
  const requestedFor = userid ?? kept?.requestedFor ?? visitedPerson(KIV);
  const store = createDeferredPageStore(KIV, request, requestedFor, people);
  if (kept?.isUnanswered) store.dispatch(setUnanswered());
  KIV.mainRegion.show(kitView(KIV, <DeferredRequestPage />, store));
  if (kept?.isUnanswered) tellUnanswered(KIV, request, requestedFor);
}
