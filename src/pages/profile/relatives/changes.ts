import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { openEntries } from "../../../core/page/change-states.ts";
import type { ChangeKind } from "../../../core/page/ledger.ts";
import { t } from "../../../phrases/translator.ts";
import { fullName, type UserFields } from "../../../records/user-fields.ts";
import { lookUpUser } from "../../../records/user-requests.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";

/** What is done to a family, for the ledger of changes. */

type Family = Record<string, string>;

/** As the platform has it: an answer that was lost, or another window, may have changed it. */
export async function readFamily(KIV: Kiv): Promise<Family | undefined> {
  const userid = KIV.getLoggedUserId();
  const own = await lookUpUser(KIV, userid ?? "").catch(() => undefined);
  // Somebody else may have signed in meanwhile.
  if (!own || userid !== KIV.getLoggedUserId()) return undefined;
  if (own.parents) KIV.updateLoggedUserData({ parents_info: own.parents_info, parents: own.parents });
  return KIV.getLoggedUserData()?.parents ?? {};
}

const identity = ["fname", "social_name", "lname", "lname_2", "birthday"] as const;

interface NewRelative {
  named: Pick<UserFields, (typeof identity)[number]>;
  /** Ids of the family before. */
  known: string[];
}

interface Added {
  id: Id;
  name: string;
}

export const asWritten = (name: string) => name.trim().replace(/\s+/g, " ").toUpperCase();

export const newRelative: ChangeKind<NewRelative, Added> = {
  name: "newRelative",
  touches: "family",
  isNew: true,
  isBeside: () => true,
  // Whoever is sent again asks when the name is another one.
  isSame: () => true,
  async look(KIV, { named, known }) {
    const family = await readFamily(KIV);
    if (!family) return undefined;
    const name = asWritten(fullName(named));
    const id = Object.keys(family).find((one) => !known.includes(one) && asWritten(family[one] ?? "") === name);
    return id === undefined ? { isMade: false } : { isMade: true, now: { id, name: family[id] ?? "" } };
  },
  words(_KIV, _data, { state, answer }) {
    if (state === "made") return { msg: answer?.msg || t("Successfull Relative Registration") };
    const isKnown = answer?.exception === "VELQUIN_USER_DUPLICATE";
    return isKnown ? { msg: t("Family Member Signup Unique Matching") } : {};
  },
};

/** How the ledger names a new relative. Somebody whose name or birthday was corrected after a lost answer is the same. */
export function relativeInLedger(KIV: Kiv, relative: UserFields) {
  const named = pickKeys(relative, identity);
  const name = asWritten(fullName(named));
  const isSame = ({ named: sent }: NewRelative) =>
    asWritten(fullName(sent)) === name || (!empty(sent.birthday) && sent.birthday === named.birthday);
  const earlier = openEntries(KIV).find(({ kind, data }) => kind === newRelative.name && isSame(data as NewRelative));
  return {
    matter: earlier?.matter ?? `relative:${name}`,
    about: fullName(named).trim(),
    data: { named, known: Object.keys(KIV.getLoggedUserData()?.parents ?? {}) },
  };
}

export const removedRelative: ChangeKind<{ id: string }> = {
  name: "removedRelative",
  touches: "family",
  async look(KIV, { id }) {
    const family = await readFamily(KIV);
    return family && { isMade: !(id in family) };
  },
  words: (_KIV, _data, { state, answer }) =>
    state === "made" ? { msg: answer?.msg || t("Kiv Relative Removed") } : {},
};
