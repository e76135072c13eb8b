/*
 * Renders the check-in button with the hint that explains its state, and carries out the check-in.
 * Two conditions decide whether the button works: the time window, worked out during each render,
 * and the proximity, which an effect stores once the device has answered. A click hands the
 * reservation to KIV.callCheckin together with two callbacks. These write the outcome to the
 * reservations store, which also feeds the result banner.
 */
import { useEffect, useRef, useState } from "react";
import type { CheckinPageOptions } from "../../../core/device/checkin.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { getAppointmentNameWithTime } from "../../../records/appointment-name.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  closeCheckedInBanner,
  setCheckedInBanner,
  updateReservationFields,
  useReservationsDispatch,
  useReservationsState,
} from "../store.ts";
import { getCheckinConfiguration, getCheckinTiming } from "./checkin-display.ts";
import { CheckinHint } from "./checkin-hint.tsx";
import { isPatientNearClinic } from "./patient-location.ts";

/** Lets patients check in near the clinic, within a time limit before and after the start of the appointment. */
export function CheckinButton({ reservation, returnCount }: { reservation: ReservationFields; returnCount: number }) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const configuration = getCheckinConfiguration(
    KIV,
    reservation,
    useReservationsState((state) => state.checkinConfigs),
  );
  // Reads the clock during the render. With limits of 30 and 15 minutes and a start at 09:30, the
  // result is "open" from 09:00 to 09:45, both ends included.
  const checkinTiming = getCheckinTiming(KIV, reservation, configuration);
  // A non-empty checkin_demo in the query string starts the proximity at "near", skips the
  // location request and overrides the time window.
  const isForced = !empty(KIV.querystring.checkin_demo);
  const [proximity, setProximity] = useState<"near" | "far" | "unknown" | undefined>(isForced ? "near" : undefined);
  const [isLoading, setLoading] = useState(false);
  const isOpen = isForced || checkinTiming === "open";
  // Number("") is 0, so a blank coordinate would put the clinic in a false place. Both must be
  // filled before a distance is worth measuring.
  const hasCoordinates = !empty(reservation.latitude) && !empty(reservation.longitude);

  // Checks the patient's location when the page opens, when the user returns to it, and when the check-in starts.
  const initialData = useRef({ reservation, configuration });
  // biome-ignore lint/correctness/useExhaustiveDependencies: checks again when the user returns, because the patient may have moved
  useEffect(() => {
    // The ref keeps the values of the first render, so a new reservation object does not cause
    // another location request. On a return, the earlier answer stays until the new one arrives.
    if (!isForced && isOpen && hasCoordinates)
      isPatientNearClinic(KIV, initialData.current.reservation, initialData.current.configuration).then((isNear) =>
        setProximity(isNear === undefined ? "unknown" : isNear ? "near" : "far"),
      );
  }, [KIV, isForced, isOpen, hasCoordinates, returnCount]);

  const checkIn = async () => {
    // The default replaces only an undefined resid; a null one gets through and is turned into ""
    // where it is used.
    const { checkin_code, checkin_info, resid = "", resourceName } = reservation;
    setLoading(true);
    KIV.execute("KIV:clearAlert");
    // Removes the result of an earlier attempt before the new one starts.
    dispatch(closeCheckedInBanner());
    const data = { resourceName, checkin_info, checkin_code, checkinCode: checkin_code, resid: resid ?? "" };
    const page: CheckinPageOptions = {
      subjectName: getAppointmentNameWithTime(KIV, reservation),
      show({ state }, { msg = "" }) {
        KIV.toggleCloseButtonLauncherEmbedded(false);
        KIV.TM.scrollTop();
        dispatch(setCheckedInBanner({ show: true, type: state === "made" ? "success" : "danger", msg }));
      },
      // Changes what getCheckinDisplay returns for this reservation: with info, the button gives
      // way to the instructions; without it, checkin_info is null and the check-in is hidden.
      onCheckedIn(info) {
        const fields = { checked_in: 1, checkin_info: (info ?? null) as ReservationFields["checkin_info"] };
        dispatch(updateReservationFields({ resid: resid ?? "", fields }));
      },
    };
    // Swallows a rejection so that the next line still runs and the button stops loading.
    await KIV.callCheckin(data, page).catch(() => {});
    setLoading(false);
  };

  return (
    <>
      {proximity === "near" && isOpen && <CheckinHint>{t("KIV Checkin Button Instructions")}</CheckinHint>}
      {proximity === "far" && <CheckinHint>{t("KIV Checkin Button Disabled For Proximity")}</CheckinHint>}
      {proximity === "unknown" && isOpen && <CheckinHint>{t("KIV Checkin Position Unknown")}</CheckinHint>}
      {!isForced && checkinTiming === "tooLate" && <CheckinHint>{t("KIV Go To Desk To Checkin")}</CheckinHint>}
      {!isForced && checkinTiming === "tooEarly" && (
        <CheckinHint>
          {t("KIV Checkin Button Disabled For Time", [configuration.checkinMaxMinutesBeforeAppointment])}
        </CheckinHint>
      )}
      <UiButton
        size="big"
        width="100%"
        disabled={proximity !== "near" || !isOpen}
        loading={isLoading}
        onClick={checkIn}
        e2eid="checkin-button"
      >
        {t("Menu Checkin")}
      </UiButton>
    </>
  );
}
