/*
 * Offers a button that asks for the selected slots on behalf of the chosen patient: the click
 * builds one request per slot from the store's state, submits them together and keeps the loader
 * on unless sending fails.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { UiButton, UiStickyButton, useKiv } from "../../../kit/index.ts";
import { restoreClinicIds } from "../../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  type StoreThunk,
  setLoader,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { PatientAboveButton } from "../patient/index.ts";
import { createSlotRequest, submitSlotRequests } from "./slot-requests.ts";

/**
 * Requests keep the order of the selected slots. A note is found by the slot's
 * `client_availabilityid`, and a slot without one passes undefined. `activityTitle` stands before
 * the spread, so a title returned by `createSlotRequest` would win.
 */
const createSlotRequests = ({ selectedAvailabilities, bookingData }: AvailabilitiesState): Record<string, unknown>[] =>
  selectedAvailabilities.map((slot) => ({
    activityTitle: restoreClinicIds(slot).activityTitle,
    ...createSlotRequest(slot, bookingData.summary?.[slot.client_availabilityid ?? ""]?.data),
  }));

const sendSlotRequests =
  (KIV: Kiv): StoreThunk<Promise<void>> =>
  async (dispatch, getState) => {
    const { bookingData, selectedAvailabilities } = getState();
    dispatch(setLoader(true));
    const isSent = await submitSlotRequests(
      KIV,
      selectedAvailabilities,
      createSlotRequests(getState()),
      bookingData.userid ?? undefined,
    );
    if (!isSent) dispatch(setLoader(false));
  };

export function UntrustedRequestButton() {
  const KIV = useKiv();
  const sendRequests = useStoreAction(sendSlotRequests);
  const people = useAvailabilities((state) => state.usersList);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  // Both variants share these props, so they behave alike. Only the mobile one shows the patient
  // above the button.
  const button = { onClick: () => void sendRequests(), children: t("Deferred Email Btn") };
  if (!KIV.config.isMobile()) return <UiButton {...button} />;
  return <UiStickyButton contentAbove={<PatientAboveButton people={people} chosenUserid={userid} />} {...button} />;
}
