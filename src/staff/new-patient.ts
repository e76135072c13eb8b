import type { Kiv } from "../core/kiv.ts";
import { forgetDraft, readDraft } from "../core/memory/drafts.ts";
import type { UserFields } from "../records/user-fields.ts";
import { comparable } from "../utilities/comparable.ts";
import { isSameNumber } from "../utilities/phone-number.ts";

const CURRENT = "newPatientForm";
const DRAFT = "patient-new";

/** The form that opens next is for somebody else, and holds nothing of the caller before. */
export const startNewPatient = (KIV: Kiv): void => void KIV.localStorage.set(CURRENT, String(Date.now()));

/**
 * The name by which the open form of a new patient keeps what is typed. It belongs to this step of the browser's history,
 * so that the way back leads to an unfinished patient; a new sign-in leads to the latest one.
 */
export function newPatientDraft(KIV: Kiv): string {
  const newPatient = window.history.state?.newPatient ?? KIV.localStorage.get(CURRENT) ?? "";
  return openDraft(`${DRAFT}${newPatient}`);
}

export function openDraft(draft: string): string {
  window.history.replaceState({ ...window.history.state, newPatient: draft.slice(DRAFT.length) }, "");
  return draft;
}

const word = (value: unknown) => comparable(String(value ?? "").trim());

/**
 * The clinic knows this patient: whoever went on with a form that was begun for them would register them twice. A namesake
 * of whom anything else was typed may be somebody new.
 */
export function forgetFoundPatient(KIV: Kiv, found: UserFields): void {
  const isKnown = ([name, value]: [string, unknown]) =>
    !value || (name === "phone" ? isSameNumber(value, found.phone) : word(value) === word(Reflect.get(found, name)));
  for (const draft of Object.keys(KIV.localStorage.get("drafts") ?? {})) {
    const typed = readDraft(KIV, draft);
    if (draft.startsWith(DRAFT) && typed.lname && Object.entries(typed).every(isKnown)) forgetDraft(KIV, draft);
  }
}

/** Of the others who were begun and not saved, the latest: staff may only have looked whether the clinic knows them. */
export function unfinishedPatient(KIV: Kiv, open: string): { draft: string; name: string } | undefined {
  const begun = Object.entries(KIV.localStorage.get("drafts") ?? {}).map(([draft, { at }]) => {
    const { fname, lname } = readDraft(KIV, draft);
    return { draft, at, name: [fname, lname].filter(Boolean).join(" ") };
  });
  return begun
    .filter(({ draft, name }) => draft.startsWith(DRAFT) && draft !== open && name)
    .sort((one, other) => other.at - one.at)[0];
}
