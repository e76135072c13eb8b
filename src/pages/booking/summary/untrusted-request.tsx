/*
 * Sends the selected slots as wishes from a button instead of booking them. A click dispatches
 * `requestSlots`, which posts what `slotWishes` builds from the store's state. An "OK" leads to
 * the search page with a success alert, while any other answer leaves the patient here with an
 * error alert.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { UiButton, UiStickyButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  type AvailabilitiesState,
  type Availability,
  type StoreAction,
  setLoader,
  useStoreAction,
} from "../../availabilities/index.ts";
import { postSlotWish } from "../requests.ts";

const sentFields = [
  "activityTitle",
  "typologyTitle",
  "insuranceTitle",
  "areaTitle",
  "resourceName",
  "start_date",
  "startTime",
  "end_date",
  "endTime",
] as const;

type SentSlot = Availability & { insuranceTitle?: string };

/** What the clinic reads about each slot that a patient would like to have. */
export const slotWishes = ({ selectedAvailabilities, bookingData }: AvailabilitiesState): Record<string, unknown>[] =>
  selectedAvailabilities.map((slot) => {
    // Defaults stand before the spread, so a slot's own `end_date` wins. A slot that has only
    // `start_date` "28/03/2026" is sent with that as its end too.
    const full: SentSlot = { insuranceTitle: slot.insurance_title, end_date: slot.start_date, ...slot };
    const note = bookingData.summary?.[slot.client_availabilityid ?? ""];
    // Drops only undefined fields. Null and empty strings are still sent.
    const sent = sentFields.filter((name) => full[name] !== undefined).map((name) => [name, full[name]]);
    return { ...Object.fromEntries(sent), ...(note && !empty(note.data) && { summary: note.data }) };
  });

export const requestSlots =
  (KIV: Kiv): StoreAction<Promise<void>> =>
  async (dispatch, getState) => {
    dispatch(setLoader(true));
    const answer = await postSlotWish(KIV, slotWishes(getState()));
    if (answer?.result === "OK") {
      KIV.changePage("search", null, { alert: { type: "success", msg: t("Untrustable Request Success") } });
      return;
    }
    // Only a failure turns the loader off, so that the patient can try again.
    dispatch(setLoader(false));
    KIV.execute("KIV:alert", { type: "danger", msg: t("Untrustable Request Failure") });
  };

export function UntrustedRequestButton() {
  const KIV = useKiv();
  const send = useStoreAction(requestSlots);
  const Button = KIV.config.isMobile() ? UiStickyButton : UiButton;
  return <Button onClick={() => void send()}>{t("Deferred Email Btn")}</Button>;
}
