import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { sleep } from "../../utilities/promises.ts";
import type { Kiv } from "../kiv.ts";
import { type ChangeKind, submitChange } from "../page/change-tracker.ts";
import type { Flag, Id, ResponseEnvelope } from "../platform-data.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../requests/requests.ts";
import { fetchFromReservationLists } from "../requests/reservation-lists.ts";
import type { CheckinData, CheckinPageOptions, CheckinResponse } from "./checkin.ts";

const DEMO_DELAY_MS = 1000;

interface CheckinStatus {
  resid?: Id;
  checked_in?: Flag;
  /** Where the patient should wait. */
  checkin_info?: unknown;
}

/**
 * The change "check-in" for the change tracker. If there is no response, the tracker checks whether the patient is
 * checked in, so that the patient does not try again.
 */
export const checkinChange: ChangeKind<{ resid: Id }, CheckinStatus> = {
  name: "checkinChange",
  invalidates: "appointments",
  async check(KIV, { resid }) {
    const [response] = await fetchFromReservationLists<CheckinStatus>(KIV, [resid]);
    const currentStatus = response?.result === "OK" ? response.return : undefined;
    return currentStatus && { isMade: !empty(currentStatus.checked_in), currentRecord: currentStatus };
  },
  getAlert: (_KIV, _data, { state, response }) =>
    state === "made" ? { msg: response?.msg || t("Checkin Status Checkedin") } : {},
};

/**
 * The check-in of a demonstration. It refreshes no data, because the platform's data would show that there was no
 * check-in.
 */
const { invalidates: _, ...demoCheckinChange } = checkinChange;

export async function callCheckin(
  KIV: Kiv,
  data: CheckinData,
  { onCheckedIn, ...page }: CheckinPageOptions = { subjectName: "", show() {} },
): Promise<ResponseEnvelope | undefined> {
  const isDemonstration = !empty(KIV.querystring.checkin_demo);
  const { state, response, currentRecord, msg } = await submitChange(
    KIV,
    isDemonstration ? demoCheckinChange : checkinChange,
    {
      subject: `checkin:${data.resid}`,
      ...page,
      data: { resid: data.resid },
      send: async (requestContext) => {
        if (isDemonstration) return sleep(DEMO_DELAY_MS).then(() => ({ result: "OK" as const }));
        return KIV.ajaxRest({
          searchPath: "checkin",
          ajax: { options: { method: "POST" }, data: { ...data } },
          ...ALWAYS_SETTLE_OPTIONS,
          requestContext,
        });
      },
      onOutcomeKnown({ state, response, currentRecord }) {
        if (state === "made")
          onCheckedIn?.((response as CheckinResponse | undefined)?.checkin_info ?? currentRecord?.checkin_info);
      },
    },
  );
  if (state === "made") return { result: "OK", ...currentRecord, ...response };
  KIV.log(response);
  throw response && { ...response, msg };
}
