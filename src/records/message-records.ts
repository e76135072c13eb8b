/*
 * Provides messages as a model and a collection, and registers the request handlers through which
 * other code gets them. One handler creates an empty collection, the other fills such a collection
 * from the platform. `registerMessageRecords` has to run before either is requested.
 */
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { BaseCollection, BaseModel } from "../core/requests/base-records.ts";
import { encodePathSegment } from "../utilities/path-segment.ts";
import { type ClinicMessage, filterMessagesByChannel } from "./messages.ts";

export class Message extends BaseModel<ClinicMessage> {}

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
  interface InternalRequests {
    /** Returns the messages of an appointment or a user. The list is empty if the platform refuses. */
    "message:entities": (query?: Query, bypassCheck?: boolean) => Promise<Messages>;
    "message:entities:new": () => Messages;
  }
}

/** Call this when the code of a page with messages loads. */
export function registerMessageRecords(KIV: Kiv): void {
  const newMessages = () => new Messages(undefined, { KIV });
  KIV.reqres.setHandlers({
    "message:entities:new": newMessages,
    "message:entities": async ({ resid, ...querystring } = {}, bypassCheck = false) => {
      const messages = newMessages();
      // With `resid` 5 the path is "messages/5". Without one, `searchPath` is left out of the
      // options altogether, and the remaining query fields are sent either way.
      const searchPath = resid === undefined ? undefined : `messages/${encodePathSegment(resid)}`;
      const options = { querystring, bypassCheckResponse: bypassCheck, ...(searchPath && { searchPath }) };
      // A failed fetch is swallowed here, so callers get a collection instead of a rejection and
      // cannot tell a failure from having no messages.
      await messages.fetch(KIV, options).catch(() => {});
      return messages;
    },
  });
}
