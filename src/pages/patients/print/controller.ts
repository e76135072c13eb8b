/*
 * Opens the page of one appointment from its id in the address. An appointment that the app
 * already holds is shown at once and then refreshed, and any other is first read from the
 * platform. Both ways end in the same inner `show`, which builds the view, gives it its way back
 * and reports a payment that was called off. If the reading fails, the user is offered another try
 * or led back to the list, depending on the kind of failure.
 */
import { usesNewerPage } from "../../../core/config/front-ends.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { offerAnotherTry } from "../../../core/navigation/page-problem.ts";
import { goBackToList } from "../../../core/navigation/way-back.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import type { Reservation } from "../../../records/reservation.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { patientOf } from "../../../records/reservation-patient.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import { isPaymentKnown } from "../../../records/reservation-status.ts";
import { history } from "../../../screen/index.ts";
import { takeProviderEnd } from "../../../services/late-payment.ts";
import { findUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { waitForPage } from "../../../shell/waiting.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { parseQueryString } from "../../../utilities/query.ts";
import { changedQuery } from "../classic/query.ts";
import type { PatientsApp } from "../module.ts";
import { PrintView } from "./view.ts";

export interface PrintOptions {
  /** What the console's list was asked for. */
  querystring: string;
  id: Id;
}

/** Another page may have handed over an appointment; only the one that the route names is shown. */
function handedOver(KIV: Kiv, app: PatientsApp, id: Id): Reservation | undefined {
  // The flag is removed as soon as it is read, so the appointment added last is considered for one
  // opening only. The one modified last needs no flag.
  const isBooked = !empty(KIV.localStorage.get("from_summary_reservation"));
  KIV.localStorage.unset("from_summary_reservation");
  const found = [isBooked ? app.lastReservationAdded : null, app.lastReservationModified];
  // Ids are compared as text, because the id from the route and the one in the record may differ
  // in type: 42 and "42" must match.
  return found.find((one) => one && String(one.get("resid")) === String(id)) ?? undefined;
}

/** With the patient whom the address names, or else whose appointment it is. Who only looks has a list of all. */
function openConsole(KIV: Kiv, querystring: string, reservation: ReservationFields = {}): void {
  const named = parseQueryString(querystring).userid;
  // A patient named in the address wins. Only without one, and only if no viewer is logged in, is
  // the patient taken from the reservation.
  const userid = empty(named) && !KIV.isViewerLoggedIn() ? patientOf(KIV, reservation) : named;
  if (usesNewerPage(KIV, "patients")) KIV.trigger("patients:show", userid);
  else KIV.trigger("patients:old_show", empty(userid) ? querystring : changedQuery(querystring, { userid }));
}

/** The provider's page leads back here when staff have called the payment off there. */
function tellUnpaid(KIV: Kiv, reservation: ReservationFields): void {
  const key = paymentKey("reservation", reservation.resid ?? "");
  // Has to be worked out before `takeProviderEnd` is called with the same key, so that it sees the
  // payment's entry as it was on arrival.
  const isBack = findUnderWay(KIV, key)?.by === "provider" && !isPaymentKnown(reservation);
  takeProviderEnd(KIV, key);
  if (!isBack) return;
  KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Patient Payment Not Received") });
}

/** Shows the appointment that the address names, whichever list the device has. */
export async function showPrintPage(KIV: Kiv, app: PatientsApp, { querystring, id }: PrintOptions): Promise<void> {
  const show = (reservation: Reservation) => {
    // The console is opened only if `goBackToList` returns a falsy value.
    const goBack = () => goBackToList(KIV) || openConsole(KIV, querystring, reservation.attributes);
    const view = new PrintView(KIV, app, reservation, goBack);
    KIV.mainRegion.show(view, (isLatest) => view.refresh(isLatest), true);
    tellUnpaid(KIV, reservation.attributes);
    return view;
  };
  // Called even when the list below has the appointment, because the call also clears the stored
  // flag. If it ran only as a fallback, the flag could outlive this opening and affect a later
  // one.
  const given = handedOver(KIV, app, id);
  // The list's record is preferred to the one handed over.
  const known = app.reservations.find((one) => String(one.get("resid")) === String(id)) ?? given;
  if (known) {
    await show(known).refresh();
    return;
  }
  // After the request, `isWaiting` tells whether this page is still wanted. If not, the answer is
  // dropped without showing a page or an alert.
  const isWaiting = waitForPage(KIV);
  const answer = await readReservation(KIV, id, { preventThrowException: true });
  if (!isWaiting()) return;
  if (answer?.result === "OK" && answer.return) {
    // The id from the route is set last, so it wins over a `resid` in the answer, and the record
    // has one even if the answer leaves it out.
    show(KIV.request("reservation:entity:new").set({ ...answer.return, resid: id }));
  } else if (!answer || answer.exception === NO_ANSWER) {
    offerAnotherTry(KIV);
  } else {
    // The platform did answer here but gave no appointment, so the user is led to the console and
    // told. A missing answer is handled above, where a repeat may help.
    history.leadOn(() => openConsole(KIV, querystring));
    KIV.execute("KIV:alert", { type: "danger", msg: t("Reservation Not Available") });
  }
}
