/*
 * Loads the data of the home page's widgets and puts it into the home store. Each fetch first
 * dispatches that a request has started, then either the received data or the end of the request.
 * Failures are turned into a false result instead of a rejection, so the widgets can be fetched
 * together without one stopping the others. Appointments are also filtered, shortened and
 * converted to the fields that the page draws.
 */
import { formatClockTime, humanDateToDateObjDate } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { getResponseItems, type ResponseList } from "../../core/platform-data.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../core/requests/requests.ts";
import { DownloadRequests } from "../../records/downloads.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { ReservationFilter } from "../../records/reservation-filter.ts";
import { isReservationResourceVisible, isUnacceptedOffer } from "../../records/reservation-status.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { Campaign, HomeDispatch, NextAppointment } from "./store.ts";

const MAX_APPOINTMENTS = 2;

export const formatWeekdayDayYear = (KIV: Kiv, date: string, weekday: string, month: string): string =>
  `${weekday} ${humanDateToDateObjDate(KIV, date)} ${month}`;

/**
 * Missing fields become empty strings, so the row can test a picture or a name without handling
 * undefined.
 */
function toNextAppointment(KIV: Kiv, reservation: ReservationFields): NextAppointment {
  const { start_date, start_date_month } = reservation;
  // Prefers the short weekday, then the full one. `||` also passes over an empty short form.
  const weekday = reservation.start_date_day_abbr_week || reservation.start_date_day_week || "";
  return {
    id: reservation.resid ?? "",
    resourceName: reservation.resourceName ?? "",
    resourceImage: reservation.resource_face_img_link ?? "",
    startTime: formatClockTime(KIV, reservation.startTime),
    date: formatWeekdayDayYear(KIV, start_date ?? "", weekday, start_date_month ?? ""),
    showResource: isReservationResourceVisible(KIV, reservation),
    activityTitle: reservation.activityTitle ?? "",
    typologyTitle: reservation.typologyTitle ?? "",
    areaImage: reservation.face_img_link || reservation.area_face_img_link || "",
  };
}

/**
 * Used as a catch handler, so a rejected request and a response without "OK" end in the same
 * failure branch.
 */
const returnUndefined = () => undefined;

/**
 * Fetches a widget's data. During a refresh (`isRefresh`) errors are not shown, because the page still has the previous
 * data. Returns false if the data could not be fetched.
 */
export type FetchWidgetData = (KIV: Kiv, dispatch: HomeDispatch, isRefresh?: boolean) => Promise<boolean>;

/**
 * The counter is shared by all calls in the module. If request 2 starts while request 1 is
 * running, the counter is 2, and the answer to request 1 no longer matches its own number.
 */
let latestReservationsRequestNumber = 0;

export const getReservations: FetchWidgetData = async (KIV, dispatch, isRefresh) => {
  latestReservationsRequestNumber += 1;
  const requestNumber = latestReservationsRequestNumber;
  dispatch({ type: "REQUEST_RESERVATIONS", state: true });
  const { RES_APPROVED, RES_USER_CONFIRMED, RES_TO_APPROVE } = KIV.constants;
  // The spread comes first, so the entries after it replace filters of the same name. The
  // ascending order by date and time puts the nearest appointments at the front, which the cut to
  // the first ones relies on.
  const querystring = {
    ...new ReservationFilter().getFiltersToSearch(KIV),
    userid: "",
    orderWay: "ASC",
    orders: ["start_date", "startTime"],
    is_pending: [RES_APPROVED, RES_USER_CONFIRMED, RES_TO_APPROVE],
    futureRes: 1,
  };
  const records = KIV.request("reservation:entities:new");
  // A refresh runs in the background, while the first load uses the option against thrown
  // exceptions. The catch below covers rejections in both cases.
  const errorOptions = isRefresh ? { background: true } : { preventThrowException: true };
  const response = await records.fetch(KIV, { querystring, ...errorOptions }).catch(returnUndefined);
  // Ignores responses to earlier requests, because they may still contain an appointment that was cancelled meanwhile.
  if (requestNumber !== latestReservationsRequestNumber) return true;
  // Keeps the loaded appointments if the request fails.
  if (response?.result !== "OK") {
    dispatch({ type: "REQUEST_RESERVATIONS", state: false });
    return false;
  }
  // The records are read after the fetch has filled them. Filtering must come before the cut: from
  // an unaccepted offer followed by A, B and C, the page gets A and B. Cutting first would leave
  // only A.
  const nextReservations = records
    .toJSON()
    .filter((reservation) => !isUnacceptedOffer(reservation))
    .slice(0, MAX_APPOINTMENTS);
  dispatch({
    type: "RECEIVE_RESERVATIONS",
    reservations: nextReservations.map((reservation) => toNextAppointment(KIV, reservation)),
  });
  return true;
};

export const getNewDocument: FetchWidgetData = async (KIV, dispatch) => {
  dispatch({ type: "REQUEST_NEW_DOWNLOADS", state: true });
  const response = await DownloadRequests.getNewDownloads(KIV).catch(returnUndefined);
  // An empty answer is still a success: it is stored as no new document, and the function returns
  // true.
  if (response?.result === "OK") dispatch({ type: "RECEIVE_NEW_DOWNLOADS", newDocument: !empty(response.return) });
  else dispatch({ type: "REQUEST_NEW_DOWNLOADS", state: false });
  return response?.result === "OK";
};

export const getCampaigns: FetchWidgetData = async (KIV, dispatch, isRefresh) => {
  dispatch({ type: "REQUEST_CAMPAIGNS", state: true });
  const response = await KIV.ajaxRest<ResponseList<Campaign>>({
    searchPath: "homepagecampaigns",
    ajax: { options: { method: "GET" } },
    ...(isRefresh ? { background: true } : ALWAYS_SETTLE_OPTIONS),
  }).catch(returnUndefined);
  // Only an "OK" answer replaces the campaigns. After a failure just the request state is
  // dispatched, and the false result reaches `fetchAll`.
  if (response?.result === "OK") dispatch({ type: "RECEIVE_CAMPAIGNS", state: getResponseItems(response.return) });
  else dispatch({ type: "REQUEST_CAMPAIGNS", state: false });
  return response?.result === "OK";
};
