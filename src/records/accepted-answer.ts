import type { ResponseEnvelope } from "../core/envelope.ts";

/** Rejects with any answer but "OK". */
export async function accepted<Answer extends ResponseEnvelope>(request: Promise<Answer>): Promise<Answer> {
  const answer = await request;
  return answer.result === "OK" ? answer : Promise.reject(answer);
}

/** Tells those who watch a record how the platform took its change. */
export function announce(
  record: { trigger(event: string, ...args: unknown[]): unknown },
  answer: ResponseEnvelope,
  isStored = answer.result === "OK",
): ResponseEnvelope {
  if (isStored) record.trigger("sync", record, answer);
  else record.trigger("invalid", record, answer.msg);
  return answer;
}
