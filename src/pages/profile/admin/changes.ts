import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { openEntries } from "../../../core/page/change-states.ts";
import type { ChangeKind } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { fullName, toldApart, type UserFields } from "../../../records/user-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { checkDuplicates, listedMatches, readMatch } from "../duplicates/match.ts";

const identity = ["fname", "social_name", "lname", "lname_2", "birthday", "phone", "email", "idnumber"] as const;

interface NewPatient {
  person: Pick<UserFields, (typeof identity)[number]>;
  /** Ids of those who were like the patient before. */
  known: string[];
}

/** Somebody whom the front desk registers, for the ledger of changes. */
export const newPatient: ChangeKind<NewPatient, Id> = {
  name: "newPatient",
  touches: "patients",
  isNew: true,
  async look(KIV, { person, known }) {
    const answer = await checkDuplicates(KIV, person, { background: true });
    if (answer?.result !== "OK") return undefined;
    const match = readMatch(answer.return);
    const now = match && listedMatches(match)?.find(({ id }) => !known.includes(id))?.id;
    return { isMade: now !== undefined, now };
  },
  words: (_KIV, _data, { state }) =>
    state === "made" ? { type: "success", msg: t("Kiv Operator Update Patient Success Banner") } : {},
};

const nameOf = (person: UserFields) => fullName(person).trim().replace(/\s+/g, " ").toUpperCase();

/** How the ledger names a new patient, also after a correction. */
export function patientInLedger(KIV: Kiv, data: UserFields, known: string[] = []) {
  const person = pickKeys(data, identity);
  const isSame = ({ person: sent }: NewPatient) =>
    nameOf(sent) === nameOf(person) ||
    (!empty(sent.birthday) && !empty(sent.phone) && sent.birthday === person.birthday && sent.phone === person.phone);
  const earlier = openEntries(KIV).find(({ kind, data }) => kind === newPatient.name && isSame(data as NewPatient));
  return {
    matter: earlier?.matter ?? `patient:${nameOf(person)}`,
    about: toldApart(KIV, fullName(person).trim(), person.birthday),
    data: { person, known },
  };
}
