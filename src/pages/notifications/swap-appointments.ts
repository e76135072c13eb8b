/*
 * Exchanges the patient's appointment for an offered earlier one and reports whether the offer
 * remains open. swapAppointments hands the request to submitChange, together with a check that
 * reads both appointments from the platform to find out whether the swap has taken place. A
 * successful swap opens the new appointment, and other results reach the patient as an alert.
 */
import type { Kiv } from "../../core/kiv.ts";
import { type ChangeKind, submitChange } from "../../core/page/change-tracker.ts";
import { createPageLeftCheck } from "../../core/page/page-left-check.ts";
import type { Id } from "../../core/platform-data.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../core/requests/requests.ts";
import { getAppointmentSubjectKey } from "../../records/appointment-subject.ts";
import { fetchUncachedReservations } from "../../records/reservation-requests.ts";
import { isReservationActive, isReservationCancelled } from "../../records/reservation-status.ts";
import { t } from "../../translations/translator.ts";

export interface AppointmentSwap {
  /** The earlier appointment that the clinic offers. */
  resid: Id;
  /** The patient's current appointment, which is cancelled in exchange. */
  replaceable_resid: Id;
}

export const swapChange: ChangeKind<AppointmentSwap> = {
  name: "swapChange",
  invalidates: "appointments",
  async check(KIV, { resid, replaceable_resid }) {
    const [offeredResponse, replacedResponse] = await fetchUncachedReservations(KIV, [resid, replaceable_resid]);
    // Both reservations must be readable. Returning undefined means that the result is unknown,
    // which differs from isMade being false.
    if (
      offeredResponse?.result !== "OK" ||
      replacedResponse?.result !== "OK" ||
      !offeredResponse.return ||
      !replacedResponse.return
    )
      return undefined;
    // The offered slot can be active before the swap, so the old appointment must be cancelled as
    // well. If both are active, the swap has not been made.
    return { isMade: isReservationActive(offeredResponse.return) && isReservationCancelled(replacedResponse.return) };
  },
  getAlert: (_KIV, _data, { state, response }) =>
    state === "refused" ? { msg: `${response?.msg ?? ""}<br/>${t("Wait Swap Fail")}` } : {},
};

/**
 * Replaces the patient's appointment with the offered earlier one. Returns false if the platform has refused this,
 * because the offer is then no longer valid.
 */
export async function swapAppointments(KIV: Kiv, data: AppointmentSwap): Promise<boolean> {
  // Created before the request, so that it refers to the page on which the patient accepted the
  // offer.
  const hasLeftPage = createPageLeftCheck();
  KIV.TM.blockLoading();
  const { state, response } = await submitChange(KIV, swapChange, {
    subject: getAppointmentSubjectKey(data.resid),
    subjectName: t("Wait Swap About"),
    data,
    send: (requestContext) =>
      KIV.ajaxRest({
        fetch_fn: "replace_reservation",
        ajax: { options: { method: "GET" }, data: { ...data } },
        ...ALWAYS_SETTLE_OPTIONS,
        requestContext,
      }),
    show({ state, response }, alert, requestContext) {
      // Falls back to the offered id if there is no id in a response, for example when a check has
      // discovered the swap.
      if (state === "made")
        KIV.goToPrintReservation((response?.return as Id | undefined) || data.resid, undefined, alert);
      else requestContext.notify(alert);
    },
  });
  if (!hasLeftPage()) KIV.TM.unblockLoading();
  // A refused state without a response does not end the offer.
  return state !== "refused" || !response;
}
