import { usesNewerPage } from "../../../core/config/newer-pages.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { offerRetryIfPageIsMissing } from "../../../core/navigation/error-page.ts";
import { goBackToList } from "../../../core/navigation/return-route.ts";
import type { Id } from "../../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { appRouter } from "../../../framework/index.ts";
import type { Reservation } from "../../../records/reservation.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientId } from "../../../records/reservation-patient.ts";
import { fetchUncachedReservation } from "../../../records/reservation-requests.ts";
import { isPaymentStarted } from "../../../records/reservation-status.ts";
import { savePaymentResultFromUrl } from "../../../services/payment-result.ts";
import { buildPaymentKey, findPendingPayment } from "../../../services/pending-payments.ts";
import { showPageLoading } from "../../../shell/page-loading.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { parseQueryString } from "../../../utilities/query.ts";
import { mergeQuery } from "../classic/merge-query.ts";
import type { PatientsApp } from "../patients-app.ts";
import { PatientAppointmentView } from "./patient-appointment-view.ts";

export interface PatientAppointmentOptions {
  /** Query string of the console that the user came from. */
  querystring: string;
  id: Id;
}

/** Returns the appointment that was just booked or rescheduled on another page, if its id is the one in the route. */
function takeJustChangedReservation(KIV: Kiv, app: PatientsApp, id: Id): Reservation | undefined {
  const isJustBooked = !empty(KIV.localStorage.get("from_summary_reservation"));
  KIV.localStorage.unset("from_summary_reservation");
  const candidates = [isJustBooked ? app.lastReservationAdded : null, app.lastReservationModified];
  return candidates.find((reservation) => reservation && String(reservation.get("resid")) === String(id)) ?? undefined;
}

/**
 * Opens the console with the patient from the query string, or else with the appointment's patient. Users who may only
 * view have one list for all patients.
 */
function openConsole(KIV: Kiv, querystring: string, reservation: ReservationFields = {}): void {
  const queryUserid = parseQueryString(querystring).userid;
  const userid = empty(queryUserid) && !KIV.isViewerLoggedIn() ? getPatientId(KIV, reservation) : queryUserid;
  if (usesNewerPage(KIV, "patients")) KIV.trigger("patients:show", userid);
  else KIV.trigger("patients:old_show", empty(userid) ? querystring : mergeQuery(querystring, { userid }));
}

/**
 * Saves the payment result from the URL. Warns staff if they return from the payment provider's page and the payment is
 * missing.
 */
function savePaymentResultAndWarnStaff(KIV: Kiv, reservation: ReservationFields): void {
  const key = buildPaymentKey("reservation", reservation.resid ?? "");
  const isBackFromProvider = findPendingPayment(KIV, key)?.step === "provider" && !isPaymentStarted(reservation);
  savePaymentResultFromUrl(KIV, key);
  if (!isBackFromProvider) return;
  KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Patient Payment Not Received") });
}

/** Shows the appointment from the URL. Fetches it if it is not loaded yet. */
export async function showPatientAppointment(
  KIV: Kiv,
  app: PatientsApp,
  { querystring, id }: PatientAppointmentOptions,
): Promise<void> {
  const show = (reservation: Reservation) => {
    const goBack = () => goBackToList(KIV) || openConsole(KIV, querystring, reservation.attributes);
    const view = new PatientAppointmentView(KIV, app, reservation, goBack);
    KIV.mainRegion.show(view, (isLatest) => view.refresh(isLatest), true);
    savePaymentResultAndWarnStaff(KIV, reservation.attributes);
    return view;
  };
  const storedReservation = takeJustChangedReservation(KIV, app, id);
  const loadedReservation =
    app.reservations.find((reservation) => String(reservation.get("resid")) === String(id)) ?? storedReservation;
  if (loadedReservation) {
    await show(loadedReservation).refresh();
    return;
  }
  const isStillLoading = showPageLoading(KIV);
  const response = await fetchUncachedReservation(KIV, id, { preventThrowException: true });
  if (!isStillLoading()) return;
  if (response?.result === "OK" && response.return) {
    show(KIV.request("reservation:entity:new").set({ ...response.return, resid: id }));
  } else if (!response || response.exception === NO_RESPONSE_EXCEPTION) {
    offerRetryIfPageIsMissing(KIV);
  } else {
    appRouter.runWithRedirects(() => openConsole(KIV, querystring));
    KIV.execute("KIV:alert", { type: "danger", msg: t("Reservation Not Available") });
  }
}
