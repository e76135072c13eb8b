import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isOnlyOffered } from "../../../records/reservation-status.ts";
import type { ActionPlace, AppointmentAction } from "./action.ts";
import { bookAgain } from "./book-again.ts";
import { calendar } from "./calendar.ts";
import { call } from "./call.ts";
import { cancel } from "./cancel.tsx";
import { confirm } from "./confirm.tsx";
import { customLinks } from "./custom-links.tsx";
import { pay } from "./pay.ts";
import { receipt } from "./receipt.ts";
import { refuse } from "./refuse.tsx";
import { replace } from "./replace.ts";
import { reschedule } from "./reschedule.ts";
import { wallet } from "./wallet.ts";

/** Everything that a patient can do to an appointment, in the order of the page. */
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

/** A time that is only offered can be taken or refused: nobody pays for it, or puts it into a calendar. */
const forOffers = [replace, refuse];

/** What a block of the page offers for this appointment. */
export const actionsAt = (KIV: Kiv, reservation: ReservationFields, place: ActionPlace): AppointmentAction[] =>
  (isOnlyOffered(reservation) ? forOffers : appointmentActions).filter(
    (action) => action.place === place && action.isShown(KIV, reservation),
  );
