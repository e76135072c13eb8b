import type { AppointmentAction } from "./action.ts";
import { bookAgain } from "./book-again.ts";
import { cancel } from "./cancel.ts";
import { confirm } from "./confirm.ts";
import { reschedule } from "./reschedule.ts";

/** Everything that a patient can do to an appointment, in the order of the page. */
export const appointmentActions: readonly AppointmentAction[] = [bookAgain, confirm, reschedule, cancel];
