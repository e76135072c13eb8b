import { newPersonId } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { announceChange, awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { forgetSentRelative, rememberSentRelative } from "../../../core/session/sent-relative.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { fullName } from "../../../records/user-fields.ts";
import type { FormHandle, FormValues, Submission } from "../form/types.ts";
import { asRecord } from "../form/values.ts";
import { askQuestion } from "../question/index.ts";
import { readSavedAnswer, sendRecord, settledAnswer } from "../saved-answer.ts";
import { parseEmptyData } from "../validation/index.ts";
import { findEarlier, refreshFamily, settledAddition, unknownText } from "./family.ts";
import { awaitedReturn } from "./return.ts";

/** Whoever has gone elsewhere meanwhile stays there, and only hears of it. */
function showFamily(KIV: Kiv, outcome: Outcome, alert: AlertOptions): void {
  if (!outcome.isHere()) outcome.tell(alert);
  else KIV.changePage("profile", "profile/family/list", { alert });
}

/** Adds a relative, or saves what has changed of one. */
export async function saveRelative(
  KIV: Kiv,
  relative: UserFields | undefined,
  { values, changes }: Submission,
  form: FormHandle,
): Promise<void> {
  const data: FormValues = relative ? changes : values;
  const goOn = awaitedReturn(KIV);
  if (Object.keys(data).length === 0) {
    const alert = { type: "warning" as const, msg: t("KIV Edit Profile No Information Has Changed") };
    if (goOn && relative?.id) goOn(relative.id, alert);
    else KIV.execute("KIV:alert", alert);
    return;
  }

  const outcome = awaitOutcome(KIV, { about: fullName({ ...relative, ...asRecord(data) }).trim() });
  const person = relative ?? (await findEarlier(KIV, asRecord(data)));
  if (person === "unknown") {
    outcome.tell({ type: "danger", msg: unknownText(outcome) });
    return;
  }
  if (!person) rememberSentRelative(KIV, asRecord(data));
  const record = KIV.request("user:entity:new");
  if (person) record.set(person);
  const holder: FormValues = { parentid: String(KIV.getLoggedUserId() ?? "") };
  const sent = await sendRecord(KIV, record, { ...parseEmptyData(data), ...holder }, form, true, outcome);
  const answer = person
    ? await settledAnswer(KIV, person.id, sent, data, outcome)
    : await settledAddition(KIV, sent, outcome);
  if (answer?.exception === "VELQUIN_USER_MAX_RELATIVES_NUM") {
    showFamily(KIV, outcome, { type: "danger", msg: answer.msg });
    return;
  }
  const duplicateText = person ? t("Family Member Update Unique Matching") : t("Family Member Signup Unique Matching");
  const saved = readSavedAnswer(KIV, answer, { isOwn: false, duplicateText, form, outcome });
  if (!answer || !saved.isStored) return;
  const id = person?.id ?? newPersonId(answer);
  if (id) KIV.updateLoggedUserDataParents(id, { ...person, ...asRecord(data), id });
  if (!relative) forgetSentRelative(KIV);
  announceChange(KIV, "family");
  if (id && goOn && outcome.isHere()) goOn(id, saved.alert);
  // Not the form again: a second "Save" would add the same person once more.
  else showFamily(KIV, outcome, saved.alert);
}

export async function removeRelative(KIV: Kiv, relative: UserFields): Promise<void> {
  const choice = await askQuestion(KIV, t("Delete Account"), [
    { action: "keep", label: t("Clear") },
    { action: "remove", label: t("Kiv Remove Relative"), look: "danger" },
  ]);
  if (choice !== "remove") return;
  const outcome = awaitOutcome(KIV, { about: fullName(relative).trim() });
  KIV.TM.blockLoading();
  const record = KIV.request("user:entity:new").set(relative);
  const answer = await record.destroy({ outcome }).catch(() => undefined);
  if (outcome.isHere()) KIV.TM.unblockLoading();
  if (!answer) return;
  const id = String(relative.id ?? "");
  if (answer.result === "OK") {
    KIV.updateLoggedUserDataParents(newPersonId(answer) || id);
    announceChange(KIV, "family");
    showFamily(KIV, outcome, { type: "success", msg: answer.msg });
  } else if (id in (await refreshFamily(KIV))) {
    outcome.tell({ type: "danger", msg: answer.msg || t("Something Went Wrong") });
  } else {
    announceChange(KIV, "family");
    showFamily(KIV, outcome, { type: "success", msg: t("Kiv Relative Removed") });
  }
}
