import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ChangeKind } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { fullName, toldApart, type UserFields } from "../../../records/user-fields.ts";
import { holdsData, lookUpUser } from "../../../records/user-requests.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { checkDuplicates, listedMatches, readMatch } from "../duplicates/match.ts";

const identity = ["fname", "social_name", "lname", "lname_2", "birthday", "phone", "email", "idnumber"] as const;

/** Somebody with another birthday or number is somebody else. */
const decisive = ["fname", "lname", "birthday", "phone"] as const;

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
  isBeside: () => true,
  // Its matter tells one person from another of the same name.
  isSame: () => true,
  async look(KIV, { person, known }) {
    const answer = await checkDuplicates(KIV, person, { background: true });
    if (answer?.result !== "OK") return undefined;
    const match = readMatch(answer.return);
    const alike = (match && listedMatches(match)) ?? [];
    for (const { id } of alike.filter((one) => !known.includes(one.id))) {
      const now = await lookUpUser(KIV, id);
      if (!now) return undefined;
      if (holdsData(now, pickKeys(person, decisive))) return { isMade: true, now: id };
    }
    return { isMade: false };
  },
  words: (_KIV, _data, { state }) =>
    state === "made" ? { type: "success", msg: t("Kiv Operator Update Patient Success Banner") } : {},
};

const nameOf = (person: UserFields) => fullName(person).trim().replace(/\s+/g, " ").toUpperCase();

/** How the ledger names a new patient. */
export function patientInLedger(KIV: Kiv, data: UserFields, known: string[] = []) {
  const person = pickKeys(data, identity);
  return {
    matter: `patient:${[nameOf(person), person.birthday, person.phone].join(":")}`,
    about: toldApart(KIV, fullName(person).trim(), person.birthday),
    data: { person, known },
  };
}
