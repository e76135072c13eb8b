import type { Kiv } from "../core/kiv.ts";

/** Asks for the appointments by which a patient knows doctors: the hundred booked last, none cancelled or missed. */
export const latestVisits = ({ constants }: Kiv) => ({
  orderBy: "created",
  orderWay: "DESC",
  current_page: 1,
  pager_limit: 100,
  pastRes: 1,
  is_pending: [constants.RES_APPROVED, constants.RES_TO_APPROVE, constants.RES_USER_CONFIRMED, constants.RES_COMPLETED],
});
