import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { openEntries } from "../../core/page/change-states.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import { makeChange, type Result } from "../../core/page/ledger.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { keepOwnCookie } from "../../core/session/browser-session.ts";
import { resetDossierAuth } from "../../core/session/dossier-auth.ts";
import { followContact } from "../../core/session/login-name.ts";
import { getDossierOTPVerification } from "../../health-record/settings.ts";
import { t } from "../../phrases/translator.ts";
import type { User, UserData, UserFields } from "../../records/user.ts";
import { lookUpUser } from "../../records/user-requests.ts";
import {
  asAccepted,
  type ChangedData,
  CODE_SENT,
  changedContacts,
  isOwnId,
  mayOweCode,
  owesCode,
  type ownData,
} from "./changes.ts";
import type { FieldErrors, FormHandle, FormValues, Submission } from "./form/types.ts";

/** Sends what the form holds. Without an answer the person knows already what is wrong, and the form is as it was. */
export async function sendRecord(
  KIV: Kiv,
  record: User,
  data: FormValues,
  form: FormHandle,
  asRelative = false,
  outcome?: Outcome,
): Promise<ResponseEnvelope | undefined> {
  // That of a one-time user opens a session.
  const onWithheld = () => data.onetime_user && keepOwnCookie(KIV);
  const saving = record.save(data as UserData, asRelative, { outcome, onWithheld });
  if (!saving) {
    const errors = Object.entries(record.validationError as FieldErrors);
    form.showErrors(Object.fromEntries(errors.map(([name, key]) => [name, t(key)])));
    return undefined;
  }
  KIV.TM.blockLoading();
  const answer = await saving.catch(() => undefined);
  // The mask of another page is that page's own.
  if (!outcome || outcome.isHere()) KIV.TM.unblockLoading();
  return answer;
}

const matterOf = (userid: Id) => `person:${userid}`;

/**
 * What has to be sent of a known person. As long as nobody can tell what has become of an earlier save, its fields go
 * along, also those that stand as they were before.
 */
export function changesOf(KIV: Kiv, userid: Id, { values, changes }: Submission): FormValues {
  const earlier = openEntries(KIV).find(({ matter }) => matter === matterOf(userid))?.data as ChangedData | undefined;
  const open = Object.entries(values).filter(([name]) => name in (earlier?.fields ?? {}));
  return { ...Object.fromEntries(open), ...changes };
}

/** Marks the fields that the platform has refused, and says why. */
export function showRefusal(form: FormHandle, { answer }: Result, alert: AlertOptions, outcome: Outcome): void {
  const errors = answer?.return && typeof answer.return === "object" ? (answer.return as FieldErrors) : {};
  // Of a duplicate it tells whose the data are.
  if (answer?.exception !== "VELQUIN_USER_DUPLICATE") form.showErrors(errors);
  outcome.tell(alert);
}

interface Saving {
  userid: Id;
  about: string;
  data: FormValues;
  form: FormHandle;
  send(outcome: Outcome): Promise<ResponseEnvelope | undefined>;
  /** Leads whoever has stayed on once the data are stored. */
  goOn(alert: AlertOptions, outcome: Outcome): void;
  /** Whether the screen has an answer of its own to a refusal. */
  onRefused?(answer: ResponseEnvelope, outcome: Outcome): boolean;
}

/**
 * After a save without an answer, the next one changes nothing, and is a plain yes though the new contact waits for its
 * code.
 */
async function withCode(KIV: Kiv, data: ChangedData, answer: ResponseEnvelope | undefined) {
  const isPlain = answer?.result === "OK" && !answer.exception;
  if (!isPlain || !mayOweCode(KIV, data)) return answer;
  const now = await lookUpUser(KIV, data.userid).catch(() => undefined);
  return owesCode(KIV, data, now) ? { ...answer, exception: CODE_SENT[0], msg: t("Vcode Pending Validation") } : answer;
}

/** Saves what has changed of a known person. */
export function saveChanges(
  KIV: Kiv,
  kind: typeof ownData,
  { userid, about, data, form, send, goOn, onRefused }: Saving,
): Promise<Result<UserFields>> {
  const { password: _, ...fields } = data;
  const changed = { userid, fields };
  const before = isOwnId(KIV, userid) ? { ...KIV.getLoggedUserData() } : {};
  let isWriting = false;
  return makeChange(KIV, kind, {
    matter: matterOf(userid),
    about,
    data: changed,
    send: async (outcome) => withCode(KIV, changed, asAccepted(await send(outcome))),
    onKnown({ state, answer }) {
      if (state !== "made") return;
      isWriting = form.markSaved();
      for (const name of changedContacts(fields)) followContact(KIV, before[name], fields[name]);
      const isProtectionOver = answer?.exception && isOwnId(KIV, userid);
      if (isProtectionOver && getDossierOTPVerification(KIV)) resetDossierAuth(KIV);
    },
    show(result, alert, outcome) {
      const { state, answer, now } = result;
      const isCodeSent = CODE_SENT.includes(answer?.exception ?? "") && isOwnId(KIV, userid);
      if (state === "made" && (isCodeSent || owesCode(KIV, changed, now))) {
        const [contact, another] = changedContacts(fields);
        KIV.permanentLocalStorage.set("contactToConfirm", another ? undefined : contact);
        KIV.changePage("login", "vcode", { alert });
      } else if (state === "made" && isWriting) {
        // An answer that comes late takes nobody's form away.
        outcome.tell(alert);
      } else if (state === "made") goOn(alert, outcome);
      else if (!answer || !onRefused?.(answer, outcome)) showRefusal(form, result, alert, outcome);
    },
  });
}
