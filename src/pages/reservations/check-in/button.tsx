import { useEffect, useRef, useState } from "react";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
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

type CheckinAnswer = ResponseEnvelope & { checkin_info?: ReservationFields["checkin_info"] };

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
  const isForced = !empty(KIV.querystring.checkin_demo);
  const [isNear, setNear] = useState<boolean | undefined>(isForced || undefined);
  const [isLoading, setLoading] = useState(false);
  const isOpen = isForced || moment === "open";
  const hasPlace = !empty(reservation.latitude) && !empty(reservation.longitude);

  // Where the patient is counts when the page is opened or seen again, and when the check-in begins.
  const atStart = useRef({ reservation, configuration });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the patient may have moved meanwhile
  useEffect(() => {
    if (!isForced && isOpen && hasPlace)
      isNearby(KIV, atStart.current.reservation, atStart.current.configuration).then(setNear);
  }, [KIV, isForced, isOpen, hasPlace, returns]);

  const checkIn = async () => {
    const { checkin_code, checkin_info, resid = "", resourceName } = reservation;
    const outcome = awaitOutcome(KIV, { about: aboutVisit(KIV, reservation) });
    const tell = (type: "success" | "danger", msg: string) => {
      if (!outcome.isHere()) {
        outcome.tell({ type, msg: t(msg) });
        return;
      }
      KIV.toggleCloseButtonLauncherEmbedded(false);
      KIV.TM.scrollTop();
      dispatch(setCheckedInBanner({ show: true, type, msg }));
    };
    setLoading(true);
    KIV.execute("KIV:clearAlert");
    dispatch(closeCheckedInBanner());
    try {
      const data = { resourceName, checkin_info, checkin_code, checkinCode: checkin_code, resid: resid ?? "" };
      const answer: CheckinAnswer | undefined = await KIV.callCheckin(data, outcome);
      if (answer) {
        const fields = { checked_in: 1, checkin_info: answer.checkin_info ?? null };
        dispatch(amendReservation({ resid: resid ?? "", fields }));
      }
      tell("success", answer?.msg || "Checkin Status Checkedin");
    } catch (failure) {
      // Without an answer the person has been told already.
      if (failure) tell("danger", (failure as CheckinAnswer).msg || "Something Went Wrong");
    }
    setLoading(false);
  };

  return (
    <>
      {isNear && isOpen && <Hint>{t("KIV Checkin Button Instructions")}</Hint>}
      {isNear === false && <Hint>{t("KIV Checkin Button Disabled For Proximity")}</Hint>}
      {!isForced && moment === "tooLate" && <Hint>{t("KIV Go To Desk To Checkin")}</Hint>}
      {!isForced && moment === "tooEarly" && (
        <Hint>{t("KIV Checkin Button Disabled For Time", [configuration.checkinMaxMinutesBeforeAppointment])}</Hint>
      )}
      <UiButton
        size="big"
        width="100%"
        disabled={!isNear || !isOpen}
        loading={isLoading}
        onClick={checkIn}
        e2eid="checkin-button"
      >
        {t("Menu Checkin")}
      </UiButton>
    </>
  );
}
