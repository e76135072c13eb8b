import type { Kiv } from "../core/kiv.ts";
import { Region } from "../framework/index.ts";
import { createKitView, UiButton, useKiv } from "../kit/index.ts";
import { getFullName, type UserFields } from "../records/user-fields.ts";
import { fetchUserInBackground } from "../records/user-requests.ts";
import { t } from "../translations/translator.ts";
import { decodeQuery } from "../utilities/query.ts";
import { replacePatientNumberInLink } from "./patient-id-of-link.ts";
import { PatientNameAndAge } from "./patient-name-and-age.tsx";
import { startWebsiteRequestSearch } from "./phone-calls.ts";
import { isPatientChosenFirst } from "./staff-permissions.ts";
import { findUnbookedWebsiteRequest, formatRequestOpenedAt, type WebsiteRequest } from "./website-request.ts";

const patientRegion = new Region("#visit-patient-region");
const loadingElement = document.createElement("span");
loadingElement.setAttribute("aria-busy", "true");

/**
 * Whether the page has a strip above it. The summary of a booking and the form of a deferred request have none, because
 * they show the patient and the website request themselves, and staff can change both there.
 */
const hasPatientStrip = (KIV: Kiv, route: string): boolean =>
  KIV.isAdminLoggedIn() && /^(search|availabilities|prescriptions)/.test(route) && !/\/(summary|deferred)/.test(route);

/**
 * Returns the id of the patient for whom staff search or book. Returns undefined if the page has no strip, or if the
 * search asks for the patient first. A patient in the URL's query applies to every search.
 */
async function findBookingPatientId(KIV: Kiv, route: string): Promise<string | undefined> {
  if (!hasPatientStrip(KIV, route) || (route.startsWith("search") && isPatientChosenFirst(KIV))) return undefined;
  await replacePatientNumberInLink(KIV);
  return KIV.querystring.userid || /[/&]userid=([^&/]+)/.exec(decodeQuery(route))?.[1];
}

function PatientStrip({ patient, request }: { patient: UserFields | undefined; request: WebsiteRequest | undefined }) {
  const KIV = useKiv();
  return (
    <div className="qv-staff-booked-for">
      {patient && (
        <>
          <span>{t("Kiv Booked For")}</span>
          <PatientNameAndAge
            name={getFullName(patient).trim()}
            birthday={patient.birthday_formatted || patient.birthday}
          />
        </>
      )}
      {request && (
        <span className="qv-staff-request">
          {t("Kiv Request Open", [formatRequestOpenedAt(KIV, request)])}{" "}
          <UiButton type="text" onClick={() => startWebsiteRequestSearch(KIV)}>
            {t("Kiv Request Book")}
          </UiButton>
        </span>
      )}
    </div>
  );
}

let isStripInitialized = false;

/**
 * Shows a strip above the pages of a booking by staff: the patient, and a request from the website that has not been
 * booked yet.
 */
export function initializePatientStrip(KIV: Kiv): void {
  if (isStripInitialized) return;
  isStripInitialized = true;
  let shownContent = "";
  const updateStrip = async () => {
    // Reads the URL, because the router may update the current route only later.
    const route = window.location.hash.slice(1);
    const userid = await findBookingPatientId(KIV, route).catch(() => undefined);
    const answersRequest = KIV.localStorage.has("callWebsiteRequest");
    const request = hasPatientStrip(KIV, route) && !answersRequest ? findUnbookedWebsiteRequest(KIV) : undefined;
    const content = `${userid ?? ""}${request ? " with a request" : ""}`;
    if (content === shownContent || route !== window.location.hash.slice(1)) return;
    shownContent = content;
    patientRegion.reset();
    // Marks the strip as loading. The focus moves to the page's heading only after the patient has been loaded, so that
    // screen readers announce the patient's name together with the heading.
    if (userid) patientRegion.el.append(loadingElement);
    const patient = userid ? await fetchUserInBackground(KIV, userid) : undefined;
    if (shownContent !== content) return;
    if (userid && !patient) shownContent = "";
    if (patient || request)
      patientRegion.show(createKitView(KIV, <PatientStrip patient={patient} request={request} />));
    else patientRegion.reset();
  };
  window.addEventListener("hashchange", updateStrip);
  KIV.vent.on("session:reset", updateStrip);
  // Updates the strip when the result of a booking arrives, because the strip only shows website requests that have not
  // been booked.
  KIV.on("change:state", updateStrip);
  updateStrip();
}
