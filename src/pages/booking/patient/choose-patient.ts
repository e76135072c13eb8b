import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { secondaryConstants } from "../../../core/secondary-constants.ts";
import { setPolicyUserId } from "../../../records/policies-state.ts";
import { routeForUser } from "../../../utilities/query.ts";
import {
  reloadForPatient,
  type StoreAction,
  setBookingUserId,
  setCustomFields,
  setInsuranceCardNumber,
  setStoreQuery,
} from "../../availabilities/index.ts";
import { checkCouponAgain } from "../coupon/coupon.ts";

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
    if (isOther) {
      dispatch(forgetPerson());
      dispatch(checkCouponAgain(KIV));
    }
    dispatch(setStoreQuery({ ...querystring, userid: userid ?? "" }));
    dispatch(reloadForPatient(KIV, true));
    const route = KIV.getCurrentRoute();
    if (isOther && route) KIV.navigate(routeForUser(route, userid), { trigger: false, replace: true }, true);
  };
