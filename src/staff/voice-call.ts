import { useReducer, useState } from "react";
import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { useKiv } from "../kit/index.ts";
import { useAppEvent } from "../kit/use-app-event.ts";
import type { UserFields } from "../records/user-fields.ts";
import { empty } from "../utilities/emptiness.ts";

export interface CalledPatient {
  memberid: Id;
  name: string;
  /** The appointment that the call is about. */
  resid?: Id;
  /** The newer patients' page has other spacing. */
  fromNewPatientsPage?: boolean;
}

export const mayCallPatients = (KIV: Kiv): boolean =>
  !empty(KIV.getLoggedUserDataField("is_operator_kiv_allowed_voip_calls"));

/** The name as a call shows it. */
export const calledName = ({
  fname,
  social_name,
  lname,
}: Pick<UserFields, "fname" | "social_name" | "lname">): string =>
  `${fname ?? ""}${empty(social_name) ? "" : `/${social_name}`} ${lname ?? ""}`;

/** One call at a time, whichever page it was started from. */
export function useVoiceCall() {
  const KIV = useKiv();
  const [isStarting, setStarting] = useState(false);
  const [, draw] = useReducer((turn: number) => turn + 1, 0);
  useAppEvent("voip:change", draw);
  const isBusy = isStarting || KIV.isGlobalVoipObjectActive();

  const call = ({ memberid, name, resid = "", fromNewPatientsPage = false }: CalledPatient) => {
    if (isStarting || KIV.isGlobalVoipObjectActive()) return;
    setStarting(true);
    void KIV.loadVoipWidget(resid, memberid, name, undefined, fromNewPatientsPage).then(() => setStarting(false));
  };
  return { call, isBusy };
}
