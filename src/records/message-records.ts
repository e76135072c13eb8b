import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { BaseCollection, BaseModel } from "../core/requests/base-records.ts";
import { pathSegment } from "../utilities/path-segment.ts";
import { filterMessagesByChannel, type UserMessage } from "./messages.ts";

export class Message extends BaseModel<UserMessage> {}

export class Messages extends BaseCollection<Message> {
  override readonly fetch_fn = "search_messages";
  override readonly searchPath = "messages";

  override get model() {
    return Message;
  }

  filterByChannel(channels: string | readonly string[]): Messages {
    return new Messages(filterMessagesByChannel(this.toJSON(), channels), { KIV: this.app });
  }
}

type Query = { resid?: Id; [name: string]: unknown };

declare module "../core/kiv.ts" {
  interface Requests {
    /** Those of one appointment, or of a person. The list stays empty when they cannot be read. */
    "message:entities": (query?: Query, bypassCheck?: boolean) => Promise<Messages>;
    "message:entities:new": () => Messages;
  }
}

/** For pages that show messages, when their code loads. */
export function registerMessageRecords(KIV: Kiv): void {
  const newMessages = () => new Messages(undefined, { KIV });
  KIV.reqres.setHandlers({
    "message:entities:new": newMessages,
    "message:entities": async ({ resid, ...querystring } = {}, bypassCheck = false) => {
      const messages = newMessages();
      const searchPath = resid === undefined ? undefined : `messages/${pathSegment(resid)}`;
      const options = { querystring, bypassCheckResponse: bypassCheck, ...(searchPath && { searchPath }) };
      await messages.fetch(KIV, options).catch(() => {});
      return messages;
    },
  });
}
