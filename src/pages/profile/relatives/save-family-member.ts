/*
 * Adds, changes and removes the account holder's family members, and chooses the page that
 * follows. Each operation goes through a change helper that is given a `send` step and callbacks
 * for the result, so the session's family data is updated separately from what the user sees.
 * Adding first checks whether the person is already known, unless an earlier attempt for the same
 * subject is still pending. A saved member then leads to the page that wanted a patient, or to the
 * family list. The request context tells throughout whether the user is still on the page.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { getPendingChanges } from "../../../core/page/pending-change-storage.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import { getCreatedPersonId, type Id, type ResponseEnvelope } from "../../../core/platform-data.ts";
import type { UserFields } from "../../../records/user.ts";
import { getFullName } from "../../../records/user-fields.ts";
import { showChoiceDialog } from "../../../shell/choice-dialog.ts";
import { t } from "../../../translations/translator.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { toUserRecord } from "../form/form-values.ts";
import type { FormHandle, FormValues, Submission } from "../form/types.ts";
import { familyMemberDataChange, treatSavedAsOk } from "../profile-changes.ts";
import { getFieldsToSend, saveUserChanges, sendUserRecord, showSaveError } from "../save-profile.ts";
import { parseEmptyData } from "../validation/index.ts";
import {
  createNewFamilyMemberChangeOptions,
  newFamilyMemberChange,
  normalizeNameForComparison,
  removedFamilyMemberChange,
} from "./family-changes.ts";
import { createReturnWithPatient } from "./family-navigation.ts";
import { confirmIsAccountHolder, findAndConfirmFamilyMember, saveCompletionDraft } from "./known-person.ts";

/** Opens the list of family members, or only shows an alert if the user has left the page. */
function showFamilyList(KIV: Kiv, requestContext: RequestContext, alert: AlertOptions): void {
  if (!requestContext.isStillOnPage()) requestContext.notify(alert);
  else KIV.changePage("profile", "profile/family/list", { alert });
}

/**
 * Shared by adding and updating: with an existing member the record is filled first, and its id
 * makes the request an update; without one a new person is created.
 */
function sendFamilyMember(
  KIV: Kiv,
  existingMember: UserFields | undefined,
  data: FormValues,
  form: FormHandle,
  requestContext: RequestContext,
): Promise<ResponseEnvelope | undefined> {
  const record = KIV.request("user:entity:new");
  if (existingMember) record.set(existingMember);
  // Spread last in the call below, so the logged-in user becomes the parent even if the form data
  // has a `parentid` of its own.
  const holderField: FormValues = { parentid: String(KIV.getLoggedUserId() ?? "") };
  return sendUserRecord(KIV, record, { ...parseEmptyData(data), ...holderField }, form, true, requestContext);
}

/**
 * Returns to the page that needed a patient, or opens the list of family members. If the form stayed open, the user
 * might add the same person twice.
 */
function leaveFamilyMemberForm(
  KIV: Kiv,
  id: Id | undefined,
  alert: AlertOptions,
  requestContext: RequestContext,
): void {
  const returnWithPatient = createReturnWithPatient(KIV);
  // Three conditions have to hold: an id to hand over, a page that needs a patient, and a user who
  // has not left. If one fails, the family list takes over, which itself falls back to an alert
  // for a user who has gone.
  if (id && returnWithPatient && requestContext.isStillOnPage()) returnWithPatient(id, alert);
  else showFamilyList(KIV, requestContext, alert);
}

async function updateFamilyMember(
  KIV: Kiv,
  familyMember: UserFields,
  data: FormValues,
  form: FormHandle,
): Promise<void> {
  // Typed values win over stored ones, so the messages and the session get the new name. `data`
  // holds just the changed fields, and the spread supplies the rest.
  const updatedMember = { ...familyMember, ...toUserRecord(data) };
  const userid = familyMember.id ?? "";
  await saveUserChanges(KIV, familyMemberDataChange, {
    userid,
    subjectName: getFullName(updatedMember).trim(),
    data,
    form,
    async send(requestContext) {
      const response = treatSavedAsOk(await sendFamilyMember(KIV, familyMember, data, form, requestContext));
      // Another user may have logged in while the request was running, and the member must not end
      // up in that user's family.
      if (response?.result === "OK" && requestContext.isSameUser())
        KIV.updateLoggedUserDataParents(userid, updatedMember);
      return response;
    },
    openNextPage: (alert, requestContext) => leaveFamilyMemberForm(KIV, userid, alert, requestContext),
  });
}

/**
 * Whether both names belong to the same person. Asks the user if the names differ, because an equal birthday may belong
 * to a twin.
 */
async function confirmIsSamePerson(KIV: Kiv, previousName: string, currentName: string): Promise<boolean> {
  // Names that are equal after normalization need no question.
  if (normalizeNameForComparison(previousName) === normalizeNameForComparison(currentName)) return true;
  const choice = await showChoiceDialog(
    KIV,
    t("Kiv Relative Added Before", [previousName, currentName].map(escapeHtml)),
    [
      { action: "other", label: t("Kiv Relative Other", [currentName]) },
      { action: "same", label: t("Kiv Relative Same") },
    ],
  );
  // Anything but `same` counts as a different person, and the caller then sends no id.
  return choice === "same";
}

/**
 * Checks whether the typed person is known already. Returns true if another page was opened for that person, or if the
 * user has closed the question.
 */
async function handleKnownPerson(KIV: Kiv, familyMember: UserFields, form: FormHandle): Promise<boolean> {
  // Has three results: true and false are answers, and undefined means that the question was
  // closed. A closed question returns true, so that the caller stops without adding anybody.
  const isHolder = await confirmIsAccountHolder(KIV, familyMember, true);
  if (isHolder === undefined) return true;
  const existingId = isHolder ? String(KIV.getLoggedUserId()) : await findAndConfirmFamilyMember(KIV, familyMember);
  // Undefined again means a closed question and stops the caller. Any other empty result means
  // that nobody matched, so false lets the adding go on.
  if (!existingId) return existingId === undefined;
  // The form is settled and the typed data kept for the known person before another page opens,
  // because the navigation below leaves this form.
  form.markSaved();
  saveCompletionDraft(KIV, existingId, familyMember);
  const returnWithPatient = createReturnWithPatient(KIV);
  // A waiting page goes first. Otherwise the holder is led to the list, and a known family member
  // to their own form.
  if (returnWithPatient) returnWithPatient(existingId);
  else if (isHolder) KIV.trigger("profile:family:list");
  else KIV.trigger("profile:family:edit", existingId);
  return true;
}

async function addFamilyMember(KIV: Kiv, data: FormValues, form: FormHandle): Promise<void> {
  const familyMember = toUserRecord(data);
  // The subject is what links this attempt to an earlier one, so it has to come from the same
  // function that supplies the options for `submitChange` below.
  const { subject } = createNewFamilyMemberChangeOptions(KIV, familyMember);
  // Skips the check for a known person if an earlier attempt got no response, because the change tracker then finds the
  // family member.
  const hasPendingAttempt = getPendingChanges(KIV).some((pendingChange) => pendingChange.subject === subject);
  // The order matters: with a pending attempt the questions are not asked at all.
  if (!hasPendingAttempt && (await handleKnownPerson(KIV, familyMember, form))) return;
  await submitChange(KIV, newFamilyMemberChange, {
    ...createNewFamilyMemberChangeOptions(KIV, familyMember),
    // If an earlier attempt without response has added the family member, updates that record.
    async send(requestContext, existingMember) {
      // Without an existing member this is undefined and no question appears. With one, a birthday
      // shared by twins must not overwrite the first twin with the second.
      const isSame = existingMember && (await confirmIsSamePerson(KIV, existingMember.name, getFullName(familyMember)));
      const response = treatSavedAsOk(
        await sendFamilyMember(KIV, isSame ? { id: existingMember.id } : undefined, data, form, requestContext),
      );
      // The id is already known after an update, so it is put where the id of a created person is
      // read from. The callbacks below can then treat both cases alike.
      return response?.result === "OK" && isSame ? { ...response, return: existingMember.id } : response;
    },
    onOutcomeKnown({ state, response, currentRecord }) {
      // The looked-up record comes first, since a lost response holds no id; the response serves
      // when there was no lookup result.
      const id = currentRecord?.id ?? (response && getCreatedPersonId(response));
      if (state === "made" && id) KIV.updateLoggedUserDataParents(id, { ...familyMember, id });
    },
    show({ state, response, currentRecord }, alert, requestContext) {
      // A person who was found after a lost response counts as `made` too, so success is judged by
      // the state and not by the response.
      if (state === "made") {
        form.markSaved();
        leaveFamilyMemberForm(
          KIV,
          currentRecord?.id ?? (response && getCreatedPersonId(response)),
          alert,
          requestContext,
        );
      } else if (response?.exception === "VELQUIN_USER_MAX_RELATIVES_NUM") {
        // Correcting the form cannot help against a full family, so the user goes to the list with
        // the alert. Other errors are shown on the form.
        showFamilyList(KIV, requestContext, alert);
      } else showSaveError(form, { state, response }, alert, requestContext);
    },
  });
}

/** Adds a new family member if `familyMember` is undefined. Otherwise saves the changed data. */
export async function saveFamilyMember(
  KIV: Kiv,
  familyMember: UserFields | undefined,
  submission: Submission,
  form: FormHandle,
): Promise<void> {
  // A new member without any values falls through to the warning at the end, just like a known one
  // without changes.
  if (!familyMember && Object.keys(submission.values).length > 0) return addFamilyMember(KIV, submission.values, form);
  const changes = familyMember ? getFieldsToSend(KIV, familyMember.id ?? "", submission) : {};
  if (familyMember && Object.keys(changes).length > 0) return updateFamilyMember(KIV, familyMember, changes, form);
  const alert = { type: "warning" as const, msg: t("KIV Edit Profile No Information Has Changed") };
  const returnWithPatient = createReturnWithPatient(KIV);
  // An unchanged member can still be the patient that the other page needs, so the id is handed
  // over together with the warning.
  if (returnWithPatient && familyMember?.id) returnWithPatient(familyMember.id, alert);
  else KIV.execute("KIV:alert", alert);
}

export async function removeFamilyMember(KIV: Kiv, familyMember: UserFields): Promise<void> {
  const choice = await showChoiceDialog(KIV, t("Delete Account", [escapeHtml(getFullName(familyMember).trim())]), [
    { action: "keep", label: t("Clear") },
    { action: "remove", label: t("Kiv Remove Relative"), look: "danger" },
  ]);
  // Covers both `keep` and a dialog that was closed without a choice.
  if (choice !== "remove") return;
  const id = String(familyMember.id ?? "");
  // Blocked before the change starts and released in `send`, once the request has ended.
  KIV.TM.blockLoading();
  await submitChange(KIV, removedFamilyMemberChange, {
    subject: `relative:${id}`,
    subjectName: getFullName(familyMember).trim(),
    data: { id },
    async send(requestContext) {
      // A rejected request becomes undefined, so the code after it still runs and the loading
      // block is lifted after a failure as well.
      const response = await KIV.request("user:entity:new")
        .set(familyMember)
        .destroy({ requestContext })
        .catch(() => undefined);
      if (requestContext.isStillOnPage()) KIV.TM.unblockLoading();
      return response;
    },
    onOutcomeKnown({ state, response }) {
      // Passes no record, unlike the calls after adding and updating. The member's own id is used
      // if the response names none.
      if (state === "made") KIV.updateLoggedUserDataParents((response && getCreatedPersonId(response)) || id);
    },
    show({ state }, alert, requestContext) {
      if (state === "made") showFamilyList(KIV, requestContext, alert);
      else requestContext.notify(alert);
    },
  });
}
