import type { Kiv } from "../../../core/kiv.ts";
import { createRequestContext } from "../../../core/page/request-context.ts";
import { checkResponseOrUndefined } from "../../../core/requests/unchecked-response.ts";
import { restoreClinicIds } from "../../../scheduling/slot.ts";
import {
  type StoreThunk,
  setCouponCode,
  setCouponError,
  setCouponLoading,
  setPreviousAvailability,
  setSelectedAvailabilities,
  updateSelectedAvailability,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { parseClockTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { checkCoupon } from "../requests.ts";
import { getPriceForPaymentMode, hasOnlinePriceDetails } from "../rules.ts";

function getMinutesSinceMidnight(time: string): number {
  const { hours, minutes } = parseClockTime(time);
  return hours * 60 + minutes;
}

/** Checks whether the coupon applies to the chosen slot, and updates the slot's price. */
export const validateCoupon =
  (KIV: Kiv, code: string): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { selectedAvailabilities, bookingData, coupon } = getState();
    const [slot] = selectedAvailabilities;
    if (!slot || coupon.isLoading) return;
    dispatch(setCouponCode(code));
    dispatch(setCouponLoading(true));
    const requestContext = createRequestContext(KIV, { subjectName: code, subject: "coupon" });
    const requestData = {
      code,
      start_date: slot.start_date_timestamp,
      startTime: getMinutesSinceMidnight(slot.startTime),
      endTime: getMinutesSinceMidnight(slot.endTime),
      resourceid: slot.resourceid,
      activityid: restoreClinicIds(slot).activityid,
      userid: bookingData.userid,
      activity_price: slot.activityPrice,
    };
    const rawResponse = await checkCoupon(KIV, requestData, requestContext);
    dispatch(setCouponLoading(false));
    // Ignores the response if the user has changed the slot or the patient meanwhile.
    const { selectedAvailabilities: currentSlots, bookingData: data } = getState();
    if (currentSlots[0] !== slot || data.userid !== bookingData.userid) return;
    if (!rawResponse) {
      requestContext.notify({ type: "danger", msg: t("Service Not Reachable") });
      return;
    }
    const response = checkResponseOrUndefined(KIV, rawResponse);
    if (!response) return;
    if (response.result !== "OK") {
      dispatch(setCouponError(true));
      return;
    }
    // Leaves out `payment_required`, because a coupon only changes the price.
    const { payment_required: _, ...priceFields } = response.return ?? {};
    // Rejects the coupon if online payment would not become cheaper. The coupon replaces the discount for online
    // payment, which may be better.
    if (
      hasOnlinePriceDetails(slot) &&
      getPriceForPaymentMode({ ...slot, ...priceFields }, "PAY") >= getPriceForPaymentMode(slot, "PAY")
    ) {
      dispatch(setCouponError(true, true));
      return;
    }
    dispatch(setCouponError(false));
    dispatch(setPreviousAvailability(slot));
    dispatch(updateSelectedAvailability({ id: slot.client_availabilityid ?? "", data: priceFields }));
  };

/**
 * Removes the coupon after a change of patient and checks it again, because it may not be valid for the new patient.
 */
export const revalidateCoupon =
  (KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { previousAvailability, coupon, bookingData } = getState();
    if (!previousAvailability) return;
    dispatch(deleteCoupon(KIV));
    if (coupon.code && !empty(bookingData.userid)) void dispatch(validateCoupon(KIV, coupon.code));
  };

/** Restores the slot as it was before the coupon was applied. */
export const deleteCoupon =
  (_KIV: Kiv): StoreThunk =>
  (dispatch, getState) => {
    const { selectedAvailabilities, previousAvailability: originalSlot } = getState();
    if (!originalSlot) return;
    const isOriginalSlot = (id?: string) => id === originalSlot.client_availabilityid;
    const slots = selectedAvailabilities.map((slot) =>
      isOriginalSlot(slot.client_availabilityid) ? originalSlot : slot,
    );
    dispatch(setSelectedAvailabilities(slots));
    dispatch(setPreviousAvailability(null));
  };
