import type { ReactNode } from "react";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { createKitView } from "../../kit/index.ts";
import type { AreaFields, InsuranceFields, TypologyFields } from "../../records/catalogue.ts";
import { getLatestBookingsQuery } from "../../records/latest-bookings.ts";
import { isReservationStartPast } from "../../records/reservation-status.ts";
import { fetchListWithLoadingMask, showPageLoadError } from "../../shell/page-loading.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { DoctorPage } from "./doctor/doctor-page.tsx";
import { type Doctor, getDoctorsOfPastAppointments, getFavouriteDoctors, getLocationTitle } from "./doctors.ts";
import type { FindDoctorApp } from "./index.ts";
import { Home } from "./lists/home.tsx";
import { AreasList, InsurancesList, ResourcesList, TypologiesList } from "./lists/lists.tsx";
import { RecentsResources, RecentsResourcesToContact } from "./lists/recent-doctors.tsx";
import "./find-doctor.css";

type ListRequestArguments<Entry> =
  Parameters<typeof fetchListWithLoadingMask<Entry>> extends [Kiv, ...infer Rest] ? Rest : never;

const showScreen = (KIV: Kiv, screen: ReactNode) =>
  KIV.mainTransitionRegion.show(createKitView(KIV, screen), "never ages");

/**
 * Shows the start page of the doctor search instead of a page that has no results or could not be loaded. Replaces the
 * history entry, otherwise the back button would lead to that page again.
 */
function redirectToDoctorSearch(KIV: Kiv): void {
  KIV.navigate("find_doctor", { replace: true });
  KIV.trigger("find_doctor:home");
}

function redirectToDoctorSearchWithAlert(KIV: Kiv, alert: Partial<AlertOptions> = {}): void {
  redirectToDoctorSearch(KIV);
  KIV.execute("KIV:alert", { type: alert.type ?? "warning", msg: alert.msg || t("No Results") });
}

/**
 * Shows the reason for a failed request in an alert. Empties `exception`, because `showPageLoadError` shows no alert
 * for `NO_RESPONSE_EXCEPTION`.
 */
const showLoadError = (KIV: Kiv, refusal: ResponseEnvelope) => showPageLoadError(KIV, { ...refusal, exception: "" });

const isRecordVisible = ({ isHiddenResource }: { [field: string]: unknown }) => empty(isHiddenResource);

export async function showDoctorSearch(KIV: Kiv, app: FindDoctorApp): Promise<void> {
  if (!app.resources) {
    const result = await fetchListWithLoadingMask(KIV, KIV.request("resource:entities:new"));
    if (!result) return;
    if ("errorResponse" in result) {
      showLoadError(KIV, result.errorResponse);
      return;
    }
    // Does not store an empty list, because it is probably a temporary error.
    if (result.items.length > 0) app.resources = result.items;
  }
  const doctors = app.resources ?? [];
  showScreen(KIV, <Home doctors={doctors} favourites={getFavouriteDoctors(KIV, doctors)} />);
}

/**
 * Fetches a list for the doctor search. If the platform responds with an error or does not respond, shows the start
 * page with the reason. Returns undefined if the request has failed or the user has left the page.
 */
async function fetchListOrRedirect<Entry>(
  KIV: Kiv,
  ...listRequest: ListRequestArguments<Entry>
): Promise<Entry[] | undefined> {
  const result = await fetchListWithLoadingMask(KIV, ...listRequest);
  if (result && "items" in result) return result.items;
  if (result) redirectToDoctorSearchWithAlert(KIV, { msg: result.errorResponse.msg });
  return undefined;
}

export async function showTypologies(KIV: Kiv): Promise<void> {
  const typologies = await fetchListOrRedirect<TypologyFields>(KIV, KIV.request("typology:entities:new"));
  if (typologies) showScreen(KIV, <TypologiesList typologies={typologies.filter(isRecordVisible)} />);
}

export async function showAreas(KIV: Kiv): Promise<void> {
  const areas = await fetchListOrRedirect<AreaFields>(KIV, KIV.request("area:entities:new"));
  if (areas?.length === 0) redirectToDoctorSearchWithAlert(KIV);
  else if (areas) {
    showScreen(KIV, <AreasList areas={areas.filter(({ tags }) => !String(tags ?? "").includes("isHiddenArea"))} />);
  }
}

export async function showInsurances(KIV: Kiv): Promise<void> {
  const insurances = (await fetchListOrRedirect<InsuranceFields>(KIV, KIV.request("insurance:entities:new")))?.filter(
    isRecordVisible,
  );
  if (insurances?.length === 0) redirectToDoctorSearchWithAlert(KIV);
  else if (insurances) showScreen(KIV, <InsurancesList insurances={insurances} />);
}

/**
 * Returns the name of the specialty, location or insurance whose doctors are listed. Returns undefined for a search by
 * name, if the request fails, or if the record no longer exists. Usually the response is in the cache.
 */
async function fetchListTitle(KIV: Kiv, [name, id]: [string, unknown]): Promise<string | undefined> {
  const lists = {
    typologyid: () => KIV.request("typology:entities:new"),
    areaid: () => KIV.request("area:entities:new"),
    insuranceid: () => KIV.request("insurance:entities:new"),
  };
  const records = lists[name as keyof typeof lists]?.();
  await records?.fetch(KIV, { background: true }).catch(() => undefined);
  const entry: Partial<TypologyFields & AreaFields & InsuranceFields> | undefined = records
    ?.toJSON()
    .find((record) => String(Reflect.get(record, name)) === String(id));
  return entry && (entry.typologyTitle || entry.insurance_title || getLocationTitle(entry));
}

/** Shows the doctors of one specialty, location or insurance, or with one name. */
export async function showResources(KIV: Kiv, ...criterion: [name: string, value: unknown]): Promise<void> {
  const route = KIV.getCurrentRoute();
  const titlePromise = fetchListTitle(KIV, criterion);
  const query = Object.fromEntries([criterion]);
  const doctors = await fetchListOrRedirect<Doctor>(KIV, KIV.request("resource:entities:new"), query);
  if (doctors?.length === 0) redirectToDoctorSearchWithAlert(KIV);
  if (!doctors?.length) return;
  const title = await titlePromise;
  if (KIV.getCurrentRoute() === route) showScreen(KIV, <ResourcesList title={title} doctors={doctors} />);
}

export async function showResource(KIV: Kiv, resourceid: unknown): Promise<void> {
  const query = { resourceid, include_schedules_info: 1 };
  const result = await fetchListWithLoadingMask<Doctor>(KIV, KIV.request("resource:entities:new"), query);
  if (!result) return;
  if ("errorResponse" in result) {
    showLoadError(KIV, result.errorResponse);
    return;
  }
  const [doctor] = result.items;
  // Returns to the start page, because the doctor of an old link may have left the clinic.
  if (!doctor) {
    redirectToDoctorSearchWithAlert(KIV, { msg: `${t("Kiv Doctor Missed")} ${t("Kiv Missed Then")}` });
    return;
  }
  KIV.TM.scrollTop();
  showScreen(KIV, <DoctorPage doctor={getFavouriteDoctors(KIV, [doctor])[0] ?? doctor} />);
}

/**
 * Shows the doctors of the patient's past appointments. "list" opens the pages of the doctors, "contact" offers to
 * write them an email.
 */
export async function showDoctorsOfPastAppointments(
  KIV: Kiv,
  app: FindDoctorApp,
  purpose: "list" | "contact",
): Promise<void> {
  if (!app.recentResources && KIV.isLoggedIn()) {
    const result = await fetchListWithLoadingMask(
      KIV,
      KIV.request("reservation:entities:new"),
      getLatestBookingsQuery(KIV),
    );
    if (!result) return;
    if ("errorResponse" in result) {
      showLoadError(KIV, result.errorResponse);
      return;
    }
    app.recentResources = getDoctorsOfPastAppointments(result.items, (lastAppointment) =>
      isReservationStartPast(KIV, lastAppointment),
    );
  }
  const Screen = purpose === "list" ? RecentsResources : RecentsResourcesToContact;
  showScreen(KIV, <Screen doctors={app.recentResources ?? []} />);
}
