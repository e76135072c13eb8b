/*
 * Loads the patient's messages, checks the slot offers in them against freshly fetched
 * reservations and shows the list. The messages also go to a refresh helper, which gets a function
 * to fetch them again and one to show new ones, so a refresh creates a new view and saves the
 * count again. A confirmed offer travels from the view's event to swapAppointments, and a false
 * result goes back to the view through endOffer.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { getEarlierAppointmentTermsText } from "../../records/earlier-appointment-terms.ts";
import {
  type ClinicMessage,
  filterMessagesByChannel,
  getUserMessages,
  saveReadNotificationCount,
} from "../../records/messages.ts";
import { fetchUncachedReservations } from "../../records/reservation-requests.ts";
import { isReservationActive, isReservationStartPast } from "../../records/reservation-status.ts";
import { showPageLoadError, showPageLoading } from "../../shell/page-loading.ts";
import { createTemplatePageRefresh } from "../../shell/template-page-refresh.ts";
import { empty } from "../../utilities/emptiness.ts";
import { type ListedMessage, Notifications } from "./notifications-view.ts";
import { swapAppointments } from "./swap-appointments.ts";

/**
 * Updates the offers of earlier slots in messages, because the platform's messages do not say whether an offer is still
 * valid. Removes the offer if the slot has passed or is taken, otherwise adds the terms.
 */
async function updateEarlierSlotOffers(KIV: Kiv, messages: ClinicMessage[]): Promise<ListedMessage[]> {
  const offers = messages.filter(
    ({ reservationid, waiting_reservationid }) => reservationid && !empty(waiting_reservationid),
  );
  // Puts the two ids of an offer side by side, so the offer at index 1 finds its responses at
  // positions 2 and 3. This relies on responses in the order of the ids.
  const resids = offers.flatMap(({ reservationid, waiting_reservationid }) => [reservationid, waiting_reservationid]);
  const responses = resids.length > 0 ? await fetchUncachedReservations(KIV, resids as Id[]) : [];
  return messages.map((message) => {
    // A message without an offer has index -1, which gives -2 and leaves the message unchanged.
    const position = 2 * offers.indexOf(message);
    if (position < 0) return message;
    const [offeredReservation, currentReservation] = responses
      .slice(position, position + 2)
      .map((response) => response?.return);
    // If the offered reservation could not be read, this is undefined and the offer stays, without
    // terms.
    const isExpired =
      offeredReservation &&
      (!isReservationActive(offeredReservation) || isReservationStartPast(KIV, offeredReservation));
    return isExpired
      ? { ...message, waiting_reservationid: "" }
      : {
          ...message,
          terms: offeredReservation && getEarlierAppointmentTermsText(KIV, offeredReservation, currentReservation),
        };
  });
}

const fetchMessages = async (KIV: Kiv, isRefresh = false): Promise<ListedMessage[]> =>
  updateEarlierSlotOffers(KIV, await getUserMessages(KIV, KIV.getLoggedUserId() ?? "", isRefresh));

function showMessagesAndSaveReadCount(KIV: Kiv, messages: ListedMessage[]): void {
  // The saved count covers push messages alone, although the list below also contains "sms"
  // messages.
  saveReadNotificationCount(KIV, filterMessagesByChannel(messages, "push").length);
  const view = new Notifications(KIV, filterMessagesByChannel(messages, ["push", "sms"]));
  view.on("replace:confirm", async (swap) => {
    if (!(await swapAppointments(KIV, swap))) view.endOffer(swap);
  });
  const showNewMessages = (newMessages: ListedMessage[]) => showMessagesAndSaveReadCount(KIV, newMessages);
  KIV.mainRegion.show(
    view,
    createTemplatePageRefresh(KIV, view, messages, () => fetchMessages(KIV, true), showNewMessages),
  );
}

export async function showNotifications(KIV: Kiv): Promise<void> {
  const isStillLoading = showPageLoading(KIV);
  // A failed load yields undefined, which the condition below skips, while an empty list is still
  // shown. Both outcomes ask isStillLoading, so a late response does not replace another page.
  const messages = await fetchMessages(KIV).catch((response: object) => {
    if (isStillLoading()) showPageLoadError(KIV, response);
  });
  if (messages && isStillLoading()) showMessagesAndSaveReadCount(KIV, messages);
}
