import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { lateRequestsArrive, pause } from "../../utilities/pending.ts";
import type { Flag, Id, ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { announceChange, type Outcome } from "../page/outcome.ts";
import { NO_ANSWER } from "../requests/requests.ts";
import type { CheckinAnswer, CheckinData } from "./checkin.ts";

const DEMO_MS = 1000;

interface CheckedIn {
  checked_in?: Flag;
  checkin_info?: unknown;
}

/** A patient whom the clinic expects inside must not be told to try again: the answer alone may have got lost. */
async function earlierCheckin(KIV: Kiv, resid: Id, answer: ResponseEnvelope): Promise<CheckinAnswer | undefined> {
  const look = async (): Promise<CheckinAnswer | undefined> => {
    const found = await KIV.ajaxRest<CheckedIn & { results?: CheckedIn }>({
      searchPath: `reservations/${pathSegment(resid)}`,
      ajax: { options: { method: "GET", nocache: 1 } },
      background: true,
    }).catch(() => undefined);
    const { checked_in, checkin_info } = found?.return?.results ?? found?.return ?? {};
    return empty(checked_in) ? undefined : { result: "OK", checkin_info };
  };
  const found = await look();
  if (found || answer.exception !== NO_ANSWER) return found;
  // The request may still be on its way.
  await lateRequestsArrive();
  return look();
}

export async function callCheckin(
  KIV: Kiv,
  data: CheckinData,
  outcome?: Outcome,
): Promise<ResponseEnvelope | undefined> {
  if (!empty(KIV.querystring.checkin_demo)) {
    await pause(DEMO_MS);
    return undefined;
  }
  try {
    const answer = await KIV.ajaxRest({
      searchPath: "checkin",
      ajax: { options: { method: "POST" }, data: { ...data } },
      preventThrowException: true,
      handlesNoAnswer: true,
      outcome,
    });
    const accepted = answer.result === "OK" ? answer : await earlierCheckin(KIV, data.resid, answer);
    if (!accepted) throw answer;
    announceChange(KIV, "appointments");
    return accepted;
  } catch (failure) {
    KIV.log(failure);
    throw failure;
  }
}
