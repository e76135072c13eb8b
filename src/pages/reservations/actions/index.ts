import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isUnacceptedOffer } from "../../../records/reservation-status.ts";
import { replace } from "./accept-offer.ts";
import type { ActionSection, AppointmentAction } from "./appointment-action.ts";
import { bookAgainAction } from "./book-again.ts";
import { calendar } from "./calendar.ts";
import { cancel } from "./cancel.tsx";
import { confirm } from "./confirm.tsx";
import { customLinkActions } from "./custom-links.tsx";
import { pay } from "./pay.ts";
import { receiptAction } from "./receipt.ts";
import { refuseOfferAction } from "./refuse-offer.tsx";
import { rescheduleAction } from "./reschedule.ts";
import { call } from "./video-call.ts";
import { walletAction } from "./wallet.ts";

/** The actions for a booked appointment. Within a section of the page, the buttons have this order. */
const appointmentActions: readonly AppointmentAction[] = [
  replace,
  calendar,
  walletAction,
  bookAgainAction,
  call,
  pay,
  confirm,
  rescheduleAction,
  cancel,
  ...customLinkActions,
  receiptAction,
];

/** The actions for an offered slot. The slot cannot be paid or added to a calendar before the patient accepts it. */
const offerActions = [replace, refuseOfferAction];

export const getSectionActions = (
  KIV: Kiv,
  reservation: ReservationFields,
  place: ActionSection,
): AppointmentAction[] =>
  (isUnacceptedOffer(reservation) ? offerActions : appointmentActions).filter(
    (action) => action.place === place && action.isShown(KIV, reservation),
  );
