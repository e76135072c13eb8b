import { useEffect } from "react";
import type { Id } from "../../../core/envelope.ts";
import { pageGlobals } from "../../../core/start/globals.ts";
import { UiCard, UiFlexBox, UiPrintFrame, UiSpinner, useKiv } from "../../../kit/index.ts";
import { useChanges } from "../../../kit/use-changes.ts";
import { noteOpenVisit } from "../../../records/open-visits.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import { getReservationStatusTag } from "../../../records/reservation-status.ts";
import { FadeTransition300, useHeaderBack, WayBack } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { ActionList } from "../actions/action-list.tsx";
import { activityTitle } from "../appointment-texts.ts";
import { checkinConfiguration, checkinMoment } from "../check-in/display.ts";
import { useReturns } from "../check-in/returns.ts";
import { CheckedInBanner, FastCheckinSection } from "../check-in/section.tsx";
import { clearSelectedReservation, loadReservationsIfNeeded } from "../operations.ts";
import { useOwnPayment } from "../price/late-payment.ts";
import { PriceBlock } from "../price/price-block.tsx";
import { useReservations, useReservationsDispatch } from "../store.ts";
import { AppPromotion } from "./app-promotion.tsx";
import {
  AppointmentOptions,
  Attendance,
  AttendanceLater,
  CallLater,
  CustomLinks,
  ReceiptBlock,
} from "./appointment-options.tsx";
import { DocumentsBlock } from "./documents-block.tsx";
import { HeaderBlock } from "./header-block.tsx";
import { InformationBlock, Notes, Preparation } from "./information.tsx";
import { Notices } from "./notices.tsx";
import { PlaceBlock } from "./place-block.tsx";
import { ReplaceDialog } from "./replace-dialog.tsx";
import "./detail.css";

declare module "../../../core/start/globals.ts" {
  interface KivGlobals {
    /** The clinic's own id of the appointment that is open, for the scripts of the hosting page. */
    reservation_legacyid?: Id | null;
  }
}

interface ReservationPrintPageProps {
  resid: Id;
  onBack: () => void;
  /** Says where the way back leads. */
  backText: string;
}

export function ReservationPrintPage({ resid, onBack, backText }: ReservationPrintPageProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const reservation = useReservations((state) => state.reservation);
  const requesting = useReservations((state) => state.reservations.requesting);

  useHeaderBack(onBack);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each appointment opens a page of its own
  useEffect(() => {
    dispatch(loadReservationsIfNeeded(KIV, false, resid));
    return () => void dispatch(clearSelectedReservation());
  }, []);

  useEffect(() => {
    if (!reservation) return;
    const { legacyid, reservation_legacyid } = reservation;
    pageGlobals().reservation_legacyid = empty(legacyid) ? reservation_legacyid : legacyid;
  }, [reservation]);

  if (requesting || !reservation) return <UiSpinner />;
  return (
    <FadeTransition300 in className="qv-appointment">
      <Appointment key={reservation.resid} reservation={reservation} onBack={onBack} backText={backText} />
      <ReplaceDialog key={reservation.resid} reservation={reservation} />
    </FadeTransition300>
  );
}

interface AppointmentProps extends Pick<ReservationPrintPageProps, "onBack" | "backText"> {
  reservation: ReservationFields;
}

function Appointment({ reservation: found, onBack, backText }: AppointmentProps) {
  const KIV = useKiv();
  const reservation = useOwnPayment(found);
  useEffect(() => noteOpenVisit(KIV, reservation), [KIV, reservation]);
  // By then the check-in may be open, the video call about to begin or the visit over.
  const returns = useReturns();
  useChanges();
  const configurations = useReservations((state) => state.checkinConfigs);
  const configuration = checkinConfiguration(KIV, reservation, configurations);
  const isArriving = checkinMoment(KIV, reservation, configuration) === "open";
  const isPayable = isPayButtonVisible(KIV, reservation);
  const { status_class, status_text } = getReservationStatusTag(KIV, reservation);
  const patient = KIV.isFromKEZ111() ? reservation.fname : getPatientCompleteName(reservation);
  return (
    <>
      <h1 className="qv-visually-hidden">{activityTitle(reservation)}</h1>
      {!empty(reservation.legacyid) && <input type="hidden" name="legacyid" value={String(reservation.legacyid)} />}
      <CheckedInBanner />
      <Notices reservation={reservation} />
      <UiCard backgroundColor="transpartent">
        <UiFlexBox gap="standard">
          <WayBack onClick={onBack}>{backText}</WayBack>
          <UiPrintFrame status={status_class} text={status_text} note={patient}>
            <div className="qv-appointment__blocks">
              <HeaderBlock reservation={reservation} />
              <ActionList place="offer" reservation={reservation} />
              <Preparation reservation={reservation} />
              <ActionList place="call" reservation={reservation} />
              <CallLater reservation={reservation} />
              {isArriving && <FastCheckinSection reservation={reservation} returns={returns} />}
              <Attendance reservation={reservation} />
              {isPayable && <PriceBlock reservation={reservation} />}
              <AppointmentOptions reservation={reservation} />
              <div className="qv-appointment__header-actions">
                <ActionList place="header" reservation={reservation} />
              </div>
              {!isArriving && <FastCheckinSection reservation={reservation} returns={returns} />}
              <AttendanceLater reservation={reservation} />
              {!isPayable && <PriceBlock reservation={reservation} />}
              <InformationBlock reservation={reservation} />
              <PlaceBlock reservation={reservation} />
              <DocumentsBlock reservation={reservation} />
              <Notes reservation={reservation} />
              <CustomLinks reservation={reservation} />
              <ReceiptBlock reservation={reservation} />
            </div>
          </UiPrintFrame>
          <AppPromotion />
        </UiFlexBox>
      </UiCard>
    </>
  );
}
