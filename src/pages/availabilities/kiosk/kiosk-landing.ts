import { formatAppointmentDateTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { View, type ViewEvents } from "../../../framework/index.ts";
import { getAppointmentName } from "../../../records/appointment-name.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isAddressVisible } from "../../../records/reservation-notices.ts";
import { isOnlinePaymentBarred, isPayButtonVisible } from "../../../records/reservation-payment.ts";
import {
  getReservationStartDate,
  isOnSiteReservation,
  isPaymentReceived,
  isRemoteMeetingReservation,
  isReservationCancelled,
} from "../../../records/reservation-status.ts";
import { fetchBookingPaymentStatus, hasPendingPayment } from "../../../scheduling/booking-payment-status.ts";
import { savePaymentResultFromUrl } from "../../../services/payment-result.ts";
import { buildPaymentKey, deleteProviderAttempts } from "../../../services/pending-payments.ts";
import { scheduleKioskSessionEnd } from "../../../shell/end-kiosk-session.ts";
import { t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { sleep } from "../../../utilities/promises.ts";
import "./availabilities-kiosk.hbs";
import "./kiosk.css";

const POLL_INTERVAL_MS = 2000;
/** How long the patient can read this page before the kiosk session ends. */
const READING_TIME_MS = 10_000;

const openSearchPage = (KIV: Kiv) => KIV.changePage("search", null, { replace: true });

/**
 * Returns the texts of an appointment. The patient remembers or photographs them, because the kiosk has no list of
 * appointments.
 */
function getAppointmentTexts(KIV: Kiv, appointment: ReservationFields) {
  const { start_date, startTime, webTitle, areaTitle, address, city } = appointment;
  const locationParts = [webTitle || areaTitle, ...(isAddressVisible(KIV, appointment) ? [address, city] : [])];
  return {
    when: formatAppointmentDateTime(KIV, start_date ?? "", startTime),
    what: getAppointmentName(KIV, appointment),
    where: isOnSiteReservation(appointment)
      ? locationParts.filter(Boolean).join(", ")
      : isRemoteMeetingReservation(appointment) && t("Online"),
    isPaid: isPaymentReceived(appointment),
  };
}

class KioskEndPage extends View {
  override template = "availabilities-kiosk";
  private bookingStatus: Awaited<ReturnType<typeof fetchBookingPaymentStatus>> = {
    payment: "unknown",
    appointments: [],
  };

  constructor(
    private readonly KIV: Kiv,
    private readonly isRequest: boolean,
    private readonly ids: Id[],
    private readonly paidAppointmentId: Id | null | undefined,
    private readonly extendKioskSession: () => void,
  ) {
    super();
  }

  override events(): ViewEvents {
    return { "click .js-pay": (_, { dataset }) => this.openPayment(dataset.id ?? "") };
  }

  override data() {
    const { KIV } = this;
    const { payment, deadline, needsClinicApproval, appointments } = this.bookingStatus;
    const getStart = (appointment: ReservationFields) => getReservationStartDate(KIV, appointment).getTime();
    const remainingAppointments = appointments.filter((appointment) => !isReservationCancelled(appointment));
    const canPayFromHome = !KIV.isOneTimeUser() && !isOnlinePaymentBarred(KIV);
    return {
      visits: remainingAppointments
        .sort((a, b) => getStart(a) - getStart(b))
        .map((appointment) => ({ ...getAppointmentTexts(KIV, appointment), payable: this.getPayableId(appointment) })),
      isRequest: this.isRequest,
      isDone: payment === "paid" && !needsClinicApproval,
      isWarning: payment === "unpaid" || payment === "cancelled",
      title: {
        paid: t("Kiosk Reserved"),
        begun: t("Kiosk Payment Begun"),
        unpaid: t("Kiosk Unpaid"),
        cancelled: t(remainingAppointments.length > 0 ? "Kiosk Cancelled: in part" : "Kiosk Cancelled"),
        unknown: t("Kiosk Reserved"),
        closed: t("Kiosk Reserved"),
      }[payment],
      advice: [
        needsClinicApproval && t("Kiosk To Be Confirmed"),
        payment === "unpaid" && t(canPayFromHome ? "Kiosk Pay From Home" : "Kiosk Pay Without Account"),
        payment === "unpaid" && deadline && t("Kiosk Payment Deadline", [deadline]),
      ]
        .filter(Boolean)
        .join(" "),
    };
  }

  override onShow(): void {
    this.KIV.trigger("showBack", false);
    void this.pollBookingStatus();
  }

  /**
   * Returns the appointment's id if the patient can still pay, for example after cancelling the payment. Otherwise
   * returns undefined.
   */
  private getPayableId(appointment: ReservationFields): Id | undefined {
    const resid = appointment.resid ?? "";
    const isDue =
      ["unpaid", "cancelled"].includes(this.bookingStatus.payment) && isPayButtonVisible(this.KIV, appointment);
    return isDue && !hasPendingPayment(this.KIV, resid) ? resid : undefined;
  }

  private openPayment(id: Id): void {
    this.extendKioskSession();
    this.KIV.changePage("payment", `pay/${encodePathSegment(id)}`);
  }

  /**
   * Refreshes the page until the appointments are paid or cancelled, because the clinic may receive a payment while the
   * patient is reading.
   */
  private async pollBookingStatus(): Promise<void> {
    while (this.ids.length > 0 && !["paid", "cancelled"].includes(this.bookingStatus.payment)) {
      const shownData = JSON.stringify(this.data());
      const newStatus = await fetchBookingPaymentStatus(this.KIV, this.ids, this.paidAppointmentId);
      if (this.isDestroyed) return;
      // Opens the search, because the platform refuses the appointment after another user has signed in.
      if (newStatus.payment === "closed" && this.paidAppointmentId) {
        this.extendKioskSession();
        return openSearchPage(this.KIV);
      }
      // Keeps the previous status if the platform does not respond.
      if (newStatus.payment !== "unknown" || this.bookingStatus.payment === "unknown") this.bookingStatus = newStatus;
      if (JSON.stringify(this.data()) !== shownData) this.render();
      await sleep(POLL_INTERVAL_MS);
      if (this.isDestroyed) return;
    }
  }
}

interface KioskLandingOptions {
  /**
   * "request" after a request to the clinic, "payment" after a payment, "unpaid" after a cancelled one. Empty after a
   * booking.
   */
  done: string | null | undefined;
  /** Id of the appointment that was to be paid. */
  id: string | null | undefined;
}

/**
 * Returns the ids of all appointments that were booked together, even if only one of them was paid. Returns only the
 * given id if it belongs to another booking.
 */
function getBookedIds(KIV: Kiv, id: KioskLandingOptions["id"]): Id[] {
  const { resids = [] } = KIV.localStorage.get("last_availability_booked") ?? {};
  return !id || resids.some((resid) => String(resid) === id) ? resids : [id];
}

/** Shows the last page of a booking, payment or request at a kiosk. */
export function showKioskLanding(KIV: Kiv, { done, id }: KioskLandingOptions): void {
  KIV.TM.unblockLoading();
  if (KIV.isKioskKiv()) savePaymentResultFromUrl(KIV);
  // Opens the search unless a user is signed in at a kiosk. The URL may have been copied to another device, or the
  // payment provider may return after the session has ended.
  if (!KIV.isKioskKiv() || !KIV.isLoggedIn()) {
    openSearchPage(KIV);
    return;
  }
  // Deletes the saved payment attempt that ended on the payment provider's page, because the patient has cancelled or
  // postponed the payment.
  if (done === "unpaid" && id) deleteProviderAttempts(KIV, buildPaymentKey("reservation", id));
  const extendKioskSession = scheduleKioskSessionEnd(KIV, READING_TIME_MS);
  const isRequest = done === "request";
  const ids = isRequest ? [] : getBookedIds(KIV, id);
  KIV.mainRegion.show(new KioskEndPage(KIV, isRequest, ids, id, extendKioskSession), "never ages");
}
