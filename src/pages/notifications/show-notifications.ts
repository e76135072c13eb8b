import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { getEarlierAppointmentTermsText } from "../../records/earlier-appointment-terms.ts";
import {
  type ClinicMessage,
  filterMessagesByChannel,
  getUserMessages,
  saveReadNotificationCount,
} from "../../records/messages.ts";
import { fetchUncachedReservation } from "../../records/reservation-requests.ts";
import { isReservationActive, isReservationStartPast } from "../../records/reservation-status.ts";
import { showPageLoadError, showPageLoading } from "../../shell/page-loading.ts";
import { createPageRefresh } from "../../shell/page-refresh.ts";
import { empty } from "../../utilities/emptiness.ts";
import { type ListedMessage, Notifications } from "./notifications-view.ts";
import { swapAppointments } from "./swap-appointments.ts";

/**
 * Updates the offer of an earlier slot in a message, because the platform's message does not say whether the offer is
 * still valid. Removes the offer if the slot has passed or is taken, otherwise adds the terms.
 */
async function fetchMessageWithCurrentOffer(KIV: Kiv, message: ClinicMessage): Promise<ListedMessage> {
  const { reservationid, waiting_reservationid } = message;
  if (empty(waiting_reservationid) || !reservationid) return message;
  const responses = [reservationid, waiting_reservationid as Id].map((id) => fetchUncachedReservation(KIV, id));
  const [offeredReservation, currentReservation] = (await Promise.all(responses)).map((response) => response?.return);
  const isExpired =
    offeredReservation && (!isReservationActive(offeredReservation) || isReservationStartPast(KIV, offeredReservation));
  return isExpired
    ? { ...message, waiting_reservationid: "" }
    : {
        ...message,
        terms: offeredReservation && getEarlierAppointmentTermsText(KIV, offeredReservation, currentReservation),
      };
}

async function fetchMessages(KIV: Kiv, isRefresh = false): Promise<ListedMessage[]> {
  const messages = await getUserMessages(KIV, KIV.getLoggedUserId() ?? "", isRefresh);
  return Promise.all(messages.map((message) => fetchMessageWithCurrentOffer(KIV, message)));
}

function showMessagesAndSaveReadCount(KIV: Kiv, messages: ListedMessage[]): void {
  saveReadNotificationCount(KIV, filterMessagesByChannel(messages, "push").length);
  const view = new Notifications(KIV, filterMessagesByChannel(messages, ["push", "sms"]));
  view.on("replace:confirm", async (swap) => {
    if (!(await swapAppointments(KIV, swap))) view.endOffer(swap);
  });
  const showNewMessages = (newMessages: ListedMessage[]) => showMessagesAndSaveReadCount(KIV, newMessages);
  KIV.mainRegion.show(
    view,
    createPageRefresh(KIV, view, messages, () => fetchMessages(KIV, true), showNewMessages),
  );
}

export async function showNotifications(KIV: Kiv): Promise<void> {
  const isStillLoading = showPageLoading(KIV);
  const messages = await fetchMessages(KIV).catch((response: object) => {
    if (isStillLoading()) showPageLoadError(KIV, response);
  });
  if (messages && isStillLoading()) showMessagesAndSaveReadCount(KIV, messages);
}
