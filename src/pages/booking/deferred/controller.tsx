import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { showFailedPage } from "../../../core/navigation/page-problem.ts";
import { kitView } from "../../../kit/kit-view.tsx";
import { fullName, withBirthday } from "../../../records/user-fields.ts";
import { findAnswers } from "../../../visit/deferred/kept-answers.ts";
import { personAskedFor } from "../../../visit/deferred/person.ts";
import { tellUnanswered } from "../../../visit/deferred/sending.ts";
import { type BookableUser, getBookableUsers } from "../../../visit/store/index.ts";
import { readVisit } from "../../../visit/visit.ts";
import { getPatientRecord } from "../requests.ts";
import { notePatient } from "./leaving.ts";
import { DeferredRequestPage } from "./page.tsx";
import { createDeferredPageStore, setUnanswered } from "./store.ts";

/** Staff ask for their patient, whom only the clinic's record can name, or have yet to say who that is. */
async function patientOfStaff(KIV: Kiv, id: Id | undefined): Promise<BookableUser[] | undefined> {
  if (id === undefined) return [];
  const patient = await getPatientRecord(KIV, id).catch(() => undefined);
  return (
    patient && [{ id, name: withBirthday(fullName(patient).trim(), patient.birthday_formatted || patient.birthday) }]
  );
}

/** Shows the request that the patient has begun elsewhere. */
export async function showDeferredRequest(KIV: Kiv, { userid }: { userid?: Id | null }): Promise<void> {
  const request = readVisit(KIV, "request");
  if (!request?.activityid) {
    // Left in the history, this page would lead on again whenever the person goes back.
    const [search] = /query\/[^/]+/.exec(KIV.getCurrentRoute() ?? "") ?? [];
    KIV.changePage(search ? "availabilities" : "search", search && `availabilities/${search}`, { replace: true });
    return;
  }
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "availabilities", route: KIV.getCurrentRoute() } });
    return;
  }
  const isStaff = KIV.isAdminLoggedIn();
  // Staff come back with the patient whom they have registered.
  if (isStaff && userid) notePatient(KIV, userid);
  const route = KIV.getCurrentRoute() ?? "";
  const asked = await personAskedFor(KIV, request);
  const people = isStaff ? await patientOfStaff(KIV, asked) : getBookableUsers(KIV);
  if (KIV.getCurrentRoute() !== route || !KIV.isLoggedIn()) return;
  if (!people) {
    showFailedPage(KIV, "availabilities", route);
    return;
  }
  const kept = findAnswers(KIV, request);
  const requestedFor = userid ?? kept?.requestedFor ?? asked;
  const store = createDeferredPageStore(KIV, request, requestedFor ?? null, people);
  if (kept?.isUnanswered) store.dispatch(setUnanswered());
  KIV.mainRegion.show(kitView(KIV, <DeferredRequestPage />, store), "never ages");
  if (kept?.isUnanswered)
    tellUnanswered(KIV, request, { requestedFor, patient: isStaff ? people[0]?.name : undefined });
}
