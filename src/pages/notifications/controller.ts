/*
 * Loads the user's messages, checks the swap offers in them against the current reservations and
 * draws the list. Fresh messages go through the same drawing step again, so each redraw creates a
 * new view with its own swap handler.
 */
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import {
  filterMessagesByChannel,
  getUserMessages,
  noteReadNotifications,
  type UserMessage,
} from "../../records/messages.ts";
import { readReservation } from "../../records/reservation-requests.ts";
import { isReservationActive, isReservationStartPast } from "../../records/reservation-status.ts";
import { swapTerms } from "../../records/swap-terms.ts";
import { keepFresh } from "../../shell/keep-fresh.ts";
import { tellMissingPage, waitForPage } from "../../shell/waiting.ts";
import { empty } from "../../utilities/emptiness.ts";
import { swapAppointments } from "./swap.ts";
import { Notifications, type OfferMessage } from "./view.ts";

/** A message does not say when the earlier time begins that it offers, nor whether somebody else has it by now. */
async function withoutOldOffer(KIV: Kiv, message: UserMessage): Promise<OfferMessage> {
  const { reservationid, waiting_reservationid } = message;
  if (empty(waiting_reservationid) || !reservationid) return message;
  // The order matters, because the results are destructured as the offered reservation first and
  // the user's later one second.
  const both = [reservationid, waiting_reservationid as Id].map((id) => readReservation(KIV, id));
  const [offered, later] = (await Promise.all(both)).map((answer) => answer?.return);
  // If the offered reservation could not be read, this is falsy, and the message keeps its offer
  // but has no terms.
  const isOver = offered && (!isReservationActive(offered) || isReservationStartPast(KIV, offered));
  return isOver
    ? { ...message, waiting_reservationid: "" }
    : { ...message, terms: offered && swapTerms(KIV, offered, later) };
}

async function readMessages(KIV: Kiv, isAgain = false): Promise<OfferMessage[]> {
  // One rejected read of a reservation rejects the whole list, because `Promise.all` waits for
  // every message.
  const messages = await getUserMessages(KIV, KIV.getLoggedUserId() ?? "", isAgain);
  return Promise.all(messages.map((message) => withoutOldOffer(KIV, message)));
}

function drawMessages(KIV: Kiv, messages: OfferMessage[]): void {
  // Counts push messages only, although the view also lists those sent by SMS.
  noteReadNotifications(KIV, filterMessagesByChannel(messages, "push").length);
  const view = new Notifications(KIV, filterMessagesByChannel(messages, ["push", "sms"]));
  view.on("replace:confirm", async (swap) => {
    // A swap that does not succeed ends the offer in the view.
    if (!(await swapAppointments(KIV, swap))) view.endOffer(swap);
  });
  const show = (fresh: OfferMessage[]) => drawMessages(KIV, fresh);
  KIV.mainRegion.show(
    view,
    keepFresh(KIV, view, messages, () => readMessages(KIV, true), show),
  );
}

export async function showNotifications(KIV: Kiv): Promise<void> {
  const isWaiting = waitForPage(KIV);
  const messages = await readMessages(KIV).catch((answer: object) => {
    if (isWaiting()) tellMissingPage(KIV, answer);
  });
  // An empty list is truthy and still drawn, whereas a failed read gives undefined and draws
  // nothing.
  if (messages && isWaiting()) drawMessages(KIV, messages);
}
