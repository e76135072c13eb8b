import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { announceChange } from "../core/page/outcome.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { t } from "../phrases/translator.ts";
import type { ReservationFields } from "../records/reservation-fields.ts";
import { readReservation } from "../records/reservation-requests.ts";
import { visitMatter } from "../records/visit-matter.ts";
import { isSameStart } from "../utilities/clock.ts";
import { coverPage } from "./cover-page.ts";

/**
 * The appointment as it stands now, for what must not rest on a list that has been open for hours. Nothing when it cannot
 * be had, which the person has been told. The page is covered meanwhile, unless its button shows that it works.
 */
export async function currentAppointment(
  KIV: Kiv,
  resid: Id,
  hasBusyButton = false,
): Promise<ReservationFields | undefined> {
  const read = () => readReservation(KIV, resid, { preventThrowException: true });
  const answer = await (hasBusyButton ? read() : coverPage(KIV, read));
  if (answer?.result === "OK" && answer.return) return { ...answer.return, resid };
  if (answer && answer.exception !== NO_ANSWER) {
    const msg = answer.msg || t("Something Went Wrong");
    KIV.execute("KIV:alert", { type: "danger", msg, matter: visitMatter(resid) });
    // The clinic may have removed it.
    announceChange(KIV, "appointments");
  }
  return undefined;
}

/** Whether somebody who has read the one knows when the other is, and whether it takes place. */
export const standsAsRead = (read: ReservationFields, now: ReservationFields): boolean =>
  isSameStart(read, now) && String(read.is_pending) === String(now.is_pending);
