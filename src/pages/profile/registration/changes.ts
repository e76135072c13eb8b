import type { Kiv } from "../../../core/kiv.ts";
import { openEntries } from "../../../core/page/change-states.ts";
import type { ChangeKind } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { fullName, type UserFields } from "../../../records/user-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { checkDuplicates, isWithoutAccount, readMatch } from "../duplicates/match.ts";
import type { FormValues } from "../form/types.ts";
import { asRecord } from "../form/values.ts";

const identity = ["fname", "social_name", "lname", "lname_2", "birthday", "phone", "email", "idnumber"] as const;

interface NewAccount {
  person: Pick<UserFields, (typeof identity)[number]>;
}

/** The account that a visitor makes, for the ledger of changes. Before, there was none in its way. */
export const newAccount: ChangeKind<NewAccount, true> = {
  name: "newAccount",
  isNew: true,
  isBeside: () => true,
  async look(KIV, { person }) {
    const answer = await checkDuplicates(KIV, person, { background: true });
    if (answer?.result !== "OK") return undefined;
    const match = readMatch(answer.return);
    return match && !isWithoutAccount(match) ? { isMade: true, now: true } : { isMade: false };
  },
  words: (_KIV, _data, { state }) => (state === "made" ? { msg: t("Kiv Registration Made") } : {}),
};

interface OneTimeUser extends NewAccount {
  /** Whose record was like theirs before; empty for nobody's, and missing as long as that is unknown. */
  known?: string;
}

/** Somebody who comes once gets a session, which a lost answer takes along: nobody can be given it later. */
export const oneTimeUser: ChangeKind<OneTimeUser> = {
  name: "oneTimeUser",
  isNew: true,
  isBeside: () => true,
  async look(KIV, { person }) {
    const answer = await checkDuplicates(KIV, person, { background: true });
    return answer?.result === "OK" ? { isMade: false } : undefined;
  },
};

/** The record of somebody without an account who is like the person; empty when there is none. */
async function findRecord(KIV: Kiv, { person }: NewAccount): Promise<{ record?: string; isKnown?: boolean }> {
  const answer = await checkDuplicates(KIV, person, { background: true });
  if (answer?.result !== "OK") return {};
  const match = readMatch(answer.return);
  // As a patient, or as somebody's relative.
  const isKnown = /^sp?$/.test(match?.code ?? "");
  return { record: match && isWithoutAccount(match) ? match.details[0] : "", isKnown };
}

/**
 * To be called before they are sent first: a record that was there before may be that of a patient. True when the clinic
 * knows somebody of this name and birthday.
 */
export async function noteKnown(KIV: Kiv, data: OneTimeUser): Promise<boolean> {
  const { record, isKnown = false } = await findRecord(KIV, data);
  if (record !== undefined) data.known = record;
  return isKnown;
}

/** The record that an earlier try, whose answer was lost, has made of the very same person. */
export async function findOwnRecord(KIV: Kiv, data: OneTimeUser): Promise<string | undefined> {
  if (data.known === undefined) return undefined;
  const { record } = await findRecord(KIV, data);
  return record === data.known ? undefined : record;
}

export function oneTimeUserInLedger(KIV: Kiv, values: FormValues) {
  const person = pickKeys(asRecord(values), identity);
  const about = fullName(person).trim();
  const matter = `visitor:${[about, person.birthday, person.phone, person.email].join(":")}`;
  const earlier = openEntries(KIV).find((entry) => entry.matter === matter)?.data as OneTimeUser | undefined;
  const data: OneTimeUser = { ...earlier, person };
  return { isAgain: earlier !== undefined, change: { matter, about, data } };
}

/** How the ledger names an account. Whoever corrects something after a lost answer is the same person. */
export function accountInLedger(KIV: Kiv, data: FormValues) {
  const person = pickKeys(asRecord(data), identity);
  const about = fullName(person).trim();
  const isSame = ({ person: sent }: NewAccount) =>
    fullName(sent).trim() === about ||
    (["phone", "email"] as const).some((name) => !empty(sent[name]) && sent[name] === person[name]);
  const earlier = openEntries(KIV).find(({ kind, data }) => kind === newAccount.name && isSame(data as NewAccount));
  return { matter: earlier?.matter ?? `account:${about}`, about, data: { person } };
}
