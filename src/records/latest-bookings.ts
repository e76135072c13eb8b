import type { Kiv } from "../core/kiv.ts";

/**
 * Returns the query for the hundred latest bookings, without cancelled or missed appointments. The app uses these
 * appointments to find the doctors whom the patient knows.
 */
export const getLatestBookingsQuery = ({ constants }: Kiv) => ({
  orderBy: "created",
  orderWay: "DESC",
  current_page: 1,
  pager_limit: 100,
  pastRes: 1,
  is_pending: [constants.RES_APPROVED, constants.RES_TO_APPROVE, constants.RES_USER_CONFIRMED, constants.RES_COMPLETED],
});
