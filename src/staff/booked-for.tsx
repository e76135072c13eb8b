import type { Kiv } from "../core/kiv.ts";
import { kitView } from "../kit/index.ts";
import { t } from "../phrases/translator.ts";
import { fullName, type UserFields } from "../records/user-fields.ts";
import { lookUpUser } from "../records/user-requests.ts";
import { Region } from "../screen/index.ts";
import { decodeQuery } from "../utilities/query.ts";
import { findNamedPatient } from "./named-patient.ts";
import { PatientLine } from "./patient-line.tsx";
import { asksPatientFirst } from "./rights.ts";

const place = new Region("#visit-patient-region");
const onItsWay = document.createElement("span");
onItsWay.setAttribute("aria-busy", "true");

/**
 * For whom the route's search, prescription or free times are; whom the page's address names counts for every search. A
 * booking and a request name the patient themselves, who can be changed there, and so does a search that asks for the
 * patient first.
 */
async function bookedPatient(KIV: Kiv, route: string): Promise<string | undefined> {
  if (
    !KIV.isAdminLoggedIn() ||
    !/^(search|availabilities|prescriptions)/.test(route) ||
    /\/(summary|deferred)/.test(route)
  )
    return undefined;
  if (route.startsWith("search") && asksPatientFirst(KIV)) return undefined;
  await findNamedPatient(KIV);
  return KIV.querystring.userid || /[/&]userid=([^&/]+)/.exec(decodeQuery(route))?.[1];
}

function Strip({ patient }: { patient: UserFields }) {
  return (
    <div className="qv-staff-booked-for">
      <span>{t("Kiv Booked For")}</span>
      <PatientLine name={fullName(patient).trim()} birthday={patient.birthday_formatted || patient.birthday} />
    </div>
  );
}

let isWatching = false;

/** Names the patient above the pages on which staff put an appointment together. */
export function nameBookedPatient(KIV: Kiv): void {
  if (isWatching) return;
  isWatching = true;
  let shown: string | undefined;
  const follow = async () => {
    // The router may hear of a change after this, and would still name the route before.
    const route = window.location.hash.slice(1);
    const userid = await bookedPatient(KIV, route).catch(() => undefined);
    if (userid === shown || route !== window.location.hash.slice(1)) return;
    shown = userid;
    place.reset();
    // The page's heading is read with the name, and waits for it.
    if (userid) place.el.append(onItsWay);
    const patient = userid && (await lookUpUser(KIV, userid));
    if (shown !== userid) return;
    if (patient) {
      place.show(kitView(KIV, <Strip patient={patient} />));
      return;
    }
    place.reset();
    shown = undefined;
  };
  window.addEventListener("hashchange", follow);
  KIV.vent.on("session:reset", follow);
  follow();
}
