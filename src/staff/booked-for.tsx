import type { Kiv } from "../core/kiv.ts";
import { kitView, UiButton, useKiv } from "../kit/index.ts";
import { t } from "../phrases/translator.ts";
import { fullName, type UserFields } from "../records/user-fields.ts";
import { lookUpUser } from "../records/user-requests.ts";
import { Region } from "../screen/index.ts";
import { decodeQuery } from "../utilities/query.ts";
import { bookRequest } from "./calls.ts";
import { type LinkedRequest, timeOfOpening, waitingRequest } from "./linked-request.ts";
import { findNamedPatient } from "./named-patient.ts";
import { PatientLine } from "./patient-line.tsx";
import { asksPatientFirst } from "./rights.ts";

const place = new Region("#visit-patient-region");
const onItsWay = document.createElement("span");
onItsWay.setAttribute("aria-busy", "true");

/** A booking and a request say themselves for whom they are and what they answer, and let staff change both. */
const hasStrip = (KIV: Kiv, route: string): boolean =>
  KIV.isAdminLoggedIn() && /^(search|availabilities|prescriptions)/.test(route) && !/\/(summary|deferred)/.test(route);

/**
 * For whom the route's search, prescription or free times are, unless the search itself asks for the patient first. Whom the
 * page's address names counts for every search.
 */
async function bookedPatient(KIV: Kiv, route: string): Promise<string | undefined> {
  if (!hasStrip(KIV, route) || (route.startsWith("search") && asksPatientFirst(KIV))) return undefined;
  await findNamedPatient(KIV);
  return KIV.querystring.userid || /[/&]userid=([^&/]+)/.exec(decodeQuery(route))?.[1];
}

function Strip({ patient, request }: { patient: UserFields | undefined; request: LinkedRequest | undefined }) {
  const KIV = useKiv();
  return (
    <div className="qv-staff-booked-for">
      {patient && (
        <>
          <span>{t("Kiv Booked For")}</span>
          <PatientLine name={fullName(patient).trim()} birthday={patient.birthday_formatted || patient.birthday} />
        </>
      )}
      {request && (
        <span className="qv-staff-request">
          {t("Kiv Request Open", [timeOfOpening(KIV, request)])}{" "}
          <UiButton type="text" onClick={() => bookRequest(KIV)}>
            {t("Kiv Request Book")}
          </UiButton>
        </span>
      )}
    </div>
  );
}

let isWatching = false;

/** Above the pages on which staff put an appointment together: for whom it is, and that a request is still waiting. */
export function nameBookedPatient(KIV: Kiv): void {
  if (isWatching) return;
  isWatching = true;
  let shown = "";
  const follow = async () => {
    // The router may hear of a change after this, and would still name the route before.
    const route = window.location.hash.slice(1);
    const userid = await bookedPatient(KIV, route).catch(() => undefined);
    const isForRequest = KIV.localStorage.has("requestOfCall");
    const request = hasStrip(KIV, route) && !isForRequest ? waitingRequest(KIV) : undefined;
    const strip = `${userid ?? ""}${request ? " with a request" : ""}`;
    if (strip === shown || route !== window.location.hash.slice(1)) return;
    shown = strip;
    place.reset();
    // The page's heading is read with the name, and waits for it.
    if (userid) place.el.append(onItsWay);
    const patient = userid ? await lookUpUser(KIV, userid) : undefined;
    if (shown !== strip) return;
    if (userid && !patient) shown = "";
    if (patient || request) place.show(kitView(KIV, <Strip patient={patient} request={request} />));
    else place.reset();
  };
  window.addEventListener("hashchange", follow);
  KIV.vent.on("session:reset", follow);
  // An earlier caller's booking may have answered the request only now, or not.
  KIV.on("change:state", follow);
  follow();
}
