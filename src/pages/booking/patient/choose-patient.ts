import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import { setPolicyUserId } from "../../../records/policies-state.ts";
import { decodeQuery, encodeQuery } from "../../../utilities/query.ts";
import {
  reloadForPatient,
  type StoreAction,
  setBookingUserId,
  setCustomFields,
  setInsuranceCardNumber,
  setStoreQuery,
} from "../../availabilities/index.ts";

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

/** Drops what belongs to the person who was booked for before: the card, and questionnaires answered as that person. */
export const forgetPerson = (): StoreAction => (dispatch, getState) => {
  const { insurance_card_number, customFields = {} } = getState().bookingData;
  if (insurance_card_number) dispatch(setInsuranceCardNumber(""));
  for (const [id, fields] of Object.entries(customFields)) {
    for (const [name, { type }] of Object.entries(fields)) {
      if (type === secondaryConstants.CUSTOM_FIELD_SURVEY) dispatch(setCustomFields({ id, name, data: null }));
    }
  }
};

/** Books for somebody else from now on; nothing leaves the operator without a patient. */
export const selectPatient =
  (KIV: Kiv, userid: Id | null): StoreAction =>
  (dispatch, getState) => {
    const { bookingData, querystring } = getState();
    const isOther = String(bookingData.userid ?? "") !== String(userid ?? "");
    dispatch(setBookingUserId(userid));
    dispatch(setPolicyUserId(userid));
    if (isOther) dispatch(forgetPerson());
    dispatch(setStoreQuery({ ...querystring, userid: userid ?? "" }));
    dispatch(reloadForPatient(KIV, true));
    const route = KIV.getCurrentRoute();
    if (isOther && route) KIV.navigate(routeFor(route, userid), { trigger: false, replace: true }, true);
  };
