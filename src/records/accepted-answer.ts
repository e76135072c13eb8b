import type { ResponseEnvelope } from "../core/envelope.ts";

/** Rejects with any answer but "OK". */
export async function accepted<Answer extends ResponseEnvelope>(request: Promise<Answer>): Promise<Answer> {
  const answer = await request;
  return answer.result === "OK" ? answer : Promise.reject(answer);
}
