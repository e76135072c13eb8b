import {
  reloadForPatient,
  type StoreAction,
  setBookingUserId,
  setInsuranceCardNumber,
  setStoreQuery,
} from "../../availabilities/index.ts";
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { decodeQuery, encodeQuery } from "../../utilities/query.ts";
import { setPolicyUserId } from "../../records/policies-state.ts";

/** Writes the patient into the search that a route carries, where other pages and a reload find the choice again. */
export function routeFor(route: string, userid: Id | null): string {
  return route.replace(/(\/query\/)([^/]*)/, (_, start: string, segment: string) => {
    const criteria = decodeQuery(segment)
      .split("&")
      .filter((pair) => pair !== "" && !pair.startsWith("userid="));
    if (userid) criteria.push(`userid=${encodeURIComponent(userid)}`);
    return start + encodeQuery(criteria.join("&"));
  });
}

/** Books for somebody else from now on; nothing leaves the operator without a patient. */
export const selectPatient =
  (KIV: Kiv, userid: Id | null): StoreAction =>
  (dispatch, getState) => {
    const { bookingData, querystring } = getState();
    const isOther = String(bookingData.userid ?? "") !== String(userid ?? "");
    dispatch(setBookingUserId(userid));
    dispatch(setPolicyUserId(userid));
    // The card is the other person's.
    if (isOther && bookingData.insurance_card_number) dispatch(setInsuranceCardNumber(""));
    dispatch(setStoreQuery({ ...querystring, userid: userid ?? "" }));
    dispatch(reloadForPatient(KIV, true));
    const route = KIV.getCurrentRoute();
    if (isOther && route) KIV.navigate(routeFor(route, userid), { trigger: false, replace: true }, true);
  };
