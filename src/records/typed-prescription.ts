import type { Kiv } from "../core/kiv.ts";
import { forgetDraft, keepDraft, readDraft } from "../core/memory/drafts.ts";
import { empty } from "../utilities/emptiness.ts";

/** The long codes of a prescription, while they are being typed. */
export interface TypedPrescription {
  code: string;
  idnumber: string;
  /** The person has gone on without, and may come back to it. */
  isPutAside?: boolean;
}

const nothing: TypedPrescription = { code: "", idnumber: "" };

/**
 * They wait through a reload, a look at another page and a sign-in, for the patient whom they are typed for. Of a caller
 * whom staff have not chosen yet nothing is kept: the next one would get it.
 */
export function typedPrescription(KIV: Kiv, userid: unknown) {
  const name = `prescription-${empty(userid) ? "" : userid}`;
  const isNobodys = KIV.isAdminLoggedIn() && empty(userid);
  const read = (): TypedPrescription => ({ ...nothing, ...(!isNobodys && readDraft(KIV, name)) });
  const forget = () => forgetDraft(KIV, name);
  return {
    read,
    forget,
    keep(change: Partial<TypedPrescription>): void {
      const typed = { ...read(), ...change };
      if (!typed.code && !typed.idnumber) forget();
      else if (!isNobodys) keepDraft(KIV, name, { ...typed });
    },
  };
}
