import type { ResponseEnvelope } from "../core/platform-data.ts";

/** Rejects with the response unless its result is "OK". */
export async function requireOkResponse<Answer extends ResponseEnvelope>(request: Promise<Answer>): Promise<Answer> {
  const response = await request;
  return response.result === "OK" ? response : Promise.reject(response);
}

/** Triggers "sync" on a record if the platform has accepted its change, otherwise "invalid". */
export function triggerResultEvent(
  record: { trigger(event: string, ...args: unknown[]): unknown },
  response: ResponseEnvelope,
  isSaved = response.result === "OK",
): ResponseEnvelope {
  if (isSaved) record.trigger("sync", record, response);
  else record.trigger("invalid", record, response.msg);
  return response;
}
