import type { AppointmentAction } from "./action.ts";
import { bookAgain } from "./book-again.ts";
import { calendar } from "./calendar.ts";
import { call } from "./call.ts";
import { cancel } from "./cancel.tsx";
import { confirm } from "./confirm.ts";
import { customLinks } from "./custom-links.tsx";
import { pay } from "./pay.ts";
import { receipt } from "./receipt.ts";
import { reschedule } from "./reschedule.ts";
import { wallet } from "./wallet.ts";

/** Everything that a patient can do to an appointment, in the order of the page. */
export const appointmentActions: readonly AppointmentAction[] = [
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
