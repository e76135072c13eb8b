import type { Kiv } from "../core/kiv.ts";
import { getResponseItems, type Id, type ResponseList } from "../core/platform-data.ts";

/** A message from the clinic to a user. */
export interface ClinicMessage {
  /** How the message was sent, for example "push" or "sms". */
  channel?: string;
  /** Unix time in seconds. */
  timestamp?: number | string;
  text?: string;
  /** The appointment that the message is about. For an offer of an earlier slot: the new appointment. */
  reservationid?: Id | null;
  /** Only for an offer of an earlier slot: the appointment that the patient would give up. */
  waiting_reservationid?: Id | null;
  replace_reservation_text?: string;
  [field: string]: unknown;
}

/** Rejects with the response if it contains no list. With `isBackground`, errors show no message. */
export async function getUserMessages(KIV: Kiv, userid: Id, isBackground = false): Promise<ClinicMessage[]> {
  const response = await KIV.ajaxRest<ResponseList<ClinicMessage>>({
    searchPath: "messages",
    querystring: { userid },
    ajax: { options: { method: "GET" } },
    background: isBackground,
  });
  return response?.return ? getResponseItems(response.return) : Promise.reject(response);
}

/** Returns all messages if `channels` is undefined. */
export const filterMessagesByChannel = (messages: ClinicMessage[], channels?: string | readonly string[]) =>
  channels === undefined ? messages : messages.filter(({ channel }) => channel && [channels].flat().includes(channel));

/** Returns how many push notifications the user has seen. */
export const getReadNotificationCount = ({ permanentLocalStorage }: Kiv): number =>
  permanentLocalStorage.get("notificationsRead") ?? 0;

export const saveReadNotificationCount = ({ permanentLocalStorage }: Kiv, count: number): void =>
  void permanentLocalStorage.set("notificationsRead", count);
