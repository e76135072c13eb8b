import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isUnacceptedOffer } from "../../../records/reservation-status.ts";
import { replace } from "./accept-offer.ts";
import type { ActionBlock, AppointmentAction } from "./appointment-action.ts";
import { bookAgain } from "./book-again.ts";
import { calendar } from "./calendar.ts";
import { cancel } from "./cancel.tsx";
import { confirm } from "./confirm.tsx";
import { customLinks } from "./custom-links.tsx";
import { pay } from "./pay.ts";
import { receipt } from "./receipt.ts";
import { refuse } from "./refuse-offer.tsx";
import { reschedule } from "./reschedule.ts";
import { call } from "./video-call.ts";
import { wallet } from "./wallet.ts";

/** All actions of an appointment, in the order of the page. */
const appointmentActions: readonly AppointmentAction[] = [
  replace,
  calendar,
  wallet,
  bookAgain,
  call,
  pay,
  confirm,
  reschedule,
  cancel,
  ...customLinks,
  receipt,
];

/** The actions for an offered slot. It cannot be paid or added to a calendar before the patient accepts it. */
const offerActions = [replace, refuse];

/** Returns the actions that one block of the page shows for this appointment. */
export const getBlockActions = (KIV: Kiv, reservation: ReservationFields, place: ActionBlock): AppointmentAction[] =>
  (isUnacceptedOffer(reservation) ? offerActions : appointmentActions).filter(
    (action) => action.place === place && action.isShown(KIV, reservation),
  );
