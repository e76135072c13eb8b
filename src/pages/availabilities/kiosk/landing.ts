import type { Id } from "../../../core/envelope.ts";
import { formatAppointmentTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { visitName } from "../../../records/about-visit.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isAddressVisible } from "../../../records/reservation-notices.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import { readReservation } from "../../../records/reservation-requests.ts";
import {
  getReservationStartDate,
  isOnSiteReservation,
  isPaymentTaken,
  isRemoteMeetingReservation,
  isReservationCancelled,
  isReservationToApprove,
} from "../../../records/reservation-status.ts";
import { View, type ViewEvents } from "../../../screen/index.ts";
import { takeProviderEnd } from "../../../services/late-payment.ts";
import { callOffUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { makeRoomIn } from "../../../shell/next-on-kiosk.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { pause } from "../../../utilities/pending.ts";
import {
  findPrepaid,
  isPrepaidBegun,
  lookUpPrepaid,
  type PaymentOutcome,
  type Prepaid,
} from "../../../visit/prepaid.ts";
import "./availabilities-kiosk.hbs";
import "./kiosk.css";

const PAUSE = 2000;
/** Milliseconds to read this page, before the next person's turn. */
const READING = 10_000;

const beginSearch = (KIV: Kiv) => KIV.changePage("search", null, { replace: true });

/** What its patient takes along, in the head or in a photograph: there is no list to look it up in here. */
function visitTexts(KIV: Kiv, visit: ReservationFields) {
  const { start_date, startTime, webTitle, areaTitle, address, city } = visit;
  const place = [webTitle || areaTitle, ...(isAddressVisible(KIV, visit) ? [address, city] : [])];
  return {
    when: formatAppointmentTime(KIV, start_date ?? "", startTime),
    what: visitName(KIV, visit),
    where: isOnSiteReservation(visit)
      ? place.filter(Boolean).join(", ")
      : isRemoteMeetingReservation(visit) && t("Online"),
    isPaid: isPaymentTaken(visit),
  };
}

class KioskLanding extends View {
  override template = "availabilities-kiosk";
  private visits: ReservationFields[] = [];
  private payment: PaymentOutcome;
  private deadline: string | undefined;

  constructor(
    private readonly KIV: Kiv,
    private readonly isRequest: boolean,
    private readonly prepaid: Prepaid | undefined,
    private readonly ids: Id[],
    private readonly keepTurn: () => void,
  ) {
    super();
    this.payment = prepaid ? "unknown" : "paid";
    this.deadline = prepaid?.deadline;
  }

  override events(): ViewEvents {
    return { "click .js-pay": (_, { dataset }) => this.payNow(dataset.id ?? "") };
  }

  override data() {
    const booked = this.KIV.localStorage.get("last_reservation_added");
    const isToConfirm = !this.prepaid && booked !== undefined && isReservationToApprove(booked);
    // Whoever has just paid is not told to, however long the clinic's answer takes.
    const isBegun = this.payment === "unknown" && this.prepaid && isPrepaidBegun(this.KIV, this.prepaid.ids);
    const payment = isBegun ? "begun" : this.payment;
    const isOpen = payment === "unpaid" || payment === "unknown";
    return {
      visits: this.visits.map((visit) => ({ ...visitTexts(this.KIV, visit), payable: this.payable(visit) })),
      isRequest: this.isRequest,
      isDone: this.payment === "paid" && !isToConfirm,
      isWarning: this.payment === "unpaid" || this.payment === "cancelled",
      title: {
        paid: t("Kiosk Reserved"),
        begun: t("Kiosk Payment Begun"),
        unpaid: t("Kiosk Unpaid"),
        cancelled: t("Kiosk Cancelled"),
        unknown: t("Kiosk Reserved"),
        closed: "",
      }[payment],
      advice: [
        isToConfirm && t("Kiosk To Be Confirmed"),
        this.payment === "unpaid" && t(this.KIV.isOneTimeUser() ? "Kiosk Pay Without Account" : "Kiosk Pay From Home"),
        isOpen && this.deadline && t("Kiosk Payment Deadline", [this.deadline]),
      ]
        .filter(Boolean)
        .join(" "),
    };
  }

  override onShow(): void {
    this.KIV.trigger("showBack", false);
    void (this.prepaid ? this.followPayment() : this.showVisits());
  }

  /** Whoever has called a payment off may try again, as long as it is still their turn. */
  private payable(visit: ReservationFields): Id | undefined {
    const isDue = this.payment === "unpaid" && isPayButtonVisible(this.KIV, visit);
    return isDue ? this.prepaid?.ids.find((id) => String(id) === String(visit.resid)) : undefined;
  }

  private payNow(id: Id): void {
    this.keepTurn();
    this.KIV.changePage("payment", `pay/${pathSegment(id)}`);
  }

  private async showVisits(): Promise<void> {
    const answers = await Promise.all(this.ids.map((id) => readReservation(this.KIV, id)));
    const found = answers.flatMap((answer) => (answer?.result === "OK" ? (answer.return ?? []) : []));
    if (this.isDestroyed || found.length === 0) return;
    const startOf = (visit: ReservationFields) => getReservationStartDate(this.KIV, visit).getTime();
    this.visits = found.filter((visit) => !isReservationCancelled(visit)).sort((a, b) => startOf(a) - startOf(b));
    this.render();
  }

  /** The patient may have put the payment off, and the clinic may hear of a payment while they read. */
  private async followPayment(): Promise<void> {
    while (this.prepaid && !this.isDestroyed && this.payment !== "paid" && this.payment !== "cancelled") {
      const { payment: now, deadline } = await lookUpPrepaid(this.KIV, this.prepaid);
      if (this.isDestroyed) return;
      if (now === "closed") {
        this.keepTurn();
        return beginSearch(this.KIV);
      }
      if (now !== this.payment) {
        this.payment = now;
        if (now === "paid" || now === "begun") this.KIV.localStorage.unset("openVisits");
        this.deadline = deadline ?? this.deadline;
        this.render();
        await this.showVisits();
      }
      await pause(PAUSE);
    }
  }
}

interface KioskEnd {
  /** "request" to the clinic, "payment", or "unpaid" when that was called off; nothing after a booking. */
  done: string | null | undefined;
  /** The appointment that was to be paid. */
  id: string | null | undefined;
}

/** What the device knows of this booking holds for its own appointments only. */
function prepaidBy(KIV: Kiv, id: KioskEnd["id"]): Prepaid | undefined {
  const booked = findPrepaid(KIV);
  if (!id) return booked;
  const isBooked = booked?.ids.some((one) => String(one) === id);
  return { ids: [id], isChosen: true, ...(isBooked && { deadline: booked?.deadline }) };
}

/** All that was booked together, also where one of them was paid. */
function bookedHere(KIV: Kiv, id: KioskEnd["id"]): Id[] {
  const { resids = [] } = KIV.localStorage.get("last_availability_booked") ?? {};
  return !id || resids.some((one) => String(one) === id) ? resids : [id];
}

/** The last page of a booking, of a payment or of a request to the clinic, where one person after another stands. */
export function showKioskLanding(KIV: Kiv, { done, id }: KioskEnd): void {
  KIV.TM.unblockLoading();
  if (KIV.isKioskKiv()) takeProviderEnd(KIV);
  // A copied address tells nobody on a device of their own that something is booked, and signs nobody out there. At a
  // kiosk the provider may lead back when the next person stands there.
  if (!KIV.isKioskKiv() || !KIV.isLoggedIn()) {
    beginSearch(KIV);
    return;
  }
  // Called off at the provider's, or put off.
  if (done === "unpaid" && id) callOffUnderWay(KIV, paymentKey("reservation", id));
  const keepTurn = makeRoomIn(KIV, READING);
  const isRequest = done === "request";
  const [prepaid, ids] = isRequest ? [undefined, []] : [prepaidBy(KIV, id), bookedHere(KIV, id)];
  KIV.mainRegion.show(new KioskLanding(KIV, isRequest, prepaid, ids, keepTurn), "never ages");
}
