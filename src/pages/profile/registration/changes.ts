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
  async look(KIV, { person }) {
    const answer = await checkDuplicates(KIV, person, { background: true });
    if (answer?.result !== "OK") return undefined;
    const match = readMatch(answer.return);
    return match && !isWithoutAccount(match) ? { isMade: true, now: true } : { isMade: false };
  },
  words: (_KIV, _data, { state }) => (state === "made" ? { msg: t("Kiv Registration Made") } : {}),
};

/** Somebody who comes once gets a session, which a lost answer takes along: nobody can be given it later. */
export const oneTimeUser: ChangeKind<NewAccount> = {
  name: "oneTimeUser",
  isNew: true,
  async look(KIV, { person }) {
    const answer = await checkDuplicates(KIV, person, { background: true });
    return answer?.result === "OK" ? { isMade: false } : undefined;
  },
};

/** The record that an earlier try, whose answer was lost, has made of the very same person. */
export async function findRecord(KIV: Kiv, { person }: NewAccount): Promise<string | undefined> {
  const answer = await checkDuplicates(KIV, person, { background: true });
  const match = readMatch(answer?.return);
  return match && isWithoutAccount(match) ? match.details[0] : undefined;
}

export function oneTimeUserInLedger(data: FormValues) {
  const person = pickKeys(asRecord(data), identity);
  const about = fullName(person).trim();
  return { matter: `visitor:${about}`, about, data: { person } };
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
