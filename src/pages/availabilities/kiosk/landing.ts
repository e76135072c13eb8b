import type { Id } from "../../../core/envelope.ts";
import { formatAppointmentTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { visitName } from "../../../records/about-visit.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isAddressVisible } from "../../../records/reservation-notices.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import {
  getReservationStartDate,
  isOnSiteReservation,
  isPaymentTaken,
  isRemoteMeetingReservation,
  isReservationCancelled,
} from "../../../records/reservation-status.ts";
import { View, type ViewEvents } from "../../../screen/index.ts";
import { takeProviderEnd } from "../../../services/late-payment.ts";
import { callOffUnderWay, paymentKey } from "../../../services/payments-under-way.ts";
import { makeRoomIn } from "../../../shell/next-on-kiosk.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { pause } from "../../../utilities/pending.ts";
import { isPaymentBegun, lookUpBooked } from "../../../visit/prepaid.ts";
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
  private now: Awaited<ReturnType<typeof lookUpBooked>> = { payment: "unknown", visits: [] };

  /** `paid`: the appointment whose payment has led here. */
  constructor(
    private readonly KIV: Kiv,
    private readonly isRequest: boolean,
    private readonly ids: Id[],
    private readonly paid: Id | null | undefined,
    private readonly keepTurn: () => void,
  ) {
    super();
  }

  override events(): ViewEvents {
    return { "click .js-pay": (_, { dataset }) => this.payNow(dataset.id ?? "") };
  }

  override data() {
    const { KIV } = this;
    const { payment, deadline, isToConfirm, visits } = this.now;
    const startOf = (visit: ReservationFields) => getReservationStartDate(KIV, visit).getTime();
    return {
      visits: visits
        .filter((visit) => !isReservationCancelled(visit))
        .sort((a, b) => startOf(a) - startOf(b))
        .map((visit) => ({ ...visitTexts(KIV, visit), payable: this.payable(visit) })),
      isRequest: this.isRequest,
      isDone: payment === "paid" && !isToConfirm,
      isWarning: payment === "unpaid" || payment === "cancelled",
      title: {
        paid: t("Kiosk Reserved"),
        begun: t("Kiosk Payment Begun"),
        unpaid: t("Kiosk Unpaid"),
        cancelled: t("Kiosk Cancelled"),
        unknown: t("Kiosk Reserved"),
        closed: t("Kiosk Reserved"),
      }[payment],
      advice: [
        isToConfirm && t("Kiosk To Be Confirmed"),
        payment === "unpaid" && t(KIV.isOneTimeUser() ? "Kiosk Pay Without Account" : "Kiosk Pay From Home"),
        payment === "unpaid" && deadline && t("Kiosk Payment Deadline", [deadline]),
      ]
        .filter(Boolean)
        .join(" "),
    };
  }

  override onShow(): void {
    this.KIV.trigger("showBack", false);
    void this.follow();
  }

  /** Whoever has called a payment off may try again, as long as it is still their turn. */
  private payable(visit: ReservationFields): Id | undefined {
    const resid = visit.resid ?? "";
    const isDue = this.now.payment === "unpaid" && isPayButtonVisible(this.KIV, visit);
    return isDue && !isPaymentBegun(this.KIV, resid) ? resid : undefined;
  }

  private payNow(id: Id): void {
    this.keepTurn();
    this.KIV.changePage("payment", `pay/${pathSegment(id)}`);
  }

  /** The patient may have put a payment off, and the clinic may hear of one while they read. */
  private async follow(): Promise<void> {
    while (this.ids.length > 0 && !["paid", "cancelled"].includes(this.now.payment)) {
      const shown = JSON.stringify(this.data());
      const now = await lookUpBooked(this.KIV, this.ids, this.paid);
      if (this.isDestroyed) return;
      // Somebody else is signed in by now.
      if (now.payment === "closed" && this.paid) {
        this.keepTurn();
        return beginSearch(this.KIV);
      }
      // What was read before still holds where the platform does not answer.
      if (now.payment !== "unknown" || this.now.payment === "unknown") this.now = now;
      if (JSON.stringify(this.data()) !== shown) this.render();
      await pause(PAUSE);
      if (this.isDestroyed) return;
    }
  }
}

interface KioskEnd {
  /** "request" to the clinic, "payment", or "unpaid" when that was called off; nothing after a booking. */
  done: string | null | undefined;
  /** The appointment that was to be paid. */
  id: string | null | undefined;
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
  const ids = isRequest ? [] : bookedHere(KIV, id);
  KIV.mainRegion.show(new KioskLanding(KIV, isRequest, ids, id, keepTurn), "never ages");
}
