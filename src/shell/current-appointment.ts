import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { t } from "../phrases/translator.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { readReservation } from "../records/reservation-requests.ts";
import { coverPage } from "../shell/cover-page.ts";

/**
 * The appointment as it stands now, for what must not rest on a list that has been open for hours. Nothing when it cannot
 * be had, which the person has been told.
 */
export async function currentAppointment(KIV: Kiv, resid: Id): Promise<ReservationFields | undefined> {
  const answer = await coverPage(KIV, () => readReservation(KIV, resid, { preventThrowException: true }));
  if (answer?.result === "OK" && answer.return) return { ...answer.return, resid };
  if (answer && answer.exception !== NO_ANSWER) {
    KIV.execute("KIV:alert", { type: "danger", msg: answer.msg || t("Something Went Wrong") });
  }
  return undefined;
}
