/*
 * Turns chosen slots into requests for the clinic and sends them together as one tracked change.
 * The caller first creates one request per slot with `createSlotRequest`, then passes the slots
 * and the requests to `submitSlotRequests`. The slots only serve to name the change in alerts,
 * while the requests are what is mailed. The patient for whom the request is made affects both the
 * change's subject and the notes.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import type { Id } from "../../../core/platform-data.ts";
import { requestToClinicChange } from "../../../records/appointment-changes.ts";
import { getAppointmentNameWithTime } from "../../../records/appointment-name.ts";
import { findDraftPatientId } from "../../../scheduling/deferred/request-patient.ts";
import { leaveDeferredRequestPage } from "../../../scheduling/deferred/send-request.ts";
import { type Availability, restoreClinicIds } from "../../../scheduling/slot.ts";
import { t } from "../../../translations/translator.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { sendUntrustableMail } from "../requests.ts";

type SlotWithInsuranceTitle = Availability & { insuranceTitle?: string };

const SENT_SLOT_FIELDS = [
  "typologyTitle",
  "insuranceTitle",
  "areaTitle",
  "resourceName",
  "start_date",
  "startTime",
  "end_date",
  "endTime",
] as const;

/** Creates the data that the clinic reads about a requested slot, with the patient's note. */
export function createSlotRequest(chosenSlot: Availability, note = ""): Record<string, unknown> {
  const slot = restoreClinicIds(chosenSlot);
  // The slot is spread last, so its own `insuranceTitle` and `end_date` replace the values above.
  // A slot with the `start_date` "09/02/2026" and no `end_date` is sent with "09/02/2026" as both
  // dates.
  const completeSlot: SlotWithInsuranceTitle = {
    insuranceTitle: slot.insurance_title,
    end_date: slot.start_date,
    ...slot,
  };
  return { activity_web_title: slot.activityTitle, ...pickKeys(completeSlot, SENT_SLOT_FIELDS), summary: note };
}

/** Adds the family member's name to the note, because the clinic only gets the name of the signed-in user. */
function addFamilyMemberName(
  KIV: Kiv,
  slotRequest: Record<string, unknown>,
  userid: Id | undefined,
): Record<string, unknown> {
  // Without a userid, this looks up the key "undefined", finds no name, and the request stays as
  // it is.
  const name = KIV.getLoggedUserData()?.parents?.[String(userid)];
  return name ? { ...slotRequest, summary: `${t("Kiv Wish For", [name])} ${slotRequest.summary}`.trim() } : slotRequest;
}

/**
 * Sends the requests and leaves the page with a confirmation. Returns false if that fails; the page then stays open.
 */
export async function submitSlotRequests(
  KIV: Kiv,
  slots: readonly Availability[],
  slotRequests: readonly Record<string, unknown>[],
  requestedForUserid = findDraftPatientId(KIV) ?? KIV.getLoggedUserId(),
): Promise<boolean> {
  const subjectName = slots
    .map((slot) =>
      getAppointmentNameWithTime(KIV, pickKeys(slot, ["typologyTitle", "activityTitle", "start_date", "startTime"])),
    )
    .join(", ");
  // The subject contains the patient and the names of all slots, so requests for patients "5" and
  // "6" start with `request:5:` and `request:6:` and stay apart even if the slot is the same.
  const { state } = await submitChange(KIV, requestToClinicChange, {
    subject: `request:${requestedForUserid}:${subjectName}`,
    subjectName,
    data: {},
    // Names are added to copies while sending, so the caller's requests keep the plain notes and
    // can be submitted again without a doubled name.
    send: (requestContext) =>
      sendUntrustableMail(
        KIV,
        slotRequests.map((slotRequest) => addFamilyMemberName(KIV, slotRequest, requestedForUserid)),
        requestContext,
      ),
    show({ state }, alert, requestContext) {
      if (state === "made")
        leaveDeferredRequestPage(KIV, { ...alert, msg: t("Untrustable Request Success") }, requestContext);
      else requestContext.notify(state === "refused" ? { ...alert, msg: t("Untrustable Request Failure") } : alert);
    },
  });
  // Any other state counts as a failure, also when the result is not a clear refusal.
  return state === "made";
}
