import { itemsOf, type ListReturn } from "../../core/envelope.ts";
import { formatClockTime, humanDateToDateObjDate } from "../../core/formats/human-dates.ts";
import type { Kiv } from "../../core/kiv.ts";
import { certain } from "../../core/requests/requests.ts";
import { DownloadRequests } from "../../records/downloads.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { ReservationFilter } from "../../records/reservation-filter.ts";
import { isOnlyOffered, isReservationResourceVisible } from "../../records/reservation-status.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { Campaign, HomeDispatch, NextAppointment } from "./store.ts";

const SHOWN = 2;

export const formatWeekdayDayYear = (KIV: Kiv, date: string, weekday: string, month: string): string =>
  `${weekday} ${humanDateToDateObjDate(KIV, date)} ${month}`;

function appointment(KIV: Kiv, reservation: ReservationFields): NextAppointment {
  const { start_date, start_date_day_abbr_week, start_date_month } = reservation;
  return {
    id: reservation.resid ?? "",
    resourceName: reservation.resourceName ?? "",
    resourceImage: reservation.resource_face_img_link ?? "",
    startTime: formatClockTime(KIV, reservation.startTime),
    date: formatWeekdayDayYear(KIV, start_date ?? "", start_date_day_abbr_week ?? "", start_date_month ?? ""),
    showResource: isReservationResourceVisible(KIV, reservation),
    activityTitle: reservation.activityTitle ?? "",
    typologyTitle: reservation.typologyTitle ?? "",
    areaImage: reservation.face_img_link || reservation.area_face_img_link || "",
  };
}

const nothing = () => undefined;

/**
 * With `isAgain` the page shows an earlier answer, and nobody has asked for a new one: a failure is not told. Answers
 * whether there was an answer.
 */
export type Fetch = (KIV: Kiv, dispatch: HomeDispatch, isAgain?: boolean) => Promise<boolean>;

let latest = 0;

export const getReservations: Fetch = async (KIV, dispatch, isAgain) => {
  latest += 1;
  const turn = latest;
  dispatch({ type: "REQUEST_RESERVATIONS", state: true });
  const { RES_APPROVED, RES_USER_CONFIRMED, RES_TO_APPROVE } = KIV.constants;
  const querystring = {
    ...new ReservationFilter().getFiltersToSearch(KIV),
    userid: "",
    orderWay: "ASC",
    orders: ["start_date", "startTime"],
    is_pending: [RES_APPROVED, RES_USER_CONFIRMED, RES_TO_APPROVE],
    futureRes: 1,
  };
  const list = KIV.request("reservation:entities:new");
  const manner = isAgain ? { background: true } : { preventThrowException: true };
  const answer = await list.fetch(KIV, { querystring, ...manner }).catch(nothing);
  // An older answer may know nothing of a cancellation.
  if (turn !== latest) return true;
  // Without an answer nobody can say that there are no appointments any more.
  if (answer?.result !== "OK") {
    dispatch({ type: "REQUEST_RESERVATIONS", state: false });
    return false;
  }
  const found = list
    .toJSON()
    .filter((one) => !isOnlyOffered(one))
    .slice(0, SHOWN);
  dispatch({ type: "RECEIVE_RESERVATIONS", reservations: found.map((one) => appointment(KIV, one)) });
  return true;
};

export const getNewDocument: Fetch = async (KIV, dispatch) => {
  dispatch({ type: "REQUEST_NEW_DOWNLOADS", state: true });
  const answer = await DownloadRequests.getNewDownloads(KIV).catch(nothing);
  if (answer?.result === "OK") dispatch({ type: "RECEIVE_NEW_DOWNLOADS", newDocument: !empty(answer.return) });
  else dispatch({ type: "REQUEST_NEW_DOWNLOADS", state: false });
  return answer?.result === "OK";
};

export const getCampaigns: Fetch = async (KIV, dispatch, isAgain) => {
  dispatch({ type: "REQUEST_CAMPAIGNS", state: true });
  const answer = await KIV.ajaxRest<ListReturn<Campaign>>({
    searchPath: "homepagecampaigns",
    ajax: { options: { method: "GET" } },
    ...(isAgain ? { background: true } : certain),
  }).catch(nothing);
  if (answer?.result === "OK") dispatch({ type: "RECEIVE_CAMPAIGNS", state: itemsOf(answer.return) });
  else dispatch({ type: "REQUEST_CAMPAIGNS", state: false });
  return answer?.result === "OK";
};
