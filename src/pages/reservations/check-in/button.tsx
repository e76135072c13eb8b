/*
 * Shows the check-in button with hints on why it is disabled. Time and place are judged
 * separately: the moment is worked out on each render, while the position is asked for in an
 * effect and kept in state. Only a patient who is near at an open moment can click. The click
 * hands the check-in to KIV, whose callbacks write the banner and the new status to the store.
 */
import { useEffect, useRef, useState } from "react";
import type { CheckinPage } from "../../../core/device/checkin.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { aboutVisit } from "../../../records/about-visit.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  amendReservation,
  closeCheckedInBanner,
  setCheckedInBanner,
  useReservations,
  useReservationsDispatch,
} from "../store.ts";
import { checkinConfiguration, checkinMoment } from "./display.ts";
import { Hint } from "./hint.tsx";
import { isNearby } from "./location.ts";

/** Works for a patient who stands near the clinic, a while before the appointment and shortly after its start. */
export function CheckinButton({ reservation, returns }: { reservation: ReservationFields; returns: number }) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const configuration = checkinConfiguration(
    KIV,
    reservation,
    useReservations((state) => state.checkinConfigs),
  );
  const moment = checkinMoment(KIV, reservation, configuration);
  // Any non-empty checkin_demo in the query string skips both conditions: the place starts as
  // near, the moment counts as open, and no position is requested.
  const isForced = !empty(KIV.querystring.checkin_demo);
  // Stays undefined until a position check has ended. The button is disabled meanwhile, without a
  // hint about the place.
  const [place, setPlace] = useState<"near" | "far" | "unknown" | undefined>(isForced ? "near" : undefined);
  const [isLoading, setLoading] = useState(false);
  const isOpen = isForced || moment === "open";
  const hasPlace = !empty(reservation.latitude) && !empty(reservation.longitude);

  // Where the patient is counts when the page is opened or seen again, and when the check-in begins.
  const atStart = useRef({ reservation, configuration });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the patient may have moved meanwhile
  useEffect(() => {
    // Runs again when returns changes, so a patient who has walked closer is located anew. An
    // appointment without both coordinates is never checked, and its place stays undefined. An
    // undefined answer becomes "unknown", which is kept apart from "far" because it has its own
    // hint.
    if (!isForced && isOpen && hasPlace)
      isNearby(KIV, atStart.current.reservation, atStart.current.configuration).then((isNear) =>
        setPlace(isNear === undefined ? "unknown" : isNear ? "near" : "far"),
      );
  }, [KIV, isForced, isOpen, hasPlace, returns]);

  // Clears the old alert and banner first, so that the result of an earlier attempt does not stand
  // beside the new one.
  const checkIn = async () => {
    const { checkin_code, checkin_info, resid = "", resourceName } = reservation;
    setLoading(true);
    KIV.execute("KIV:clearAlert");
    dispatch(closeCheckedInBanner());
    const data = { resourceName, checkin_info, checkin_code, checkinCode: checkin_code, resid: resid ?? "" };
    const page: CheckinPage = {
      about: aboutVisit(KIV, reservation),
      // Only the state "made" gives a green banner; every other state is shown as a failure.
      show({ state }, { msg = "" }) {
        KIV.toggleCloseButtonLauncherEmbedded(false);
        KIV.TM.scrollTop();
        dispatch(setCheckedInBanner({ show: true, type: state === "made" ? "success" : "danger", msg }));
      },
      // Updates the stored appointment directly, so the page need not fetch it again. Missing info
      // is stored as null.
      onCheckedIn(info) {
        const fields = { checked_in: 1, checkin_info: (info ?? null) as ReservationFields["checkin_info"] };
        dispatch(amendReservation({ resid: resid ?? "", fields }));
      },
    };
    // Swallows a rejection so that the next line still runs; otherwise the button would keep
    // loading.
    await KIV.callCheckin(data, page).catch(() => {});
    setLoading(false);
  };

  return (
    <>
      {place === "near" && isOpen && <Hint>{t("KIV Checkin Button Instructions")}</Hint>}
      {place === "far" && <Hint>{t("KIV Checkin Button Disabled For Proximity")}</Hint>}
      {place === "unknown" && isOpen && <Hint>{t("KIV Checkin Position Unknown")}</Hint>}
      {!isForced && moment === "tooLate" && <Hint>{t("KIV Go To Desk To Checkin")}</Hint>}
      {!isForced && moment === "tooEarly" && (
        <Hint>{t("KIV Checkin Button Disabled For Time", [configuration.checkinMaxMinutesBeforeAppointment])}</Hint>
      )}
      <UiButton
        size="big"
        width="100%"
        disabled={place !== "near" || !isOpen}
        loading={isLoading}
        onClick={checkIn}
        e2eid="checkin-button"
      >
        {t("Menu Checkin")}
      </UiButton>
    </>
  );
}
