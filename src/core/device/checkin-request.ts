import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { pause } from "../../utilities/pending.ts";
import type { Flag, Id, ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { type ChangeKind, makeChange } from "../page/ledger.ts";
import { certain } from "../requests/requests.ts";
import type { CheckinAnswer, CheckinData, CheckinPage } from "./checkin.ts";

const DEMO_MS = 1000;

interface CheckedIn {
  checked_in?: Flag;
  /** Where the clinic wants the patient to wait. */
  checkin_info?: unknown;
}

/** A patient whom the clinic expects inside must not be told to try again: the answer alone may have got lost. */
export const checkin: ChangeKind<{ resid: Id }, CheckedIn> = {
  name: "checkin",
  touches: "appointments",
  async look(KIV, { resid }) {
    const answer = await KIV.ajaxRest<CheckedIn & { results?: CheckedIn }>({
      searchPath: `reservations/${pathSegment(resid)}`,
      ajax: { options: { method: "GET", nocache: 1 } },
      background: true,
    });
    const now = answer.return?.results ?? answer.return;
    return answer.result === "OK" && now ? { isMade: !empty(now.checked_in), now } : undefined;
  },
  words: (_KIV, _data, { state, answer }) =>
    state === "made" ? { msg: answer?.msg || t("Checkin Status Checkedin") } : {},
};

/** The clinic knows nothing of a demonstration, and would take it back. */
const { touches: _, ...shownCheckin } = checkin;

export async function callCheckin(
  KIV: Kiv,
  data: CheckinData,
  { onCheckedIn, ...page }: CheckinPage = { about: "", show() {} },
): Promise<ResponseEnvelope | undefined> {
  const isDemo = !empty(KIV.querystring.checkin_demo);
  const { state, answer, now, msg } = await makeChange(KIV, isDemo ? shownCheckin : checkin, {
    matter: `checkin:${data.resid}`,
    ...page,
    data: { resid: data.resid },
    send: async (outcome) => {
      if (isDemo) return pause(DEMO_MS).then(() => ({ result: "OK" as const }));
      return KIV.ajaxRest({
        searchPath: "checkin",
        ajax: { options: { method: "POST" }, data: { ...data } },
        ...certain,
        outcome,
      });
    },
    onKnown({ state, answer, now }) {
      if (state === "made") onCheckedIn?.((answer as CheckinAnswer | undefined)?.checkin_info ?? now?.checkin_info);
    },
  });
  if (state === "made") return { result: "OK", ...now, ...answer };
  KIV.log(answer);
  throw answer && { ...answer, msg };
}
