import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { HandledException } from "../../../core/requests/answer-check.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { type DeferredObject, makeDeferredRequest } from "../../../services/deferred.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";

/** "told": the platform refused with an exception that the patient has been told of. */
export type Outcome = { kind: "sent" | "unanswered" | "told" } | { kind: "refused"; msg?: string };

/** Sends the request and always hears what has become of it, also when the connection breaks on the way. */
export function sendRequest(
  KIV: Kiv,
  request: DeferredObject,
  answers: Record<string, unknown>,
  requestedFor: Id,
): Promise<Outcome> {
  return new Promise((resolve) => {
    makeDeferredRequest(
      KIV,
      answers,
      true,
      (answer) => {
        if (!answer || answer.result === "OK") resolve({ kind: "sent" });
        else if (answer.exception === NO_ANSWER) resolve({ kind: "unanswered" });
        else resolve({ kind: "refused", msg: answer.msg });
      },
      () => resolve({ kind: "told" }),
      request,
      requestedFor,
      // The page has more to say of a lost connection than the request layer.
      { handlesNoAnswer: true },
    );
  });
}

const personFields = ["fname", "lname", "idnumber", "birthday", "gender"] as const;

/** Who the relative is, for the clinic's own form; nothing when the platform cannot tell, which the patient then knows. */
export async function relativeFields(KIV: Kiv, userid: Id): Promise<Record<string, string> | undefined> {
  const user = KIV.request("user:entity:new");
  const searchPath = `users/${pathSegment(userid)}`;
  const options = { searchPath, loading: { enabled: true }, preventThrowException: true };
  try {
    const { result, exception, msg } = await user.fetch(KIV, options);
    if (result !== "OK") {
      if (exception !== NO_ANSWER) KIV.execute("KIV:alert", { type: "danger", msg });
      return undefined;
    }
  } catch (failure) {
    if (failure instanceof HandledException || failure === undefined) return undefined;
    throw failure;
  }
  const person = personFields.map((name) => [`requested_for_${name}`, String(user.get(name) ?? "")]);
  return { requested_for_userid: String(userid), ...Object.fromEntries(person) };
}
