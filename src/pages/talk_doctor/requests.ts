import type { Kiv } from "../../core/kiv.ts";
import type { RequestContext } from "../../core/page/request-context.ts";
import type { Id, ResponseEnvelope, ResponseList } from "../../core/platform-data.ts";
import type { RequestData, RequestMethod } from "../../core/requests/request-types.ts";
import { awaitCheckedResponse } from "../../shell/form-request.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";

/** A conversation between a patient and a doctor, as lists contain it. */
export interface TalkIssue {
  id: Id;
  resourceid: Id;
  subject: string;
  /** 1: open, 0: closed. */
  status: number | string;
  /** Dates and times as text, in the platform's format. */
  created: string;
  updated: string;
  /** Unix timestamp in seconds. */
  updated_timestamp: number | string;
  user_name?: string;
  additional_info?: { last_modifierid?: Id | null } | null;
}

export interface TalkNote {
  text: string;
  senderid: Id;
  /** Date as text. Null for a message that was written on the current page. */
  created: string | null;
}

export interface Conversation {
  id: Id;
  status: number | string;
  resource_name: string;
  subject?: string;
  /** The patient's name, if a doctor is signed in. */
  patient?: string;
  notes: TalkNote[];
}

export interface NewQuestion {
  resourceid: Id;
  subject: string;
  /** The first message of the conversation. */
  note: string;
}

const ISSUES_PATH = "talkToDoctor/issues";

/**
 * Sends a request that never rejects. Resolves without a value after an exception. The user has then seen an error
 * message, except with `silentRequestContext`.
 */
const sendRequest = <Value>(
  KIV: Kiv,
  searchPath: string,
  method: RequestMethod,
  data?: RequestData,
  requestContext?: RequestContext,
) => {
  const ajax = { options: { method }, data };
  const request = KIV.ajaxRest<Value>({ searchPath, ajax, background: true, requestContext });
  return requestContext === silentRequestContext
    ? request.catch(() => undefined)
    : awaitCheckedResponse(KIV, request, requestContext);
};

type ResponsePromise<Value = unknown> = Promise<ResponseEnvelope<Value> | undefined>;

/**
 * Request context for background refreshes and for checks by the change tracker. The user did not start them, so errors
 * are not shown.
 */
export const silentRequestContext: RequestContext = { isStillOnPage: () => false, isSameUser: () => true, notify() {} };

export const fetchIssues = (KIV: Kiv, requestContext?: RequestContext): ResponsePromise<ResponseList<TalkIssue>> =>
  sendRequest(KIV, ISSUES_PATH, "GET", undefined, requestContext);

export const fetchConversation = (KIV: Kiv, id: Id, requestContext?: RequestContext): ResponsePromise<Conversation> =>
  sendRequest(KIV, `${ISSUES_PATH}/${encodePathSegment(id)}`, "GET", undefined, requestContext);

export const sendNewQuestion = (KIV: Kiv, question: NewQuestion, requestContext: RequestContext): ResponsePromise =>
  sendRequest(KIV, ISSUES_PATH, "POST", { ...question }, requestContext);

export const sendNote = (KIV: Kiv, id: Id, note: string, requestContext: RequestContext): ResponsePromise =>
  sendRequest(KIV, `${ISSUES_PATH}/${encodePathSegment(id)}`, "PUT", { note }, requestContext);

export const closeIssue = (KIV: Kiv, id: Id, resourceid: Id, requestContext: RequestContext): ResponsePromise =>
  sendRequest(KIV, `${ISSUES_PATH}/${encodePathSegment(id)}/_close`, "PUT", { resourceid }, requestContext);
