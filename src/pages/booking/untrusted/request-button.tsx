import type { Kiv } from "../../../core/kiv.ts";
import { UiButton, UiStickyButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { asListed } from "../../../visit/slot.ts";
import {
  type AvailabilitiesState,
  type StoreAction,
  setLoader,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { AppointmentFor } from "../patient/index.ts";
import { sendWishes, slotWish } from "./wishes.ts";

const slotWishes = ({ selectedAvailabilities, bookingData }: AvailabilitiesState): Record<string, unknown>[] =>
  selectedAvailabilities.map((slot) => ({
    activityTitle: asListed(slot).activityTitle,
    ...slotWish(slot, bookingData.summary?.[slot.client_availabilityid ?? ""]?.data),
  }));

const requestSlots =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    const { bookingData, selectedAvailabilities } = getState();
    dispatch(setLoader(true));
    const isSent = await sendWishes(
      KIV,
      selectedAvailabilities,
      slotWishes(getState()),
      bookingData.userid ?? undefined,
    );
    if (!isSent) dispatch(setLoader(false));
  };

export function UntrustedRequestButton() {
  const KIV = useKiv();
  const send = useStoreAction(requestSlots);
  const people = useAvailabilities((state) => state.usersList);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  const button = { onClick: () => void send(), children: t("Deferred Email Btn") };
  if (!KIV.config.isMobile()) return <UiButton {...button} />;
  return <UiStickyButton about={<AppointmentFor people={people} chosen={userid} />} {...button} />;
}
