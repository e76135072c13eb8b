/*
 * Builds the request for the agenda list, sends it and puts the sorted answer into the store,
 * while the address and the stored query are kept in step. A newly chosen day or patient changes
 * the address and the query first and is fetched after that, since the request is built from the
 * store. The background refresh uses the same request builder but leaves the list as it is when it
 * fails. Both recognise an overtaken answer by the identity of the fetchParams object in the
 * state.
 */
import { constants } from "../../../core/constants.ts";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { ReservationFilter, type ReservationQuery } from "../../../records/reservation-filter.ts";
import { fetchReservations } from "../../../records/reservation-requests.ts";
import { readClockTime } from "../../../utilities/clock.ts";
import { encodeQuery, objectToQueryString } from "../../../utilities/query.ts";
import { type AgendaQuery, agendaAction, type Operation, OWN_ONLY } from "./store.ts";

const { RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, RES_COMPLETED, RES_NO_SHOW } = constants;
const LISTED = [RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, RES_COMPLETED, RES_NO_SHOW];

/** Doctors see their calendar, and an operator what the operator has booked. */
export const listsOwnBookings = (KIV: Kiv): boolean => !KIV.isResourceLoggedIn();

/** Cancelled appointments are never listed. */
export function agendaRequest(KIV: Kiv, querystring: AgendaQuery): Record<string, unknown> {
  // The result of formatDefaultParams is not used, so whatever it adds reaches load through this
  // object. The copy keeps the query held in the store out of its reach.
  const query: ReservationQuery = { ...querystring };
  const filter = new ReservationFilter();
  filter.formatDefaultParams(KIV, query);
  // futureRes and pager_limit are taken out here and do not reach the request. The fields written
  // after the spread win over fields of the same name from the filter.
  const { futureRes, pager_limit, ...wanted } = filter.load(query).toJSON();
  return {
    ...wanted,
    orderWay: "ASC",
    is_pending: LISTED,
    return_documents_number: true,
    ...(wanted.userid && { exclude_relatives: 1 }),
    ...(listsOwnBookings(KIV) && { creatorid: KIV.getLoggedUserId() }),
  };
}

/**
 * Gives minutes since midnight, so "9:30" becomes 9 * 60 + 30 = 570. A missing or empty time
 * counts as 0:00 and sorts first within its day.
 */
export function startMinutes({ startTime }: ReservationFields): number {
  const { hours, minutes } = readClockTime(startTime || "0:00");
  return hours * 60 + minutes;
}

/** The platform stamps the day alone. */
export const byStart = (reservations: ReservationFields[]): ReservationFields[] =>
  reservations
    .map((reservation) => ({
      reservation,
      day: Number(reservation.start_date_timestamp),
      minutes: startMinutes(reservation),
    }))
    .sort((a, b) => a.day - b.day || a.minutes - b.minutes)
    .map(({ reservation }) => reservation);

export const fetchReservationsIfNeeded =
  (KIV: Kiv): Operation =>
  async (dispatch, getState) => {
    const fetchParams = agendaRequest(KIV, getState().reservations.querystring);
    // The reducer keeps this very object, so it must be dispatched before the request starts for
    // the comparison after the answer to work.
    dispatch(agendaAction({ type: "FETCH_RESERVATIONS", fetchParams }));
    const found = await fetchReservations(KIV, fetchParams).catch(() => undefined);
    // Compares by identity, not by content. A later fetch stores another object and a changed
    // query resets it, so in both cases this answer is dropped.
    if (getState().reservations.fetchParams !== fetchParams) return;
    // A rejected request leaves found undefined, which also differs from "OK" and so counts as
    // failed, with an empty list.
    const hasFailed = found?.answer.result !== "OK";
    const reservations = hasFailed ? [] : byStart(found?.reservations ?? []);
    const isLost = found?.answer.exception === NO_ANSWER;
    const failure = isLost ? t("Page Failed Text") : found?.answer.msg;
    const today = formatTodayInstanceDate(KIV);
    dispatch(agendaAction({ type: "RECEIVE_RESERVATIONS", reservations, today, hasFailed, failure }));
  };

/** The front desk books, cancels and moves while the page stays open all day. Today's list is the new day's after midnight. */
export const refreshReservations =
  (KIV: Kiv, isLatest: () => boolean): Operation<Promise<boolean>> =>
  async (dispatch, getState) => {
    const { querystring, isFetching, fetchParams, today: before } = getState().reservations;
    if (isFetching || !KIV.isLoggedIn()) return false;
    const today = formatTodayInstanceDate(KIV);
    // With a list received on the 4th and a clock now at the 5th, a page showing the 4th moves on
    // to the 5th. A page showing the 3rd, or a patient, keeps its query.
    const isOver = before !== undefined && before !== today && querystring.start_date === before;
    const wanted = isOver ? { start_date: today } : querystring;
    const route = KIV.getCurrentRoute();
    // No FETCH_RESERVATIONS is dispatched here, so the present rows stay visible and fetchParams
    // still belongs to the last foreground request.
    const found = await fetchReservations(KIV, agendaRequest(KIV, wanted), { background: true }).catch(() => {});
    if (!isLatest()) return true;
    // Another day may have been chosen meanwhile.
    if (found?.answer.result !== "OK" || getState().reservations.fetchParams !== fetchParams) return false;
    if (isOver) {
      // An appointment may have been opened.
      if (KIV.getCurrentRoute() !== route) return false;
      // Replaces the history entry, so going back does not lead to the day that is over. The query
      // update empties the list, which the dispatch below fills again without waiting.
      showRoute(KIV, wanted, true);
      dispatch(agendaAction({ type: "UPDATE_QUERYSTRING", querystring: wanted }));
    }
    const reservations = byStart(found.reservations);
    dispatch(agendaAction({ type: "RECEIVE_RESERVATIONS", reservations, today, hasFailed: false }));
    return true;
  };

/** The list as its address names it. */
export const listText = (querystring: AgendaQuery): string => encodeQuery(objectToQueryString(querystring));

/** The address always says which day, or whose appointments, the page shows. */
export const showRoute = (KIV: Kiv, querystring: AgendaQuery, replace = false): void =>
  KIV.navigate(`agenda/query/${listText(querystring)}`, { replace });

/** The new query takes the place of the whole one before: a day and a patient exclude each other. */
export const updateQueryStringWithParam =
  (KIV: Kiv, querystring: AgendaQuery): Operation =>
  async (dispatch) => {
    showRoute(KIV, querystring);
    dispatch(agendaAction({ type: "UPDATE_QUERYSTRING", querystring }));
    await dispatch(fetchReservationsIfNeeded(KIV));
  };

/**
 * Fetches nothing: the loaded items still contain colleagues' appointments, which are left out
 * when the list is grouped and counted.
 */
export const toggleMyAppointments =
  (KIV: Kiv, state: boolean): Operation<void> =>
  (dispatch) => {
    KIV.localStorage.set(OWN_ONLY, state);
    dispatch(agendaAction({ type: "TOGGLE_MY_APPOINTMENTS", state }));
  };
