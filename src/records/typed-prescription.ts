import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { forgetDraft, keepDraft, readDraft } from "../core/memory/drafts.ts";
import { empty } from "../utilities/emptiness.ts";
import { isBooked } from "./prescription-search.ts";

/** The long codes of a prescription, while they are being typed. */
export interface TypedPrescription {
  code: string;
  idnumber: string;
  /** The person has gone on without, and may come back to it. */
  isPutAside?: boolean;
}

const nothing: TypedPrescription = { code: "", idnumber: "" };

/** Staff were interrupted: what they have typed for this patient then, unless all of it is booked. */
function ofEarlierCall({ localStorage }: Kiv, userid: unknown): TypedPrescription | undefined {
  const calls = Object.values(localStorage.get("calls") ?? {}).reverse();
  const call = calls.find(({ prescriptionUsedFor: used }) => String(used?.userid) === String(userid));
  const found = call?.searchByPrescription ?? call?.foundPrescription;
  if (!found || found.activities?.every(isBooked)) return undefined;
  return { code: found.prescription_code, idnumber: found.user_idnumber };
}

/**
 * They wait through a reload, a look at another page and a sign-in, for the patient whom they are typed for. Of a caller
 * whom staff have not chosen yet nothing is kept: the next one would get it.
 */
export function typedPrescription(KIV: Kiv, userid: unknown) {
  const name = `prescription-${empty(userid) ? "" : userid}`;
  const isNobodys = KIV.isAdminLoggedIn() && empty(userid);
  const read = (): TypedPrescription =>
    isNobodys ? nothing : { ...nothing, ...ofEarlierCall(KIV, userid), ...readDraft(KIV, name) };
  return {
    read,
    /** The platform has found it. */
    settle(code: string): void {
      forgetDraft(KIV, name);
      if (KIV.isAdminLoggedIn() && !isNobodys)
        KIV.localStorage.set("prescriptionUsedFor", { code, userid: userid as Id });
    },
    keep(change: Partial<TypedPrescription>): void {
      if (!isNobodys) keepDraft(KIV, name, { ...read(), ...change });
    },
  };
}
