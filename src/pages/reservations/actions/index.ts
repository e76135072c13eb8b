import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isUnacceptedOffer } from "../../../records/reservation-status.ts";
import { acceptOfferAction } from "./accept-offer.ts";
import type { ActionSection, AppointmentAction } from "./appointment-action.ts";
import { bookAgainAction } from "./book-again.ts";
import { calendarAction } from "./calendar.ts";
import { cancelAppointmentAction } from "./cancel.tsx";
import { confirmAttendanceAction } from "./confirm.tsx";
import { customLinkActions } from "./custom-links.tsx";
import { payAction } from "./pay.ts";
import { receiptAction } from "./receipt.ts";
import { refuseOfferAction } from "./refuse-offer.tsx";
import { rescheduleAction } from "./reschedule.ts";
import { videoCallAction } from "./video-call.ts";
import { walletAction } from "./wallet.ts";

/** The actions for a booked appointment. Within a section of the page, the buttons have this order. */
const appointmentActions: readonly AppointmentAction[] = [
  acceptOfferAction,
  calendarAction,
  walletAction,
  bookAgainAction,
  videoCallAction,
  payAction,
  confirmAttendanceAction,
  rescheduleAction,
  cancelAppointmentAction,
  ...customLinkActions,
  receiptAction,
];

/** The actions for an offered slot. The slot cannot be paid or added to a calendar before the patient accepts it. */
const offerActions = [acceptOfferAction, refuseOfferAction];

export const getSectionActions = (
  KIV: Kiv,
  reservation: ReservationFields,
  place: ActionSection,
): AppointmentAction[] =>
  (isUnacceptedOffer(reservation) ? offerActions : appointmentActions).filter(
    (action) => action.place === place && action.isShown(KIV, reservation),
  );
