import { type Id, itemsOf, type ListReturn } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";

/** A message that the clinic sent to a person. */
export interface UserMessage {
  /** How it was sent: "push", "sms" … */
  channel?: string;
  /** Unix seconds. */
  timestamp?: number | string;
  text?: string;
  /** The appointment that it is about; in an offer the earlier one. */
  reservationid?: Id | null;
  /** Set in an offer: the appointment that would be given back. */
  waiting_reservationid?: Id | null;
  replace_reservation_text?: string;
  [field: string]: unknown;
}

/** Rejects with the answer when it holds no list. */
export async function getUserMessages(KIV: Kiv, userid: Id, bypassCheck = false): Promise<UserMessage[]> {
  const answer = await KIV.ajaxRest<ListReturn<UserMessage>>({
    searchPath: "messages",
    querystring: { userid },
    ajax: { options: { method: "GET" } },
    bypassCheckResponse: bypassCheck,
  });
  return answer?.return ? itemsOf(answer.return) : Promise.reject(answer);
}

/** All messages when no channel is named. */
export const filterMessagesByChannel = (messages: UserMessage[], channels?: string | readonly string[]) =>
  channels === undefined ? messages : messages.filter(({ channel }) => channel && [channels].flat().includes(channel));

const READ = "notificationsRead";
const READER = "notificationsReadBy";

/** How many messages to the phone this person has seen; one who was never noted down takes over what is known. */
export function countReadNotifications(KIV: Kiv): number {
  const reader = KIV.permanentLocalStorage.get(READER);
  const isOther = reader !== undefined && String(reader) !== String(KIV.getLoggedUserId());
  return isOther ? 0 : Number(KIV.permanentLocalStorage.get(READ)) || 0;
}

export const noteReadNotifications = (KIV: Kiv, count: number): void =>
  void KIV.permanentLocalStorage.set({ [READ]: count, [READER]: KIV.getLoggedUserId() });
