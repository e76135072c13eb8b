/*
 * Stores the edits to a patient or registers a new one, and afterwards moves on to the page where
 * that patient is needed. Each save passes its sending step and its follow-up steps as callbacks
 * to a helper. Successful saves of both kinds end in leaveWithPatient, so the booking details and
 * the navigation are handled in one place. Conflicts with other patients are the resolved value of
 * an edit, whereas a registration resolves without a value.
 */
import { usesNewerPage } from "../../../core/config/front-ends.ts";
import { type Id, itemsOf, newPersonId } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { wayBack } from "../../../core/navigation/way-back.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { fullName, toldApart } from "../../../records/user-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { goBackToAnchorPageWithUserID } from "../anchor-page.ts";
import { asAccepted, patientData } from "../changes.ts";
import type { FormHandle, FormValues } from "../form/types.ts";
import { asRecord } from "../form/values.ts";
import { saveChanges, sendRecord, showRefusal } from "../saving.ts";
import { parseEmptyData } from "../validation/index.ts";
import { newPatient, patientInLedger } from "./changes.ts";
import { type Conflict, conflictOf, fetchPatients } from "./conflicts.ts";

/** To the patients' console on that patient, or to the page that wanted one. */
export function returnWithPatient(KIV: Kiv, userid: Id | undefined, alert?: AlertOptions): void {
  // There are three ways out. Staff from the patients page go back if the id or the alert is
  // missing. With both, or if no other page is waiting, the route of the patient is opened.
  // Otherwise the waiting page receives the patient.
  const comesFromConsole = KIV.getLastPage() === "patients";
  if (comesFromConsole && (empty(userid) || !alert)) {
    KIV.goToLastPage(alert);
  } else if (comesFromConsole || ["", "patients"].includes(wayBack(KIV).page)) {
    // After a sign-in or a link no other page waits for the patient.
    const route = usesNewerPage(KIV, "patients") ? `user/${pathSegment(userid)}` : `query/userid=${userid}`;
    // The route is built even for an empty id, but then null is used in its place.
    KIV.changePage("patients", empty(userid) ? null : route, { alert });
  } else {
    goBackToAnchorPageWithUserID(KIV, userid, alert);
  }
}

/**
 * Has to write the booking details before it navigates, so that the next page can already read the
 * new values.
 */
function leaveWithPatient(KIV: Kiv, patient: UserFields, alert: AlertOptions): void {
  const { id } = patient;
  if (KIV.localStorage.has("patientBookingDetails")) {
    KIV.localStorage.set("patientBookingDetails", { ...patient, userid: id, memberid: id });
  }
  returnWithPatient(KIV, id ?? undefined, alert);
}

/** Saves what has changed and leaves. Resolves with the patients who have the same data, when the platform names them. */
export async function saveUserByAdmin(
  KIV: Kiv,
  patient: UserFields,
  data: FormValues,
  form: FormHandle,
): Promise<Conflict[] | undefined> {
  // Later values win in a spread, so the edited fields replace the loaded ones and the others are
  // kept.
  const now = { ...patient, ...asRecord(data) };
  const record = KIV.request("user:entity:new").set(patient);
  // Carries the result out of the onRefused callback, which itself can only return whether it has
  // dealt with the refusal.
  let conflicts: Promise<Conflict[] | undefined> | undefined;
  await saveChanges(KIV, patientData, {
    userid: patient.id ?? "",
    about: toldApart(KIV, fullName(now).trim(), now.birthday),
    data,
    form,
    send: (outcome) => sendRecord(KIV, record, parseEmptyData(data), form, false, outcome),
    goOn: (alert) => leaveWithPatient(KIV, now, alert),
    onRefused({ exception, return: named }, outcome) {
      const others = exception === "VELQUIN_USER_DUPLICATE" ? itemsOf(named as { user_id: Id }[] | undefined) : [];
      // An empty list of others is treated like any other refusal, because there is nobody whom
      // staff could compare.
      if (others.length === 0) return false;
      conflicts = fetchPatients(
        KIV,
        others.map(({ user_id }) => user_id),
      ).then((known) => {
        if (!known) outcome.tell({ type: "danger", msg: t("KIV Update User Failed") });
        // Compares with the edited values, because these are what the platform has refused, not
        // the record as it was loaded.
        return known?.map((user) => conflictOf(user, now));
      });
      return true;
    },
  });
  // Still pending at this point if there were conflicts. The async function waits for it before
  // its own promise resolves.
  return conflicts;
}

/** `known` are those who were like the patient before. */
export async function registerPatient(KIV: Kiv, data: FormValues, form: FormHandle, known: string[]): Promise<void> {
  const person = asRecord(data);
  await makeChange(KIV, newPatient, {
    ...patientInLedger(KIV, person, known),
    // Somebody whose answer was lost is registered already, and gets what has been corrected since.
    async send(outcome, before) {
      const record = KIV.request("user:entity:new");
      // Without this id, a repeated attempt would send the person as a new record again.
      if (before) record.set({ id: before });
      const answer = asAccepted(await sendRecord(KIV, record, parseEmptyData(data), form, false, outcome));
      // Only an accepted update gets the earlier id as its return value. For a first registration,
      // the answer stays as it is, because it contains the new id.
      return before && answer?.result === "OK" ? { ...answer, return: before } : answer;
    },
    // The id comes from the tracked change if it has one, otherwise from the answer. It is added
    // to the entered data, because a new person has no id in them yet.
    show({ state, answer, now }, alert, outcome) {
      if (state === "made") {
        form.markSaved();
        leaveWithPatient(KIV, { ...person, id: now ?? (answer && newPersonId(answer)) }, alert);
      } else showRefusal(form, { state, answer }, alert, outcome);
    },
  });
}
