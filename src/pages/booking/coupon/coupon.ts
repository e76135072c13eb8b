import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { checked } from "../../../core/requests/certain-answer.ts";
import { t } from "../../../phrases/translator.ts";
import { readClockTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { asListed } from "../../../visit/slot.ts";
import {
  type StoreAction,
  setCouponCode,
  setCouponError,
  setCouponLoading,
  setPreviousAvailability,
  setSelectedAvailabilities,
  updateSelectedAvailability,
} from "../../../visit/store/index.ts";
import { checkCoupon } from "../requests.ts";
import { hasOnlinePriceDetails, priceInMode } from "../rules.ts";

function minutesOf(time: string): number {
  const { hours, minutes } = readClockTime(time);
  return hours * 60 + minutes;
}

/** Asks whether the code applies to the chosen slot, which then carries the coupon and its price. */
export const validateCoupon =
  (KIV: Kiv, code: string): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { selectedAvailabilities, bookingData, coupon } = getState();
    const [slot] = selectedAvailabilities;
    if (!slot || coupon.isLoading) return;
    dispatch(setCouponCode(code));
    dispatch(setCouponLoading(true));
    const outcome = awaitOutcome(KIV, { about: code, matter: "coupon" });
    const question = {
      code,
      start_date: slot.start_date_timestamp,
      startTime: minutesOf(slot.startTime),
      endTime: minutesOf(slot.endTime),
      resourceid: slot.resourceid,
      activityid: asListed(slot).activityid,
      userid: bookingData.userid,
      activity_price: slot.activityPrice,
    };
    const received = await checkCoupon(KIV, question, outcome);
    dispatch(setCouponLoading(false));
    // It holds only for the slot and the person that it was asked for.
    const { selectedAvailabilities: now, bookingData: data } = getState();
    if (now[0] !== slot || data.userid !== bookingData.userid) return;
    if (!received) {
      outcome.tell({ type: "danger", msg: t("Service Not Reachable") });
      return;
    }
    const answer = checked(KIV, received);
    if (!answer) return;
    if (answer.result !== "OK") {
      dispatch(setCouponError(true));
      return;
    }
    // A coupon changes the price, never whether it has to be paid in advance.
    const { payment_required: _, ...changes } = answer.return ?? {};
    // It takes the place of the discount for paying online.
    if (hasOnlinePriceDetails(slot) && priceInMode({ ...slot, ...changes }, "PAY") >= priceInMode(slot, "PAY")) {
      dispatch(setCouponError(true, true));
      return;
    }
    dispatch(setCouponError(false));
    dispatch(setPreviousAvailability(slot));
    dispatch(updateSelectedAvailability({ id: slot.client_availabilityid ?? "", data: changes }));
  };

/** What holds for one person may not hold for another: the price is right only after the platform has said so again. */
export const checkCouponAgain =
  (KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { previousAvailability, coupon, bookingData } = getState();
    if (!previousAvailability) return;
    dispatch(deleteCoupon(KIV));
    if (coupon.code && !empty(bookingData.userid)) void dispatch(validateCoupon(KIV, coupon.code));
  };

/** The slot is what it was, without anything that the coupon brought. */
export const deleteCoupon =
  (_KIV: Kiv): StoreAction =>
  (dispatch, getState) => {
    const { selectedAvailabilities, previousAvailability: previous } = getState();
    if (!previous) return;
    const isSame = (id?: string) => id === previous.client_availabilityid;
    const slots = selectedAvailabilities.map((slot) => (isSame(slot.client_availabilityid) ? previous : slot));
    dispatch(setSelectedAvailabilities(slots));
    dispatch(setPreviousAvailability(null));
  };
