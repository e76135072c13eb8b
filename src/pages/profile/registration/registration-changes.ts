import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeKind } from "../../../core/page/change-tracker.ts";
import { getPendingChanges } from "../../../core/page/pending-change-storage.ts";
import { getFullName, type UserFields } from "../../../records/user-fields.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { checkDuplicates, hasNoAccount, parseDuplicateCheckResult } from "../duplicates/duplicate-check.ts";
import { toUserRecord } from "../form/form-values.ts";
import type { FormValues } from "../form/types.ts";

const IDENTITY_FIELDS = ["fname", "social_name", "lname", "lname_2", "birthday", "phone", "email", "idnumber"] as const;

interface NewAccountChangeData {
  person: Pick<UserFields, (typeof IDENTITY_FIELDS)[number]>;
}

/**
 * Tells the change tracker how to check whether an account was created. The registration only starts if the visitor has
 * no account yet, so an account that a later check finds belongs to this visitor.
 */
export const newAccountChange: ChangeKind<NewAccountChangeData, true> = {
  name: "newAccountChange",
  createsRecord: true,
  isEasilyConfused: () => true,
  async check(KIV, { person }) {
    const response = await checkDuplicates(KIV, person, { background: true });
    if (response?.result !== "OK") return undefined;
    const match = parseDuplicateCheckResult(response.return);
    return match && !hasNoAccount(match) ? { isMade: true, currentRecord: true } : { isMade: false };
  },
  getAlert: (_KIV, _data, { state }) => (state === "made" ? { msg: t("Kiv Registration Made") } : {}),
};

interface OneTimeUserChangeData extends NewAccountChangeData {
  /**
   * Id of a similar record that existed before the registration and has no account. Empty if there was none, and
   * undefined if the request has failed.
   */
  similarRecordId?: string;
}

/**
 * Tells the change tracker how to handle the registration of a one-time user. If the response is lost, the registration
 * counts as failed, because only the response contains the session. The user then has to register again.
 */
export const oneTimeUserChange: ChangeKind<OneTimeUserChangeData> = {
  name: "oneTimeUserChange",
  createsRecord: true,
  isEasilyConfused: () => true,
  async check(KIV, { person }) {
    const response = await checkDuplicates(KIV, person, { background: true });
    return response?.result === "OK" ? { isMade: false } : undefined;
  },
};

/**
 * Finds the id of a similar record without an account. Returns an empty `record` if there is none, and no `record` if
 * the request fails.
 */
async function findRecordWithoutAccount(
  KIV: Kiv,
  { person }: NewAccountChangeData,
): Promise<{ record?: string; isKnownPerson?: boolean }> {
  const response = await checkDuplicates(KIV, person, { background: true });
  if (response?.result !== "OK") return {};
  const match = parseDuplicateCheckResult(response.return);
  // "s" stands for a patient, "sp" for a family member.
  const isKnownPerson = /^sp?$/.test(match?.code ?? "");
  return { record: match && hasNoAccount(match) ? match.details[0] : "", isKnownPerson };
}

/**
 * Adds to `data` the id of a similar record that exists before the registration, because that record may belong to
 * another patient. Returns true if the clinic knows somebody with this name and birthday. Call this before the first
 * attempt.
 */
export async function addSimilarRecordId(KIV: Kiv, data: OneTimeUserChangeData): Promise<boolean> {
  const { record, isKnownPerson = false } = await findRecordWithoutAccount(KIV, data);
  if (record !== undefined) data.similarRecordId = record;
  return isKnownPerson;
}

/** Finds the record that a previous attempt has created for the same person, although its response was lost. */
export async function findRecordOfPreviousAttempt(KIV: Kiv, data: OneTimeUserChangeData): Promise<string | undefined> {
  if (data.similarRecordId === undefined) return undefined;
  const { record } = await findRecordWithoutAccount(KIV, data);
  return record === data.similarRecordId ? undefined : record;
}

export function createOneTimeUserChangeOptions(KIV: Kiv, values: FormValues) {
  const person = pickKeys(toUserRecord(values), IDENTITY_FIELDS);
  const subjectName = getFullName(person).trim();
  const subject = `visitor:${[subjectName, person.birthday, person.phone, person.email].join(":")}`;
  const previousData = getPendingChanges(KIV).find((pendingChange) => pendingChange.subject === subject)?.data as
    | OneTimeUserChangeData
    | undefined;
  const data: OneTimeUserChangeData = { ...previousData, person };
  return { isRetry: previousData !== undefined, change: { subject, subjectName, data } };
}

/**
 * Returns subject and data of a new account for the change tracker. Keeps the subject if the visitor has corrected some
 * data after an unanswered attempt.
 */
export function createNewAccountChangeOptions(KIV: Kiv, data: FormValues) {
  const person = pickKeys(toUserRecord(data), IDENTITY_FIELDS);
  const subjectName = getFullName(person).trim();
  const isSamePerson = ({ person: sentPerson }: NewAccountChangeData) =>
    getFullName(sentPerson).trim() === subjectName ||
    (["phone", "email"] as const).some((name) => !empty(sentPerson[name]) && sentPerson[name] === person[name]);
  const pendingChange = getPendingChanges(KIV).find(
    ({ kind, data }) => kind === newAccountChange.name && isSamePerson(data as NewAccountChangeData),
  );
  return { subject: pendingChange?.subject ?? `account:${subjectName}`, subjectName, data: { person } };
}
