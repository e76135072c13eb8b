/*
 * Saves a new or changed relative, removes one, and leads the holder on afterwards. `saveRelative`
 * chooses between adding, changing and a warning that nothing has changed. Adding asks first
 * whether the person is known, then hands the ledger a `send` step that updates whoever an earlier
 * lost answer has already created. `onKnown` keeps the session's family in step, while `show`
 * deals with the page. Both work from the ledger's state, because an answer may be missing
 * although the person was added.
 */
import { type Id, newPersonId, type ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { openEntries } from "../../../core/page/change-states.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import type { Outcome } from "../../../core/page/outcome.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { fullName } from "../../../records/user-fields.ts";
import { askQuestion } from "../../../shell/question.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { asAccepted, relativeData } from "../changes.ts";
import type { FormHandle, FormValues, Submission } from "../form/types.ts";
import { asRecord } from "../form/values.ts";
import { changesOf, saveChanges, sendRecord, showRefusal } from "../saving.ts";
import { parseEmptyData } from "../validation/index.ts";
import { asWritten, newRelative, relativeInLedger, removedRelative } from "./changes.ts";
import { findInFamily, isHolder, keepTyped } from "./namesakes.ts";
import { awaitedReturn } from "./return.ts";

/** Whoever has gone elsewhere meanwhile stays there, and only hears of it. */
function showFamily(KIV: Kiv, outcome: Outcome, alert: AlertOptions): void {
  // `isHere` is asked when the outcome is shown, as the holder may have moved on while the request
  // was under way.
  if (!outcome.isHere()) outcome.tell(alert);
  else KIV.changePage("profile", "profile/family/list", { alert });
}

function sendRelative(
  KIV: Kiv,
  person: UserFields | undefined,
  data: FormValues,
  form: FormHandle,
  outcome: Outcome,
): Promise<ResponseEnvelope | undefined> {
  const record = KIV.request("user:entity:new");
  // The id set here decides between PUT and POST: `{ id: 9 }` changes person 9, and no person at
  // all creates one.
  if (person) record.set(person);
  const holder: FormValues = { parentid: String(KIV.getLoggedUserId() ?? "") };
  return sendRecord(KIV, record, { ...parseEmptyData(data), ...holder }, form, true, outcome);
}

/** To the page that has wanted somebody, or to the family; not the form again, which would add the person once more. */
function leaveForm(KIV: Kiv, id: Id | undefined, alert: AlertOptions, outcome: Outcome): void {
  const goOn = awaitedReturn(KIV);
  // Without an id there is nobody to hand over, so the family is shown even if another page is
  // waiting.
  if (id && goOn && outcome.isHere()) goOn(id, alert);
  else showFamily(KIV, outcome, alert);
}

/** Saves what has changed of a relative. */
async function changeRelative(KIV: Kiv, relative: UserFields, data: FormValues, form: FormHandle): Promise<void> {
  // `data` has just the changed fields. A new first name `Norah` over a stored `Nora Ruiz` gives
  // `Norah Ruiz`, for the message and the session alike.
  const now = { ...relative, ...asRecord(data) };
  const userid = relative.id ?? "";
  await saveChanges(KIV, relativeData, {
    userid,
    about: fullName(now).trim(),
    data,
    form,
    async send(outcome) {
      const answer = asAccepted(await sendRelative(KIV, relative, data, form, outcome));
      // Left out when the session belongs to somebody else by now, whose family would otherwise
      // gain this relative.
      if (answer?.result === "OK" && outcome.isOurs()) KIV.updateLoggedUserDataParents(userid, now);
      return answer;
    },
    goOn: (alert, outcome) => leaveForm(KIV, userid, alert, outcome),
  });
}

/** Twins share their birthday. */
async function isSamePerson(KIV: Kiv, before: string, now: string): Promise<boolean> {
  // Spares the question when the names differ in nothing that `asWritten` keeps.
  if (asWritten(before) === asWritten(now)) return true;
  // The names are escaped for the question but not for the button, whose label shows them as they
  // are.
  const choice = await askQuestion(KIV, t("Kiv Relative Added Before", [before, now].map(escapeMarkup)), [
    { action: "other", label: t("Kiv Relative Other", [now]) },
    { action: "same", label: t("Kiv Relative Same") },
  ]);
  return choice === "same";
}

/** Whether the holder has been led on with somebody who was in the family before, or has yet to say who is meant. */
async function isKnownAlready(KIV: Kiv, relative: UserFields, form: FormHandle): Promise<boolean> {
  const isOwn = await isHolder(KIV, relative, true);
  // A closed question is no answer, so true stops the caller before anything is sent.
  if (isOwn === undefined) return true;
  const known = isOwn ? String(KIV.getLoggedUserId()) : await findInFamily(KIV, relative);
  // Undefined stands for a closed question and stops the adding; another empty value means that
  // nobody was found, and the adding goes on.
  if (!known) return known === undefined;
  form.markSaved();
  keepTyped(KIV, known, relative);
  const goOn = awaitedReturn(KIV);
  // The page that wants a relative is content with the id. Without such a page, the holder goes to
  // the list, and a known relative's own form opens.
  if (goOn) goOn(known);
  else if (isOwn) KIV.trigger("profile:family:list");
  else KIV.trigger("profile:family:edit", known);
  return true;
}

async function addRelative(KIV: Kiv, data: FormValues, form: FormHandle): Promise<void> {
  const relative = asRecord(data);
  const { matter } = relativeInLedger(KIV, relative);
  // Whoever was sent without an answer may be in the family by that, which the ledger looks up.
  const isSentAgain = openEntries(KIV).some((entry) => entry.matter === matter);
  // Sending again skips the check, which would find the person from the lost attempt and take the
  // holder away before the correction is saved.
  if (!isSentAgain && (await isKnownAlready(KIV, relative, form))) return;
  await makeChange(KIV, newRelative, {
    ...relativeInLedger(KIV, relative),
    // Somebody whose answer was lost is in the family already, and gets what has been corrected since.
    async send(outcome, before) {
      // `before` is there only if the ledger has found somebody. After `Nora`, a corrected `Norah`
      // brings up the question; `same` leads to an update, `other` to a new person.
      const isSame = before && (await isSamePerson(KIV, before.name, fullName(relative)));
      const answer = asAccepted(await sendRelative(KIV, isSame ? { id: before.id } : undefined, data, form, outcome));
      // An update gets the known id as its `return`, so that `newPersonId` has an id to read, as
      // after an addition.
      return answer?.result === "OK" && isSame ? { ...answer, return: before.id } : answer;
    },
    onKnown({ state, answer, now }) {
      // After a lost answer the id comes from the record that the lookup found, otherwise from the
      // answer.
      const id = now?.id ?? (answer && newPersonId(answer));
      if (state === "made" && id) KIV.updateLoggedUserDataParents(id, { ...relative, id });
    },
    show({ state, answer, now }, alert, outcome) {
      if (state === "made") {
        form.markSaved();
        // Marked as saved first, as the next step may leave the form.
        leaveForm(KIV, now?.id ?? (answer && newPersonId(answer)), alert, outcome);
      } else if (answer?.exception === "VELQUIN_USER_MAX_RELATIVES_NUM") {
        // No correction of the form makes room in a full family, hence the list and not a refusal
        // on the form.
        showFamily(KIV, outcome, alert);
      } else showRefusal(form, { state, answer }, alert, outcome);
    },
  });
}

/** Adds a relative, or saves what has changed of one. */
export async function saveRelative(
  KIV: Kiv,
  relative: UserFields | undefined,
  submission: Submission,
  form: FormHandle,
): Promise<void> {
  if (!relative && Object.keys(submission.values).length > 0) return addRelative(KIV, submission.values, form);
  const changes = relative ? changesOf(KIV, relative.id ?? "", submission) : {};
  // Just the changed fields are passed on; an empty set ends in the warning below.
  if (relative && Object.keys(changes).length > 0) return changeRelative(KIV, relative, changes, form);
  const alert = { type: "warning" as const, msg: t("KIV Edit Profile No Information Has Changed") };
  const goOn = awaitedReturn(KIV);
  // The relative was chosen even though nothing was edited, so the waiting page still gets the id.
  if (goOn && relative?.id) goOn(relative.id, alert);
  else KIV.execute("KIV:alert", alert);
}

export async function removeRelative(KIV: Kiv, relative: UserFields): Promise<void> {
  const choice = await askQuestion(KIV, t("Delete Account", [escapeMarkup(fullName(relative).trim())]), [
    { action: "keep", label: t("Clear") },
    { action: "remove", label: t("Kiv Remove Relative"), look: "danger" },
  ]);
  // Closing the question keeps the relative, as `keep` does.
  if (choice !== "remove") return;
  const id = String(relative.id ?? "");
  KIV.TM.blockLoading();
  await makeChange(KIV, removedRelative, {
    matter: `relative:${id}`,
    about: fullName(relative).trim(),
    data: { id },
    async send(outcome) {
      // A failure turns into undefined instead of an exception, so that the loading block below is
      // still lifted and the ledger can judge the outcome.
      const answer = await KIV.request("user:entity:new")
        .set(relative)
        .destroy({ outcome })
        .catch(() => undefined);
      if (outcome.isHere()) KIV.TM.unblockLoading();
      return answer;
    },
    onKnown({ state, answer }) {
      // No second argument here: there is no record left to store under this id.
      if (state === "made") KIV.updateLoggedUserDataParents((answer && newPersonId(answer)) || id);
    },
    show({ state }, alert, outcome) {
      if (state === "made") showFamily(KIV, outcome, alert);
      else outcome.tell(alert);
    },
  });
}
