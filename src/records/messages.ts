import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";

/** A message that the clinic sent to a person. */
export interface UserMessage {
  /** How it was sent: "push", "sms" … */
  channel?: string;
  [field: string]: unknown;
}

export async function getUserMessages(KIV: Kiv, userid: Id, bypassCheck = false): Promise<UserMessage[]> {
  const answer = await KIV.ajaxRest<{ results?: UserMessage[] }>({
    searchPath: "messages",
    querystring: { userid },
    ajax: { options: { method: "GET" } },
    bypassCheckResponse: bypassCheck,
  });
  const messages = answer?.return?.results;
  if (!messages) throw new Error(answer?.msg || "The messages could not be read");
  return messages;
}

/** All messages when no channel is given. */
export const filterMessagesByChannel = (messages: UserMessage[], channels: readonly string[]): UserMessage[] =>
  channels.length === 0 ? messages : messages.filter(({ channel }) => channels.includes(channel ?? ""));
