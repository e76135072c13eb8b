import { usesNewerPage } from "../../../core/config/front-ends.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { goBackToList } from "../../../core/navigation/way-back.ts";
import { t } from "../../../phrases/translator.ts";
import type { Reservation } from "../../../records/reservation.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { patientOf } from "../../../records/reservation-patient.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import { isPaymentKnown } from "../../../records/reservation-status.ts";
import { history } from "../../../screen/index.ts";
import { takeProviderEnd } from "../../../services/late-payment.ts";
import { findUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { parseQueryString } from "../../../utilities/query.ts";
import { changedQuery } from "../classic/query.ts";
import type { PatientsApp } from "../module.ts";
import { PrintView } from "./view.ts";

export interface PrintOptions {
  /** What the console's list was asked for. */
  querystring: string;
  id: Id;
  userid?: Id | null;
}

/** The appointment that each run of the page has sent the console for, which must not send back for ever. */
const awaited = new WeakMap<object, Id>();

/** Another page may have handed over an appointment; only the one that the route names is shown. */
function handedOver(KIV: Kiv, app: PatientsApp, id: Id): Reservation | undefined {
  const isBooked = !empty(KIV.localStorage.get("from_summary_reservation"));
  KIV.localStorage.unset("from_summary_reservation");
  const found = [isBooked ? app.lastReservationAdded : null, app.lastReservationModified];
  return found.find((one) => one && String(one.get("resid")) === String(id)) ?? undefined;
}

function openConsole(KIV: Kiv, querystring: string, userid: Id | null | undefined): void {
  if (usesNewerPage(KIV, "patients")) KIV.trigger("patients:show", userid);
  else KIV.trigger("patients:old_show", querystring);
}

/** The provider's page leads back here when staff have called the payment off there. */
function tellUnpaid(KIV: Kiv, reservation: ReservationFields): void {
  const key = paymentKey("reservation", reservation.resid ?? "");
  const isBack = findUnderWay(KIV, key)?.by === "provider" && !isPaymentKnown(reservation);
  takeProviderEnd(KIV, key);
  if (!isBack) return;
  KIV.execute("KIV:alert", { type: "warning", msg: t("Kiv Patient Payment Not Received") });
}

/** Whose appointment it is, where a link names nothing else; the console lists one patient's only. */
async function findPatient(KIV: Kiv, id: Id): Promise<Id | "left" | undefined> {
  const route = KIV.getCurrentRoute();
  KIV.TM.blockLoading();
  const answer = await readReservation(KIV, id);
  KIV.TM.unblockLoading();
  if (KIV.getCurrentRoute() !== route || !KIV.isLoggedIn()) return "left";
  return (answer?.return && patientOf(KIV, answer.return)) ?? undefined;
}

export function showPrintPage(KIV: Kiv, app: PatientsApp, { querystring, id, userid }: PrintOptions): void {
  const filter = app.loadSearchObject(parseQueryString(querystring));
  const isListStale = app.reservations.isEmpty() || filter.hasChanged();
  const lacksPast = empty(filter.get("pastRes"));
  const given = handedOver(KIV, app, id);
  const reservation =
    (isListStale ? given : undefined) ?? app.reservations.find((one) => String(one.get("resid")) === String(id));

  const showConsole = () => openConsole(KIV, querystring, userid);
  const tellMissing = () => KIV.execute("KIV:alert", { type: "danger", msg: t("Reservation Not Available") });
  if (reservation) {
    awaited.delete(app.searchObject);
    app.selectedReservationId = null;
    const view = new PrintView(KIV, app, reservation, () => goBackToList(KIV) || showConsole());
    KIV.mainRegion.show(view, (isLatest) => view.refresh(isLatest), true);
    tellUnpaid(KIV, reservation.attributes);
  } else if (empty(filter.get("userid")) && KIV.isAdminLoggedIn() && !KIV.isViewerLoggedIn()) {
    findPatient(KIV, id).then((patient) => {
      if (patient === "left") return;
      if (patient) app.selectedReservationId = id;
      const query = patient ? changedQuery(querystring, { userid: patient }) : querystring;
      history.leadOn(() => openConsole(KIV, query, patient));
      if (!patient) tellMissing();
    });
  } else if ((isListStale || lacksPast) && awaited.get(app.searchObject) !== id) {
    awaited.set(app.searchObject, id);
    app.selectedReservationId = id;
    showConsole();
  } else {
    awaited.delete(app.searchObject);
    app.selectedReservationId = null;
    tellMissing();
  }
}
