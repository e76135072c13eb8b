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

/** Rejects with the answer when it holds no list. In the `background` nobody is told of a failure. */
export async function getUserMessages(KIV: Kiv, userid: Id, background = false): Promise<UserMessage[]> {
  const answer = await KIV.ajaxRest<ListReturn<UserMessage>>({
    searchPath: "messages",
    querystring: { userid },
    ajax: { options: { method: "GET" } },
    background,
  });
  return answer?.return ? itemsOf(answer.return) : Promise.reject(answer);
}

/** All messages when no channel is named. */
export const filterMessagesByChannel = (messages: UserMessage[], channels?: string | readonly string[]) =>
  channels === undefined ? messages : messages.filter(({ channel }) => channel && [channels].flat().includes(channel));

/** How many messages to the phone this person has seen. */
export const countReadNotifications = ({ permanentLocalStorage }: Kiv): number =>
  permanentLocalStorage.get("notificationsRead") ?? 0;

export const noteReadNotifications = ({ permanentLocalStorage }: Kiv, count: number): void =>
  void permanentLocalStorage.set("notificationsRead", count);
