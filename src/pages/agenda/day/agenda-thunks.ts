import { constants } from "../../../core/constants.ts";
import { formatTodayInstanceDate, parseInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { ReservationFilter, type ReservationQuery } from "../../../records/reservation-filter.ts";
import { fetchReservations } from "../../../records/reservation-requests.ts";
import { t } from "../../../translations/translator.ts";
import { parseClockTime } from "../../../utilities/clock.ts";
import { encodeQuery, objectToQueryString } from "../../../utilities/query.ts";
import { type AgendaQuery, type AgendaThunk, createAgendaAction, OWN_ONLY_STORAGE_KEY } from "./store.ts";

const { RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, RES_COMPLETED, RES_NO_SHOW } = constants;
const LISTED_STATUSES = [RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, RES_COMPLETED, RES_NO_SHOW];

/**
 * Returns true for operators, who see only the appointments that they have booked. Returns false for doctors, who see
 * their calendar.
 */
export const isLimitedToOwnBookings = (KIV: Kiv): boolean => !KIV.isResourceLoggedIn();

/** Returns the parameters for fetching the agenda. Cancelled appointments are left out. */
export function getAgendaRequestParams(KIV: Kiv, querystring: AgendaQuery): Record<string, unknown> {
  const query: ReservationQuery = { ...querystring };
  const filter = new ReservationFilter();
  filter.formatDefaultParams(KIV, query);
  const { futureRes, pager_limit, ...params } = filter.load(query).toJSON();
  return {
    ...params,
    orderWay: "ASC",
    is_pending: LISTED_STATUSES,
    return_documents_number: true,
    ...(params.userid && { exclude_relatives: 1 }),
    ...(isLimitedToOwnBookings(KIV) && { creatorid: KIV.getLoggedUserId() }),
  };
}

export function getStartMinutes({ startTime }: ReservationFields): number {
  const { hours, minutes } = parseClockTime(startTime || "0:00");
  return hours * 60 + minutes;
}

/** Sorts by day and start time. The platform's timestamp contains only the day. */
export const sortByStart = (reservations: ReservationFields[]): ReservationFields[] =>
  reservations
    .map((reservation) => ({
      reservation,
      day: Number(reservation.start_date_timestamp),
      minutes: getStartMinutes(reservation),
    }))
    .sort((a, b) => a.day - b.day || a.minutes - b.minutes)
    .map(({ reservation }) => reservation);

export const fetchReservationsIfNeeded =
  (KIV: Kiv): AgendaThunk =>
  async (dispatch, getState) => {
    const fetchParams = getAgendaRequestParams(KIV, getState().reservations.querystring);
    dispatch(createAgendaAction({ type: "FETCH_RESERVATIONS", fetchParams }));
    const result = await fetchReservations(KIV, fetchParams).catch(() => undefined);
    if (getState().reservations.fetchParams !== fetchParams) return;
    const hasFailed = result?.response.result !== "OK";
    const reservations = hasFailed ? [] : sortByStart(result?.reservations ?? []);
    const isConnectionLost = result?.response.exception === NO_RESPONSE_EXCEPTION;
    const failureText = isConnectionLost ? t("Page Failed Text") : result?.response.msg;
    const today = formatTodayInstanceDate(KIV);
    dispatch(createAgendaAction({ type: "RECEIVE_RESERVATIONS", reservations, today, hasFailed, failureText }));
  };

/**
 * Updates the list in the background, because the front desk changes appointments while the page stays open. After
 * midnight, a list of today changes to the new day. When a selected day begins, such as tomorrow, its list becomes
 * today's list.
 */
export const refreshAgendaReservations =
  (KIV: Kiv, isLatest: () => boolean): AgendaThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const { querystring, isFetching, fetchParams, today: previousToday } = getState().reservations;
    if (isFetching || !KIV.isLoggedIn()) return false;
    const today = formatTodayInstanceDate(KIV);
    const parseDay = (day = "") => parseInstanceDate(KIV, day);
    const shownDay = parseDay(querystring.start_date);
    const hasShownDayBegun =
      previousToday !== today && shownDay >= parseDay(previousToday) && shownDay <= parseDay(today);
    const nextQuery = hasShownDayBegun ? { start_date: today } : querystring;
    const route = KIV.getCurrentRoute();
    const result = await fetchReservations(KIV, getAgendaRequestParams(KIV, nextQuery), { background: true }).catch(
      () => {},
    );
    if (!isLatest()) return true;
    // Ignores a failed response. Also ignores the response if the user has selected another day or a patient meanwhile.
    if (result?.response.result !== "OK" || getState().reservations.fetchParams !== fetchParams) return false;
    if (hasShownDayBegun) {
      // Discards the new day's list if the user has opened another page meanwhile, so that the URL of that page is not
      // replaced.
      if (KIV.getCurrentRoute() !== route) return false;
      updateAgendaUrl(KIV, nextQuery, true);
      dispatch(createAgendaAction({ type: "UPDATE_QUERYSTRING", querystring: nextQuery }));
    }
    const reservations = sortByStart(result.reservations);
    dispatch(createAgendaAction({ type: "RECEIVE_RESERVATIONS", reservations, today, hasFailed: false }));
    return true;
  };

/**
 * Returns the query for the route. Returns an empty text for today's list, so that its route shows the new day after
 * midnight, for example after the sign-in in the morning.
 */
export const encodeAgendaQuery = (KIV: Kiv, querystring: AgendaQuery): string =>
  querystring.start_date === formatTodayInstanceDate(KIV) ? "" : encodeQuery(objectToQueryString(querystring));

/** Returns the route of a list. The router would not match a slash at the end. */
export const getAgendaRoute = (encodedQuery: string): string =>
  encodedQuery ? `agenda/query/${encodedQuery}` : "agenda/query";

export const updateAgendaUrl = (KIV: Kiv, querystring: AgendaQuery, replace = false): void =>
  KIV.navigate(getAgendaRoute(encodeAgendaQuery(KIV, querystring)), { replace });

/**
 * Replaces the whole query and fetches the new list. The old query is not merged in, because a list shows either a day
 * or a patient.
 */
export const updateQueryStringWithParam =
  (KIV: Kiv, querystring: AgendaQuery): AgendaThunk =>
  async (dispatch) => {
    updateAgendaUrl(KIV, querystring);
    dispatch(createAgendaAction({ type: "UPDATE_QUERYSTRING", querystring }));
    await dispatch(fetchReservationsIfNeeded(KIV));
  };

export const toggleMyAppointments =
  (KIV: Kiv, state: boolean): AgendaThunk<void> =>
  (dispatch) => {
    KIV.localStorage.set(OWN_ONLY_STORAGE_KEY, state);
    dispatch(createAgendaAction({ type: "TOGGLE_MY_APPOINTMENTS", state }));
  };
