import { useReducer, useState } from "react";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { getPageGlobals } from "../core/start/globals.ts";
import { useKiv } from "../kit/index.ts";
import { useAppEvent } from "../kit/use-app-event.ts";
import type { UserFields } from "../records/user-fields.ts";
import type { ExternalScript } from "../services/external-script.ts";
import { empty } from "../utilities/emptiness.ts";

export interface CalledPatient {
  memberid: Id;
  name: string;
  /** The appointment that the voice call is about. */
  resid?: Id;
  /** Whether the call starts on the newer patients page, which has a different layout. */
  fromNewPatientsPage?: boolean;
}

declare module "../core/start/globals.ts" {
  interface KivGlobals {
    /** Script of the service through which staff call patients. */
    voiceCallScript?: ExternalScript;
  }
}

/** Whether the user may call patients, and the page contains the script of a call service. */
export const canCallPatients = (KIV: Kiv): boolean =>
  Boolean(getPageGlobals().voiceCallScript?.src) &&
  !empty(KIV.getLoggedUserDataField("is_operator_kiv_allowed_voip_calls"));

/** Returns the patient's name. If the patient has a social name, it follows the first name: "Maria/Mario Rossi". */
export const formatCalledPatientName = ({
  fname,
  social_name,
  lname,
}: Pick<UserFields, "fname" | "social_name" | "lname">): string =>
  `${fname ?? ""}${empty(social_name) ? "" : `/${social_name}`} ${lname ?? ""}`;

/** Starts voice calls. Only one can be active, even if it was started on another page. */
export function useVoipCall() {
  const KIV = useKiv();
  const [isStarting, setStarting] = useState(false);
  const [, rerender] = useReducer((renderCount: number) => renderCount + 1, 0);
  useAppEvent("voip:change", rerender);
  const isBusy = isStarting || KIV.isGlobalVoipObjectActive();

  const call = ({ memberid, name, resid = "", fromNewPatientsPage = false }: CalledPatient) => {
    if (isStarting || KIV.isGlobalVoipObjectActive()) return;
    setStarting(true);
    void KIV.loadVoipWidget(resid, memberid, name, undefined, fromNewPatientsPage).then(() => setStarting(false));
  };
  return { call, isBusy };
}
